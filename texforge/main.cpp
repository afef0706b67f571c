// texforge                  makes textures and backgrounds of photographs
// texforge FILE /texture    edits a texture file in place

#include "controls/ownerwindow.h"
#include "controls/style.h"
#include "texforge/forgewindow.h"

#include <QApplication>
#include <QWindow>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyStyle(application);
    const QStringList arguments = QCoreApplication::arguments().mid(1);
    const bool inPlace = arguments.value(1).compare(u"/texture", Qt::CaseInsensitive) == 0;
    texforge::ForgeWindow window(inPlace);
    if (!arguments.isEmpty() && !window.openPicture(arguments.first()) && inPlace)
        return 1;
    const auto owner = stayAboveOwner(window);
    QObject::connect(&window, &QDialog::finished, &application, &QCoreApplication::quit);
    window.show(); // not modal: the design can be worked on meanwhile
    return QApplication::exec();
}
