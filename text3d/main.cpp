#include "controls/style.h"
#include "text3d/textprogram.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyStyle(application);
    return CQw3DCharApp::InitInstance(CMyCommandLineInfo(QCoreApplication::arguments().mid(1)));
}
