#include <QApplication>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Each run of the tests has settings, data and temporary folders of its own, so that it neither sees nor
/// touches those of the user.
int main(int argc, char **argv)
{
    QTemporaryDir home;
    for (const char *variable :
         {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR", "TMPDIR"})
        qputenv(variable, home.path().toLocal8Bit());
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    // There Qt is the strictest: Enter presses whatever button has the focus.
    qputenv("XDG_CURRENT_DESKTOP", "GNOME");
    testing::InitGoogleTest(&argc, argv);
    QApplication application(argc, argv);
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs); // as in the programs, also where none sets their style
    return RUN_ALL_TESTS();
}
