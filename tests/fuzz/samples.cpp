#include "engine/fuzz/readers.h"
#include "engine/session.h"

#include <gtest/gtest.h>

/// A fuzzer that begins with a refused sample never gets behind the reader's first check.
TEST(Fuzzers, BeginWithSoundSamples)
{
    for (const Reader &reader : readers()) {
        Engine engine;
        const EngineScope scope(engine);
        EXPECT_TRUE(reader.read(reader.sample())) << reader.name;
    }
}
