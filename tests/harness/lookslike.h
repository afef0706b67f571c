#pragma once
// Comparing pictures: EXPECT_TRUE(looksLike(picture, "engine/tests/pictures/room.png"));
//
// Processors differ by a few levels and by single pixels, so small squares are compared by their mean colours.
// A picture that differs is left beside its reference as room.new.png; with KEEP_PICTURES=1 it takes its place.

#include <QImage>
#include <gtest/gtest.h>

/// The path of the reference is written from the top of the project.
testing::AssertionResult looksLike(const QImage &picture, const std::string &reference);
testing::AssertionResult looksLike(const QImage &picture, const QImage &other);
