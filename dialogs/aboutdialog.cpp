#include "controls/pictures.h"
#include "dialogs/kvzdlg.h"
#include "dialogs/owner.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
QString installedVersion(const QString &regKey)
{
    return storedText(productKey(regKey, u"VersionInfo"_s), "CurrentVersion", Branch::Machine);
}

QLabel *text(const QString &content)
{
    auto *label = new QLabel(content);
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return label;
}

QFrame *line()
{
    auto *frame = new QFrame;
    frame->setFrameShape(QFrame::HLine);
    frame->setForegroundRole(QPalette::Mid);
    return frame;
}

class CAboutDlg : public QDialog
{
public:
    CAboutDlg(const QString &title, const QString &version, const QString &graphicsLibrary) : QDialog(dialogOwner())
    {
        setWindowTitle(u"バージョン情報"_s);
        auto *picture = new QLabel;
        picture->setPixmap(Pictures::icon(u"program"_s).pixmap(64));
        auto *buttons = new QDialogButtonBox;
        buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

        auto *form = new QFormLayout;
        form->addRow(new QLabel(u"<h2>%1</h2>"_s.arg(title.toHtmlEscaped())));
        form->addRow(u"詳細バージョン:"_s, text(version));
        if (!graphicsLibrary.isEmpty())
            form->addRow(u"グラフィックスライブラリ:"_s, text(graphicsLibrary));
        form->addRow(line());
        form->addRow(text(u"Copyright © QUILLMAR\nQt をはじめとするオープンソースソフトウェアを使用しています。"_s));
        form->addRow(line());
        form->addRow(text(u"この製品は著作権法および国際条約により保護されています。"_s));
        form->addRow(buttons);
        auto *row = new QHBoxLayout(this);
        row->setSizeConstraint(QLayout::SetFixedSize);
        row->setContentsMargins(20, 20, 20, 14);
        row->addWidget(picture, 0, Qt::AlignTop);
        row->addSpacing(12);
        row->addLayout(form);
    }
};
} // namespace

bool DomivaAboutDialogEx(const QString &graphicsLibrary, const QString &regKey, const QString &productCode,
                         const QString &productTitle)
{
    return !regKey.isEmpty() && productCode.size() == 3 &&
           CAboutDlg(productTitle, installedVersion(regKey), graphicsLibrary).exec();
}

bool DomivaAboutDialog(const QString &graphicsLibrary)
{
    return DomivaAboutDialogEx(graphicsLibrary, BuiltInRegKey, u"260"_s, u"３ＤドミバデザイナーＸＥＬ４"_s);
}
