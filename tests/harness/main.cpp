#include "tests/harness/answers.h"

#include <QTemporaryDir>

/// A window that nobody answers would keep the test waiting for ever. So it fails, and the others go on.
static void closeForgottenDialogs(QTimer &look)
{
    constexpr int Patience = 100; // seconds in which the window could have been worked
    look.callOnTimeout([last = QPointer<QDialog>(), seconds = 0]() mutable {
        QDialog *dialog = waitingDialog();
        seconds = dialog && dialog == last ? seconds + 1 : 0;
        last = dialog;
        if (seconds < Patience)
            return;
        ADD_FAILURE() << "nobody answers: " << qPrintable(textsOf(*dialog));
        dialog->reject();
    });
    look.start(1000);
}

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
    QTimer look;
    closeForgottenDialogs(look);
    return RUN_ALL_TESTS();
}
