/*
 * Runs the viewer on the order file that the first argument names, and gives its TestResult as the
 * exit code of the process.
 */
#include "QmEnvChecker/viewer.h"
#include "controls/program.h"

#include <csignal>
#include <sys/prctl.h>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv,
                          {.arguments = u"テストの指示.ini"_s,
                           .purpose = u"動作環境チェックの見本と、このコンピューターでの表示を並べます。"_s,
                           .readsDashes = true});
    prctl(PR_SET_PDEATHSIG, SIGTERM); // a checker that is killed takes its viewer along
    return runViewer(QCoreApplication::arguments().value(1));
}
