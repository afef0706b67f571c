/*
 * Runs the plug-in once, from the command line to the exit code. The parameter file fills the
 * dialog, its settings become a scene, and the scene is saved before the parameters are.
 */
#include "text3d/textprogram.h"

#include "controls/ownerwindow.h"
#include "text3d/textdialog.h"
#include "text3d/textsolid.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
/// "-x" and "/x", but not the full paths that also begin with a slash.
bool isSwitch(const QString &argument)
{
    // "/s" is a switch. "/tmp/third" has a later slash and "/a.rxs" a dot, so both count as paths.
    return argument.startsWith(u'-') || (argument.lastIndexOf(u'/') == 0 && !argument.contains(u'.'));
}

QString defaultScriptPath()
{
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/Quillmar/3DKVVE4"_s;
    QDir().mkpath(folder);
    return folder + u"/qw3dchar.rxs"_s;
}
} // namespace

CMyCommandLineInfo::CMyCommandLineInfo(const QStringList &arguments)
{
    QStringList paths = arguments;
    paths.removeIf(isSwitch);
    // A missing argument gives an empty path, which InitInstance checks for.
    scriptPath = paths.value(0);
    settingsPath = paths.value(1);
}

int CQw3DCharApp::InitInstance(const CMyCommandLineInfo &commandLine)
{
    CQw3DCharDlg dialog(LoadSettings(commandLine.settingsPath).value_or(TextSettings()));
    const std::unique_ptr<QWindow> owner = stayAboveOwner(dialog);
    const std::optional<RXScene> scene =
        dialog.exec() == QDialog::Accepted ? BuildScene(dialog.settings()) : std::nullopt;
    // Reached after cancel and also after OK with a text that shows nothing; neither is a failure.
    if (!scene)
        return EXIT_SUCCESS;

    const QString path = commandLine.scriptPath.isEmpty() ? defaultScriptPath() : commandLine.scriptPath;
    if (!scene->Save(path, false)) {
        QMessageBox::warning(
            nullptr, dialog.windowTitle(),
            u"３Ｄ文字を書き出せませんでした。\nディスクの空き容量と書き込み先を確認してください。\n%1"_s.arg(path));
        return EXIT_FAILURE;
    }
    // Comes last, so a script that could not be written leaves the old parameters untouched.
    if (!commandLine.settingsPath.isEmpty())
        SaveSettings(commandLine.settingsPath, dialog.settings());
    return EXIT_SUCCESS;
}
