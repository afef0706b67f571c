/*
 * Opens the picture tool on the file named first on the command line and runs until its window is
 * finished.
 */
#include "controls/ownerwindow.h"
#include "controls/program.h"
#include "texforge/forgewindow.h"

#include <QWindow>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv,
                          {u"[画像ファイル [/texture]]"_s, u"写真からテクスチャや背景を作ります。\n"
                                                           "  /texture  テクスチャファイルを直接編集します"_s});
    const QStringList arguments = QCoreApplication::arguments().mid(1);
    const bool inPlace = arguments.value(1).compare(u"/texture", Qt::CaseInsensitive) == 0;
    texforge::ForgeWindow window(inPlace);
    // Only editing in place ends here when the picture fails to open; otherwise the window still
    // appears, ready for another one.
    if (!arguments.isEmpty() && !window.openPicture(arguments.first()) && inPlace)
        return 1;
    const auto owner = stayAboveOwner(window);
    QObject::connect(&window, &QDialog::finished, &program, &QCoreApplication::quit);
    window.show(); // not modal: the design can be worked on meanwhile
    return QApplication::exec();
}
