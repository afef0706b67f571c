#include "dialogs/designbrowser.h"
#include "dialogs/kvzdlg.h"
#include "dialogs/owner.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
class SaveDialog : public QDialog
{
public:
    SaveDialog(SaveChoice &choice, const QImage &picture)
        : QDialog(dialogOwner()), m_choice(choice), m_browser(new DesignBrowser(choice.folder, u"Environment"_s, this)),
          m_name(new QLineEdit), m_comment(new QPlainTextEdit(choice.comment))
    {
        m_browser->showOnly({CFileItem::Model});
        m_browser->setForSaving();
        m_name->setObjectName("name");
        showName(choice.name);
        m_comment->setObjectName("comment");
        m_comment->setTabChangesFocus(true);
        m_comment->setPlaceholderText(u"ファイルを開くときに表示されます"_s);
        m_comment->setFixedHeight(fontMetrics().lineSpacing() * 3 + 14);
        auto *preview = new QLabel;
        preview->setPixmap(QPixmap::fromImage(picture));
        preview->setFrameShape(QFrame::StyledPanel);
        preview->setVisible(!picture.isNull());
        auto *buttons = new QDialogButtonBox;
        buttons->addButton(u"保存(&V)"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
        buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);

        auto *form = new QFormLayout;
        form->addRow(u"ファイル名(&N):"_s, m_name);
        form->addRow(u"コメント(&C):"_s, m_comment);
        form->addRow(buttons);
        auto *grid = new QGridLayout(this);
        grid->addWidget(m_browser, 0, 0, 1, 2);
        grid->addWidget(preview, 1, 0, Qt::AlignTop);
        grid->addLayout(form, 1, 1);
        grid->setRowStretch(0, 1);
        grid->setColumnStretch(1, 1);
        resize(QSize(920, 640).boundedTo(screen()->availableSize() * 0.9));
        m_name->setFocus();

        connect(m_browser, &DesignBrowser::currentChanged, this, [this](bool byUser) {
            if (byUser && !m_browser->currentFile().isEmpty())
                showName(QFileInfo(m_browser->currentFile()).fileName());
        });
        connect(m_browser, &DesignBrowser::fileActivated, this, &SaveDialog::choose);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { chooseByName(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }

private:
    void showName(const QString &name)
    {
        m_name->setText(name.endsWith(".q3d"_L1) ? name.chopped(4) : name);
        m_name->selectAll();
    }

    void refuse(const QString &reason)
    {
        QMessageBox::warning(this, windowTitle(), reason);
        m_name->setFocus();
    }

    /// A whole path may be typed in the place of the name.
    void chooseByName()
    {
        m_browser->followTypedPath(false);
        const QString typed = m_name->text().trimmed();
        if (typed.startsWith(u'/') && QFileInfo(typed).isDir()) {
            m_browser->setFolder(typed);
            showName(m_choice.name);
            return;
        }
        const QString fault = faultOfFileName(typed.startsWith(u'/') ? typed.section(u'/', -1) : typed);
        if (fault.isEmpty())
            choose(QDir(m_browser->folder()).filePath(typed));
        else
            refuse(fault);
    }

    void choose(const QString &path)
    {
        const QFileInfo file(designKind(path) == CFileItem::Model ? path : path + u".q3d"_s);
        if (!file.dir().exists())
            return refuse(u"フォルダー「%1」が見つかりません。"_s.arg(file.path()));
        if (file.isDir())
            return refuse(u"同じ名前のフォルダーがあります。"_s);
        const QString question = u"「%1」はすでにあります。\n上書きしますか？"_s.arg(file.fileName());
        const auto answers = QMessageBox::Yes | QMessageBox::No;
        if (file.exists() &&
            QMessageBox::warning(this, u"保存確認"_s, question, answers, QMessageBox::No) != QMessageBox::Yes)
            return;
        m_choice = {file.absolutePath(), file.fileName(), m_comment->toPlainText()};
        accept();
    }

    SaveChoice &m_choice;
    DesignBrowser *m_browser;
    QLineEdit *m_name;
    QPlainTextEdit *m_comment;
};
} // namespace

bool DomivaSaveDialog(SaveChoice &choice, const QImage &picture, const QString &caption)
{
    SaveDialog dialog(choice, picture);
    dialog.setWindowTitle(caption);
    return dialog.exec();
}
