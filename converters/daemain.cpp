// DAELauncher DESIGN [WINDOW] [/DIR NORTH] [-o FILE]: the design as COLLADA, with its named views.

#include "converters/converter.h"

using namespace Qt::StringLiterals;
using namespace converters;

int main(int argc, char **argv)
{
    const auto write = [](Model model, const QString &path) {
        if (const QString north = optionValue(u"/DIR"_s); !north.isEmpty())
            model.north = north.toDouble();
        return writeCollada(model, path);
    };
    return run(argc, argv,
               {.title = u"スマートフォンで見る"_s,
                .filter = u"COLLADA (*.dae)"_s,
                .ending = u"dae"_s,
                .advice = u"COLLADA形式に対応したアプリで開いてください。"_s,
                .bringsPictures = true,
                .ask = {},
                .write = write});
}
