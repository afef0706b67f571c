#include "dialogs/designbrowser.h"
#include "dialogs/kvzdlg.h"
#include "dialogs/owner.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
struct FileType {
    QString caption;
    QList<CFileItem::Kind> kinds;
};

class CKvzdlgpreDlg : public QDialog
{
public:
    CKvzdlgpreDlg(const QString &folder, const QString &regKey, const QList<FileType> &fileTypes)
        : QDialog(dialogOwner())
    {
        auto *browser = new DesignBrowser(folder, productKey(regKey, u"Environment"_s), this);
        auto *comment = new QPlainTextEdit;
        comment->setObjectName("comment");
        comment->setReadOnly(true);
        comment->setTabChangesFocus(true);
        comment->setFixedHeight(fontMetrics().lineSpacing() * 3 + 14);
        auto *facts = new QLabel;
        facts->setForegroundRole(QPalette::PlaceholderText);
        auto *types = new QComboBox;
        for (const FileType &type : fileTypes)
            types->addItem(type.caption);
        browser->showOnly(fileTypes.first().kinds);
        types->setAccessibleName(u"ファイルの種類"_s);
        auto *buttons = new QDialogButtonBox;
        buttons->addButton(u"開く(&O)"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
        buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);

        auto *grid = new QGridLayout(this);
        grid->addWidget(browser, 0, 0, 1, 4);
        grid->addWidget(new QLabel(u"コメント"_s), 1, 0, Qt::AlignTop);
        grid->addWidget(comment, 1, 1, 1, 3);
        grid->addWidget(facts, 2, 1);
        grid->addWidget(types, 2, 2);
        grid->addWidget(buttons, 2, 3);
        grid->setRowStretch(0, 1);
        grid->setColumnStretch(1, 1);
        resize(QSize(920, 640).boundedTo(screen()->availableSize() * 0.9));
        browser->focusPictures();

        connect(browser, &DesignBrowser::currentChanged, this, [=] {
            const QString file = browser->currentFile();
            comment->setPlainText(file.isEmpty() ? QString() : designComment(file));
            const QString time = QFileInfo(file).lastModified().toString(u"yyyy/MM/dd HH:mm"_s);
            facts->setText(file.isEmpty() ? QString() : u"更新日時 "_s + time);
        });
        connect(browser, &DesignBrowser::fileActivated, this, [this](const QString &file) {
            m_strPath = file;
            accept();
        });
        connect(types, &QComboBox::currentIndexChanged, this,
                [=](int type) { browser->showOnly(fileTypes[type].kinds); });
        connect(buttons, &QDialogButtonBox::accepted, browser, &DesignBrowser::activate);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }

    bool ask(QString &path, const QString &caption)
    {
        setWindowTitle(caption.isEmpty() ? u"開く"_s : caption);
        const bool chosen = exec();
        path = m_strPath;
        return chosen;
    }

private:
    QString m_strPath;
};
} // namespace

bool DomivaOpenTDialogEx(QString &path, const QString &folder, const QString &caption, const QString &regKey)
{
    using enum CFileItem::Kind;
    const QList<FileType> types{{u"読み込み可能なすべての形式"_s, {Model, FloorPlan, Y3D}},
                                {u"Q3Dデータ"_s, {Model}},
                                {u"QWDデータ"_s, {FloorPlan}},
                                {u"Y3Dデータ"_s, {Y3D}}};
    return CKvzdlgpreDlg(folder, regKey, types).ask(path, caption);
}

bool DomivaImportDialog(QString &path, const QString &folder, const QString &caption)
{
    using enum CFileItem::Kind;
    const QList<FileType> types{{u"読み込み可能なすべての形式"_s, {Model, Y3D, Drawing}},
                                {u"Q3Dデータ"_s, {Model}},
                                {u"3次元DXF"_s, {Drawing}}};
    return CKvzdlgpreDlg(folder, DesignerRegKey, types).ask(path, caption);
}

bool DomivaOpenTDialog(QString &path, const QString &folder, const QString &caption)
{
    return DomivaOpenTDialogEx(path, folder, caption, BuiltInRegKey);
}

bool DomivaOpenDialogEx2(QString &path, const QString &folder, const QString &regKey, const QString &caption)
{
    QString chosen;
    if (!DomivaOpenTDialogEx(chosen, folder, caption, regKey))
        return false;
    path = chosen;
    return true;
}

bool DomivaOpenDialogEx(QString &path, const QString &folder, const QString &regKey)
{
    return DomivaOpenDialogEx2(path, folder, regKey, {});
}

bool DomivaOpenDialog(QString &path, const QString &folder) { return DomivaOpenDialogEx(path, folder, BuiltInRegKey); }
