/*
 * Shows the support dialog until it is closed, then ends with 0.
 */
#include "controls/program.h"
#include "support/supportdialog.h"

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv, {{}, u"動作環境を調べて、問い合わせのメールを作ります。"_s}, u"domiva-support"_s);
    CSupportDeskDlg().exec();
}
