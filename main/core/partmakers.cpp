/*
 * Collects the addresses of the makers as they are constructed, and asks them in that order which
 * one claims a part.
 */
#include "main/core/partmakers.h"

#include <vector>

static std::vector<const PartMaker *> &makers()
{
    static std::vector<const PartMaker *> all;
    return all;
}

PartMaker::PartMaker(bool (*hasMade)(int), bool (*edit)(int)) : hasMade(hasMade), edit(edit)
{
    // Nothing takes the address out again, so a maker has to live until the program ends.
    makers().push_back(this);
}

const PartMaker *PartMaker::of(int part)
{
    for (const PartMaker *maker : makers())
        if (maker->hasMade(part))
            return maker;
    return nullptr;
}
