/*
 * Passes the command line, without the program's own name, to the 3D text program and returns its
 * result as the exit code.
 */
#include "controls/program.h"
#include "text3d/textprogram.h"

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv,
                          {.arguments = u"[書き出すスクリプト.rxs] [設定ファイル.rxp]"_s,
                           .purpose = u"３Ｄ文字を作ります。"_s,
                           .readsDashes = true});
    return CQw3DCharApp::InitInstance(CMyCommandLineInfo(QCoreApplication::arguments().mid(1)));
}
