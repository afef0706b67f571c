/*
 * Finds the presentation programs named in the settings, lets the user pick one, writes its
 * material and starts it. A running floor-plan program is given its share of the work before the
 * start, so the board program does not open ahead of it.
 */
#include "main/link/boardprograms.h"

#include "main/link/conversations.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/board.h"
#include "main/uistate/layers.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QFileInfo>
#include <QInputDialog>
#include <QMessageBox>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace
{
// Both the number of this kind of program and the last index that is looked up.
constexpr int LaysOutItself = 2;

struct BoardProgram {
    int application = 0;
    QString name, program, folder;
};

QList<BoardProgram> boardPrograms()
{
    QList<BoardProgram> programs;
    for (int i = 0; i <= LaysOutItself; ++i) {
        // Name and folder start with defaults, which stored values then replace.
        BoardProgram entry{i, {}, storedText("PNO", u"ExePath%1"_s.arg(i)), userDataFolder()};
        entry.name = QFileInfo(entry.program).fileName();
        for (const auto &[name, value] : {std::pair(u"Name%1"_s, &entry.name), {u"DataFolder%1"_s, &entry.folder}})
            if (const QString stored = storedText("PNO", name.arg(i)); !stored.isNull())
                *value = stored;
        // Entries that cannot be run are left out, so list position and application number may
        // differ: with 0 and 2 usable, the second entry has application 2.
        if (QFileInfo(entry.program).isExecutable())
            programs += entry;
    }
    return programs;
}

std::optional<BoardProgram> RNC_SelectApplication(QWidget &owner)
{
    const QList<BoardProgram> programs = boardPrograms();
    QStringList names;
    for (const BoardProgram &program : programs)
        names += program.name;
    // With no program this stays false, a single one is taken unasked, and from two on the dialog
    // sets it.
    bool chosen = !names.isEmpty();
    const QString name = names.size() < 2 ? names.value(0)
                                          : QInputDialog::getItem(&owner, u"プレゼンボード"_s, u"起動するプログラム"_s,
                                                                  names, 0, false, &chosen);
    return chosen ? std::optional(programs[names.indexOf(name)]) : std::nullopt;
}
} // namespace

bool hasBoardProgram() { return !boardPrograms().isEmpty(); }

bool CommandForm::PNO3D(Link &link)
{
    const std::optional<BoardProgram> board = RNC_SelectApplication(link.window);
    if (!board)
        return false;
    const bool itself = board->application == LaysOutItself;
    if (PNOOutput(board->folder, {-1, -1, -1, BoardOrder::Pictures | (itself ? 0 : BoardOrder::Drawings), false})) {
        const QString planName = itself ? QFileInfo(g_DocumentPath).completeBaseName() : QString();
        // Without a house or a running floor-plan program this step is skipped. handOverBoard()
        // carries its own failure text, so the message box below is not used for it.
        if (hasReadyHouse() && link.runs(LinkFloorPlan) && !handOverBoard(link, board->application, planName))
            return false;
        if (QProcess::startDetached(board->program, {u"/T"_s}, programFolder()))
            return true;
    }
    QMessageBox::warning(&link.window, u"エラー"_s, u"プレゼンボード出力に失敗しました。"_s);
    return false;
}
