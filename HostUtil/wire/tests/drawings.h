/*
 * Gives tests short ways to compute a drawing from the scene of `InEngine` or to fill one by hand,
 * and to read back its lines and extent.
 */
#pragma once
// Tests that draw an engine's scene.

#include "HostUtil/wire/wiredata.h"
#include "engine/tests/inengine.h"

class Drawings : public InEngine
{
protected:
    void TearDown() override
    {
        // Handles outlive a test; freeing 1 to 99 lets the next test count from 1 again. A handle
        // not in use is no error.
        for (int handle = 1; handle < 100; ++handle)
            DeleteWireData(handle);
    }

    static int draw(int view, int excluded = 0, int options = 0)
    {
        int handle = 0;
        EXPECT_EQ(CreateWireData(0, -1, view, excluded, options, handle), WireDone);
        return handle;
    }
    /// A drawing that has these lines.
    static int drawingOf(const std::vector<WireLine> &lines, int view = WireFromAbove)
    {
        // Root -1 gives an empty drawing, so the lines can be set without a scene.
        int handle = 0;
        CreateWireData(-1, -1, view, 0, 0, handle);
        Qmc_Items::Find(handle)->lines = lines;
        return handle;
    }
    static std::vector<WireLine> linesOf(int handle, int kinds = WireComputedLines)
    {
        std::vector<WireLine> lines;
        OutputWireData(handle, lines, kinds);
        return lines;
    }
    /// Left, bottom, right, top, in whole millimetres.
    static std::array<double, 4> extentOf(int handle)
    {
        WireExtent box;
        box.add(linesOf(handle));
        return {std::round(box.min.x), std::round(box.min.y), std::round(box.max.x), std::round(box.max.y)};
    }
};
