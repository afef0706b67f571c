// The news panel in a window of its own. F5 fetches again.

#include "controls/program.h"
#include "news/newscontrol.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const Program program(argc, argv, {{}, u"お知らせを表示します。"_s});
    CQxRSSOcxCtrl news;
    news.setWindowTitle(u"３Ｄドミバデザイナー お知らせ"_s);
    new QShortcut(QKeySequence::Refresh, &news, [&news] { news.FetchNews(); });
    if (storedText("Directories", "CommonDataDir", Branch::Machine).isEmpty())
        news.KeyName = Branch::User;
    news.SetRegName(u"3D Domiva Designer VE 4"_s);
    news.show();
    return QCoreApplication::exec();
}
