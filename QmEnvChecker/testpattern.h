#pragma once
// What checker and viewer agree on: the file that orders a test, its results, and their messages.

#include <QString>

struct TestFlags {
    bool OpenGL4 = false, DirectX = false, AntiAlias = false, Shadow = false, Phong = false, NoOpenGLAcc = true;
};

struct TestPatternIni {
    QString BmpFile, Q3dFile, ResultFile, LogFile;
    TestFlags flags;
    int DivMode = 0, DivSize = 0;
    int hwnd = 0;          // the number under which the checker listens
    int CheckerBottom = 0; // the lower edge of its window on the screen

    /// A missing file names nothing.
    static TestPatternIni read(const QString &path);
    bool write(const QString &path) const;
};

enum TestResult { TestShown = 0, TestFilesMissing = 3, TestEngineFailed = 4, TestModelFailed = 5 };
bool writeResult(const QString &path, TestResult result);
/// -1 when there is none.
int readResult(const QString &path);

/// Numbers travel as decimal text.
enum TestMessage {
    ViewerToFront = 1,
    CloseViewer = 1035, // with the number of whoever wants it acknowledged
    ViewerClosed = 1036,
    ViewerStarted = 1037, // with the result
};
inline const QString ViewerProgram = QStringLiteral("QmEnvViewer");
// Each checker has a viewer of its own, so that neither another checker nor what that has left behind is in its way.
inline QString checkerName(int hwnd) { return QStringLiteral("QmEnvChecker-%1").arg(hwnd); }
inline QString viewerName(int hwnd) { return QStringLiteral("QmEnvViewer-%1").arg(hwnd); }

constexpr int TestPictureSize = 320;
