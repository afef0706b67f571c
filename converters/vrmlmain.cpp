// q3d2vrml DESIGN [WINDOW] [-o FILE]: the design as VRML, with its named views.

#include "converters/converter.h"

using namespace Qt::StringLiterals;
using namespace converters;

int main(int argc, char **argv)
{
    return run(argc, argv,
               {.title = u"VRML形式で保存"_s,
                .filter = u"VRML (*.wrl)"_s,
                .ending = u"wrl"_s,
                .advice = {},
                .bringsPictures = true,
                .ask = {},
                .write = writeVrml});
}
