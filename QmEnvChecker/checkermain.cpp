/*
 * Sets up the application first, then runs the checker dialog until closed.
 */
#include "QmEnvChecker/checker.h"
#include "controls/program.h"

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv, {{}, u"このコンピューターで３Ｄの表示が正しく動くかを調べます。"_s});
    Checker().exec();
}
