#include "controls/style.h"
#include "support/supportdialog.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyStyle(application);
    CSupportDeskDlg().exec();
}
