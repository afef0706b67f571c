// q3d2dxf DESIGN [WINDOW] [-o FILE]: the design as 3D DXF.

#include "converters/converter.h"

using namespace Qt::StringLiterals;
using namespace converters;

int main(int argc, char **argv)
{
    return run(argc, argv,
               {.title = u"3D DXF形式で保存"_s,
                .filter = u"3D DXF (*.dxf)"_s,
                .ending = u"dxf"_s,
                .advice = u"単位はmmです。テクスチャは、近い色に置き換えています。"_s,
                .ask = {},
                .write = writeDxf});
}
