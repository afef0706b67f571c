#include "main/palette/folderdialog.h"

#include "main/foundation/product.h"
#include "main/palette/libraryfolders.h"
#include "platform/settings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

constexpr PaletteKind kinds[] = {PaletteKind::Color, PaletteKind::Texture, PaletteKind::Parts};

class FolderDialog : public QDialog
{
public:
    FolderDialog(QWidget *parent, PaletteKind first) : QDialog(parent)
    {
        setWindowTitle(u"パレット設定"_s);
        auto *choice = new QComboBox;
        choice->addItems({u"色"_s, u"テクスチャ"_s, u"パーツ"_s});
        for (const PaletteKind kind : kinds) {
            auto *folders = new QListWidget;
            folders->addItems(paletteRoots(kind));
            m_lists->addWidget(folders);
        }
        connect(choice, &QComboBox::currentIndexChanged, m_lists, &QStackedWidget::setCurrentIndex);
        choice->setCurrentIndex(int(first) - 1);

        auto *answers = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        m_ok = answers->button(QDialogButtonBox::Ok);
        m_ok->setEnabled(false);
        connect(answers, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(answers, &QDialogButtonBox::rejected, this, &QDialog::reject);

        auto *grid = new QGridLayout(this);
        grid->addWidget(new QLabel(u"種別："_s), 0, 0);
        grid->addWidget(choice, 0, 1, Qt::AlignLeft);
        grid->addWidget(m_lists, 1, 0, 4, 2);
        int row = 1;
        for (const auto &[text, command] :
             {std::pair{u"追加"_s, &FolderDialog::add}, std::pair{u"変更"_s, &FolderDialog::change},
              std::pair{u"削除"_s, &FolderDialog::remove}}) {
            auto *button = new QPushButton(text);
            connect(button, &QPushButton::clicked, this, command);
            grid->addWidget(button, row++, 2);
        }
        grid->addWidget(answers, 5, 0, 1, 3);
        grid->setColumnStretch(1, 1);
        answers->button(QDialogButtonBox::Cancel)->setDefault(true);
        resize(560, 280);
    }

    void store() const
    {
        const RegKey key = Qmi_RegOpenKey(u"Directories"_s);
        for (const PaletteKind kind : kinds) {
            const auto *folders = static_cast<QListWidget *>(m_lists->widget(int(kind) - 1));
            for (int i = 0; i < MostRoots; ++i) {
                const QString name = rootSettingStem(kind) + QString::number(i);
                if (i < folders->count())
                    Qmi_RegSetValueString(key, name, folders->item(i)->text());
                else
                    Qmi_RegDeleteValue(key, name);
            }
        }
    }

private:
    QListWidget &list() const { return *static_cast<QListWidget *>(m_lists->currentWidget()); }

    QString chooseFolder(const QString &start)
    {
        const QString folder = QFileDialog::getExistingDirectory(this, u"フォルダーの選択"_s, start);
        if (!folder.isEmpty())
            m_ok->setEnabled(true);
        return folder;
    }

    void add()
    {
        if (list().count() >= MostRoots)
            QMessageBox::information(this, ProductTitle, u"設定できるフォルダ数は%1個です。"_s.arg(MostRoots));
        else if (const QString folder = chooseFolder(QDir::homePath()); !folder.isEmpty())
            list().addItem(folder);
    }

    void change()
    {
        if (QListWidgetItem *item = list().currentItem())
            if (const QString folder = chooseFolder(item->text()); !folder.isEmpty())
                item->setText(folder);
    }

    void remove()
    {
        if (list().currentItem())
            m_ok->setEnabled(true);
        delete list().currentItem();
    }

    QStackedWidget *m_lists = new QStackedWidget;
    QPushButton *m_ok;
};

class CommentWindow : public QPlainTextEdit
{
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::WindowDeactivate)
            close();
        return QPlainTextEdit::event(event);
    }
};

} // namespace

bool Pal_FileForm::SetPaletteDir(QWidget *parent, PaletteKind kind)
{
    FolderDialog dialog(parent, kind);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    dialog.store();
    return true;
}

void Pal_ComViewForm::ShowText(QWidget *parent, const QString &text)
{
    auto *window = new CommentWindow(text, parent);
    window->setWindowFlags(Qt::Tool);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->setWindowTitle(u"コメント"_s);
    window->setReadOnly(true);
    window->resize(320, 140);
    window->show();
    window->activateWindow();
}
