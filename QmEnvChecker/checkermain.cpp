#include "QmEnvChecker/checker.h"
#include "controls/style.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyStyle(application);
    Checker().exec();
}
