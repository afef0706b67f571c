#pragma once
// Only one copy of the program runs. A second start, or any other program of the user, hands a file to it.

#include <QString>

class MainWindow;

/// The name under which the running copy listens; the message is the file's full path in UTF-8.
inline const QString handOverName = QStringLiteral("3dkvVE4-MainWindow");
enum HandOverMessage { HandOverFile = 1, ComeToFront = 2 };
enum HandOverAnswer { HandOverTaken = 0, HandOverBusy = 1, HandOverRefused = 2 };

enum class StartRole { First, HandedOver, Failed };
/// Takes the lock of the single instance, or hands the file (if any) to the copy that has it.
StartRole takeLockOrHandOver(const QString &file);

void listenForHandOver(MainWindow &window);

/// Whether a first start takes a file with this ending, and the message for one that it does not.
bool isStartFile(const QString &path);
void refuseStartFile(class QWidget *owner, const QString &path);
