#include "catalog/settings.h"
#include "main/foundation/product.h"
#include "main/palette/srch_main.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
class SearchDialog : public QDialog
{
public:
    SearchDialog(QWidget *owner, SearchKind kind, const SearchHistory &history) : QDialog(owner)
    {
        setWindowTitle(SRCH_MAIN::GetSearchTitle(kind));
        m_word->setEditable(true);
        m_word->setInsertPolicy(QComboBox::NoInsert);
        m_word->setCompleter(nullptr);
        m_word->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        m_word->setMinimumWidth(300);
        m_word->addItems(history.words);
        m_word->setCurrentIndex(-1);
        m_word->lineEdit()->setMaxLength(80);
        m_word->lineEdit()->setPlaceholderText(u"品名、メーカー名、色、型番など"_s);
        auto *label = new QLabel(u"検索語句(&K):"_s);
        label->setBuddy(m_word);
        auto *buttons = new QDialogButtonBox;
        buttons->addButton(u"検索(&S)"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
        buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
        connect(buttons, &QDialogButtonBox::accepted, this, &SearchDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

        auto *layout = new QVBoxLayout(this);
        auto *comment = new QLabel(u"クイルマーのデータセンターサービスを利用して検索します。"_s);
        for (QWidget *widget : std::initializer_list<QWidget *>{label, m_word, m_internet, comment, buttons})
            layout->addWidget(widget);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        const bool hasDataCentre = catalogue::hasService(catalogue::Service::DataCentre);
        m_internet->setChecked(hasDataCentre && history.internet);
        m_internet->setVisible(hasDataCentre);
        comment->setVisible(hasDataCentre);
    }

    QString word() const { return m_word->currentText().replace(u'　', u' ').trimmed(); }
    bool internet() const { return m_internet->isChecked(); }

    void placeAbove(const QWidget &button)
    {
        constexpr int TitleBar = 40;
        const QSize size = sizeHint() + QSize(0, TitleBar);
        const QRect screen = button.screen()->availableGeometry();
        const QPoint wanted = button.mapToGlobal(QPoint(-60, -size.height()));
        move(std::max(std::min(wanted.x(), screen.right() - size.width()), screen.left()),
             std::max(std::min(wanted.y(), screen.bottom() - size.height()), screen.top()));
    }

    void accept() override
    {
        QGuiApplication::inputMethod()->commit(); // a word that is still being composed counts as typed
        if (word().isEmpty())
            QMessageBox::warning(this, ProductTitle, u"検索語句を記入してください"_s);
        else
            QDialog::accept();
    }

private:
    QComboBox *const m_word = new QComboBox;
    QCheckBox *const m_internet = new QCheckBox(u"インターネットからも検索する(&D)"_s);
};
} // namespace

std::optional<SRCH_MAIN::HitCounts> Srch_Dialog(QWidget &button, SearchKind kind)
{
    SearchHistory history = SRCH_MAIN::LoadSearchHistory(kind);
    SearchDialog dialog(button.window(), kind, history);
    dialog.placeAbove(button);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    history.words.removeAll(dialog.word());
    history.words.prepend(dialog.word());
    history.internet = dialog.internet();
    SRCH_MAIN::SaveSearchHistory(kind, history);
    return SRCH_MAIN::RunSearch(button.window(), kind, dialog.word(), dialog.internet());
}
