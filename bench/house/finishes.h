#pragma once
// The colours and textures of a generated house.

#include "engine/materials.h"

#include <random>

/// The standard's distributions differ from library to library; these numbers are the same everywhere.
class Dice
{
public:
    explicit Dice(unsigned seed) : m_numbers(seed) {}
    int below(size_t count) { return int(m_numbers() % count); }
    double between(double low, double high) { return low + (high - low) * (m_numbers() / 4294967296.0); }

private:
    std::mt19937 m_numbers;
};

enum Finish {
    White,
    Dark,
    Wood,
    Cloth,
    Accent,
    Linen,
    Steel,
    Glass,
    Leaves,
    Clay,
    Shade,
    Concrete, // colours
    Boards,
    Tiles,
    Wallpaper,
    Siding,
    Slates,
    Lawn, // textures
    FinishCount
};

class Finishes
{
public:
    explicit Finishes(Dice &dice);
    void apply(Finish finish, int model, int shape) const;

private:
    int m_colors[FinishCount], m_textures[FinishCount];
};
