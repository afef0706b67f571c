/*
 * Reads and writes the ini files through which checker and viewer exchange an order and its
 * result. The tables pair each key with a pointer to its member, and read and write walk the same
 * tables, so a new entry there travels both ways.
 */
#include "QmEnvChecker/testpattern.h"

#include "platform/inifile.h"

using namespace Qt::StringLiterals;

namespace
{
const QString Section = u"QmEnvChecker"_s;

const std::pair<QString, QString TestPatternIni::*> Paths[]{{u"BmpFile"_s, &TestPatternIni::BmpFile},
                                                            {u"Q3dFile"_s, &TestPatternIni::Q3dFile},
                                                            {u"ResultFile"_s, &TestPatternIni::ResultFile},
                                                            {u"LogFile"_s, &TestPatternIni::LogFile}};
const std::pair<QString, int TestPatternIni::*> Numbers[]{{u"DivMode"_s, &TestPatternIni::DivMode},
                                                          {u"DivSize"_s, &TestPatternIni::DivSize},
                                                          {u"hwnd"_s, &TestPatternIni::hwnd},
                                                          {u"CheckerBottom"_s, &TestPatternIni::CheckerBottom}};
// The flags have a table of their own because their members belong to TestFlags, not to
// TestPatternIni.
const std::pair<QString, bool TestFlags::*> Flags[]{
    {u"OpenGL4"_s, &TestFlags::OpenGL4},     {u"DirectX"_s, &TestFlags::DirectX},
    {u"AntiAlias"_s, &TestFlags::AntiAlias}, {u"Shadow"_s, &TestFlags::Shadow},
    {u"Phong"_s, &TestFlags::Phong},         {u"NoOpenGLAcc"_s, &TestFlags::NoOpenGLAcc}};
} // namespace

TestPatternIni TestPatternIni::read(const QString &path)
{
    const IniFile file(path);
    TestPatternIni test;
    for (const auto &[key, member] : Paths)
        test.*member = file.text(Section, key);
    for (const auto &[key, member] : Numbers)
        test.*member = file.number(Section, key);
    // A key that is not in the file leaves the flag at its default, so NoOpenGLAcc stays true.
    for (const auto &[key, member] : Flags)
        test.flags.*member = file.number(Section, key, test.flags.*member);
    return test;
}

bool TestPatternIni::write(const QString &path) const
{
    // Starts empty, not from what the path holds, unlike writeResult, which loads the file and
    // sets one key in it.
    IniFile file;
    for (const auto &[key, member] : Paths)
        file.set(Section, key, this->*member);
    for (const auto &[key, member] : Numbers)
        file.set(Section, key, QString::number(this->*member));
    // A bool is written as 1 or 0, which read takes back as a number.
    for (const auto &[key, member] : Flags)
        file.set(Section, key, QString::number(flags.*member));
    return file.save(path) == WriteResult::Done;
}

bool writeResult(const QString &path, TestResult result)
{
    IniFile file(path);
    file.set(Section, u"ResultCode"_s, QString::number(result));
    // An order without a ResultFile gives an empty path; nothing is saved then, and the answer is
    // false.
    return !path.isEmpty() && file.save(path) == WriteResult::Done;
}

// The -1 is no TestResult, so a missing code can't pass for TestShown, which is 0.
int readResult(const QString &path) { return IniFile(path).number(Section, u"ResultCode"_s, -1); }
