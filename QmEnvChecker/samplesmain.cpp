// make-envtests FOLDER writes the model and the sample pictures of the environment check.

#include "QmEnvChecker/samples.h"

#include <QCoreApplication>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    return argc == 2 && writeSamples(QCoreApplication::arguments().at(1)) ? EXIT_SUCCESS : EXIT_FAILURE;
}
