#pragma once
// The tests of the environment check, with their model and their sample pictures.

#include "QmEnvChecker/testpattern.h"

#include <span>

struct DisplayTest {
    QString name, lookAt, sampleFile;
    TestFlags flags;
};
std::span<const DisplayTest> displayTests();

inline const QString TestModelFile = QStringLiteral("test.q3d");

bool writeSamples(const QString &folder);
