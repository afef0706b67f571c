/*
 * Offers two dialogs: one asks for search words and keeps a history of them in the settings, the
 * other walks a folder tree and writes the matches to a file. The search text is folded by
 * NormaliseForSearch and split once, and TreeSearch folds names and texts in the same way before
 * it compares. The walk checks isOver as it goes, so a cancelled or full search ends early and its
 * results still go to the file.
 */
#include "HostUtil/partssearch.h"

#include "catalog/db/folders.h"
#include "catalog/windows/progressdialog.h"
#include "engine/files.h"
#include "engine/scene.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr int HistoryLength = 25, MostResults = 1000, DeepestLevel = 32;

/// Apart from the design program's own history, whose values have the same names.
const QString HistoryKey = u"3D Domiva Designer XEL 4\\Search"_s;

QString historyName(int position) { return QString::asprintf("HISTORY%02d", position); }

QStringList loadHistory()
{
    QStringList words;
    for (int position = 0; position < HistoryLength; ++position)
        if (const QString word = storedText(HistoryKey, historyName(position)); !word.isNull())
            words += word;
    return words;
}

// A word that is already there moves to the front. With 25 old words and a new one the list has
// 26, and the loop stops before the oldest.
void addToHistory(const QString &word)
{
    QStringList words = loadHistory();
    words.removeOne(word);
    words.prepend(word);
    const SettingsTogether together;
    for (int position = 0; position < words.size() && position < HistoryLength; ++position)
        setSetting(HistoryKey, historyName(position), words[position]);
}

void standOn(QWidget &window, int x, int y)
{
    // The size has to be settled first, as the position is worked out from it. With x at 100 and a
    // width of 280 the left edge would be at -40 and is set to 0.
    window.adjustSize();
    window.move(std::max(x - window.width() / 2, 0), std::max(y - window.height(), 0));
}

struct TreeSearch {
    QStringList words, endings;
    int expected;
    Progress &progress;
    int searched = 0;
    QStringList results = {};

    bool matches(const QString &text) const
    {
        const QString folded = NormaliseForSearch(text);
        return std::ranges::all_of(words, [&](const QString &word) { return folded.contains(word); });
    }

    // The ending is tested first, so the engine is not asked about other files. All words must lie
    // in the maker, or all in the other four texts together; one in each is no match.
    bool attributesMatch(const QString &path) const
    {
        QString maker;
        AttributeText text;
        return path.endsWith("q3d"_L1, Qt::CaseInsensitive) && Qmi_GetFileAttribute(path, maker, text) &&
               (matches(maker) ||
                matches(QStringList{text.name, text.productNumber, text.price, text.remarks}.join(u'\n')));
    }

    bool isOver() const { return progress.cancelled || results.size() >= MostResults; }

    void search(const QDir &folder, int level = 0)
    {
        const FolderListing listing = listFolder(folder.path());
        for (const QString &name : listing.files) {
            if (isOver())
                return;
            // An ending is compared as it stands, with no dot added. If the list is empty, each
            // file is skipped.
            if (std::ranges::none_of(endings,
                                     [&](const QString &ending) { return name.endsWith(ending, Qt::CaseInsensitive); }))
                continue;
            ++searched;
            if (matches(name) || attributesMatch(folder.filePath(name)))
                results += folder.filePath(name);
            // With 200 expected, file 50 gives 25 and file 201 gives 0. As searched is at least 1
            // here, an expected number of 0 never becomes a divisor.
            progress.step(searched <= expected ? int(100.0 * searched / expected) : 0,
                          u"%1個のファイルを検索... %2 個のパーツがみつかりました"_s.arg(searched).arg(results.size()));
        }
        // Subfolders follow after the folder's own files, down to 32 levels below the root, which
        // also bounds the recursion.
        for (const QString &name : listing.folders)
            if (!isOver() && level < DeepestLevel)
                search(folder.filePath(name), level + 1);
    }
};
} // namespace

bool SearchWordDoModal(QWidget *parent, int x, int y, const QString &caption, QString &word)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(caption);
    auto *words = new QComboBox;
    words->setEditable(true);
    words->setCompleter(nullptr);
    words->setMinimumWidth(280);
    words->addItems(loadHistory());
    // Clears the field, which would otherwise start with the newest word of the history.
    words->setCurrentIndex(-1);
    words->lineEdit()->setMaxLength(128);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(u"検索(&S)"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, [&] {
        if (words->currentText().isEmpty())
            QMessageBox::warning(&dialog, caption, u"検索語句を記入してください。"_s);
        else
            dialog.accept();
    });
    auto *form = new QFormLayout(&dialog);
    form->setRowWrapPolicy(QFormLayout::WrapAllRows);
    form->addRow(u"検索語句(&P):"_s, words);
    form->addRow(buttons);
    standOn(dialog, x, y);

    const QString typed = dialog.exec() == QDialog::Accepted ? words->currentText() : QString(),
                  trimmed = typed.trimmed();
    if (trimmed.isEmpty())
        return false;
    addToHistory(trimmed);
    // Blanks are cut from the front alone: " desk " gives "desk ", while the history gets "desk".
    word = typed.mid(typed.indexOf(trimmed));
    return true;
}

bool SearchProgressDoModal(QWidget *parent, int x, int y, const QString &caption, const QString &root,
                           const QString &searchText, const QString &endings, int &count, const QString &resultFile,
                           int &found)
{
    const auto piecesOf = [](const QString &text) { return text.simplified().split(u' ', Qt::SkipEmptyParts); };
    qdProgressDialog window(parent, u"検索中..."_s);
    window.setWindowTitle(caption);
    standOn(window, x, y);
    TreeSearch search{piecesOf(NormaliseForSearch(searchText)), piecesOf(endings), count, window.progress};
    // An empty list of words would match any name. Nothing is written before this test, so count,
    // found and the result file stay as they are.
    if (search.words.isEmpty())
        return false;
    window.run([&] { search.search(root); });
    replaceFile(resultFile,
                toStoredText((QStringList{u'#' + searchText} + search.results).join("\r\n"_L1) + u"\r\n"_s));
    count = search.searched;
    found = int(search.results.size());
    // Stopping at 1000 results is not a cancellation and gives true.
    return !window.progress.cancelled;
}
