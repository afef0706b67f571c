#include "QmEnvChecker/viewer.h"
#include "controls/style.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyStyle(application);
    return runViewer(QCoreApplication::arguments().value(1));
}
