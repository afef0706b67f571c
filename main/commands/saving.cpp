// The user's saves, and the question before a design is given up.

#include "dialogs/designfiles.h"
#include "dialogs/kvzdlg.h"
#include "main/commands/autosave.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/filesave.h"
#include "main/commands/recentfiles.h"
#include "main/core/commandform.h"
#include "main/core/floorplanprogram.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/library.h"
#include "platform/log.h"
#include "platform/newfile.h"

#include <QAction>
#include <QApplication>
#include <QFileInfo>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{
const QString Failed = u"ファイルの保存に失敗しました。"_s;
const QString OtherName = u"別の名前で保存(&A)..."_s;

enum class Outcome { Saved, GivenUp, NeedsName };

/// The number of the choice that the user takes, -1 for "キャンセル". The first is the default.
int choiceAfterWarning(const QString &title, const QString &text, const QStringList &choices)
{
    QMessageBox box(QMessageBox::Warning, title, text, QMessageBox::Cancel, MainWindow::instance());
    box.setTextFormat(Qt::PlainText);
    QList<QAbstractButton *> buttons;
    for (const QString &choice : choices)
        buttons += box.addButton(choice, QMessageBox::AcceptRole);
    box.setDefaultButton(static_cast<QPushButton *>(buttons.first()));
    box.exec();
    return int(buttons.indexOf(box.clickedButton()));
}

int write(const PreparedSave &save, const QString &path)
{
    const int code = CommandForm::ShowCommandFrm([&] { return save.write(path); });
    DBG_UTIL::PutLog(code < 0 ? u"FileSave失敗 %1"_s.arg(code) : u"FileSave成功"_s);
    return code;
}

/// `FileTextureMissing` when the user won't do without the picture.
int prepareAndWrite(PreparedSave &save, const QString &path)
{
    const QString folder = QFileInfo(path).path();
    int code = CommandForm::PrepareSave(save, folder, false);
    if (code == FileTextureMissing &&
        choiceAfterWarning(u"保存確認"_s, CommandForm::GetTextureNotfoundMsg(), {u"この画像を含めずに保存(&S)"_s}) == 0)
        code = CommandForm::PrepareSave(save, folder, true);
    if (code < 0)
        return code;
    RX_UICTL::ShowStatusMessage(u"保存中．．．しばらくお待ちください。"_s);
    return write(save, path);
}

Outcome saveTo(const QString &path, PreparedSave &save)
{
    if (isSample(path) || isAutoSaved(path)) {
        const QString text = u"%1のフォルダーには保存できません。\n別のフォルダーを選んでください。"_s;
        const QString folder = isSample(path) ? u"サンプル"_s : u"自動保存"_s;
        return choiceAfterWarning(u"保存確認"_s, text.arg(folder), {OtherName}) == 0 ? Outcome::NeedsName
                                                                                     : Outcome::GivenUp;
    }
    const QString folder = QFileInfo(path).path();
    const auto store = [&] { return prepareAndWrite(save, path); };
    FloorPlanProgram *plan = FloorPlanProgram::running;
    const int code = plan && save.part == 0 ? plan->save(path, save.comment, store) : store();
    if (code == FileTextureMissing)
        return Outcome::GivenUp;
    RX_UICTL::ShowStatusMessage(code < 0 ? Failed : u"「%1」を保存しました"_s.arg(QFileInfo(path).fileName()));
    if (code >= 0)
        return Outcome::Saved;
    const QString text = u"%1\n%2\n\n%3\n作業中のデータと元のファイルは、そのまま残っています。"_s;
    const int choice = choiceAfterWarning(u"エラー"_s, text.arg(Failed, path, saveFault(code, folder)), {OtherName});
    return choice == 0 ? Outcome::NeedsName : Outcome::GivenUp;
}

Outcome overwrite(PreparedSave &save)
{
    if (replacedByOthers()) {
        const QString text =
            u"「%1」は、開いたあとで他の人またはプログラムによって変更されています。\n上書きすると、その変更は失われます。"_s;
        const int choice = choiceAfterWarning(u"保存確認"_s, text.arg(QFileInfo(g_DocumentPath).fileName()),
                                              {OtherName, u"上書き保存(&S)"_s});
        if (choice != 1)
            return choice == 0 ? Outcome::NeedsName : Outcome::GivenUp;
    }
    return saveTo(g_DocumentPath, save);
}

SaveChoice proposal(SaveKind kind)
{
    if (kind == SaveLevel)
        return {RegGetLatestFilePath("PartsDir"), Qmi_GetPartsName(EditSelection.CurrentParts), {}};
    const QFileInfo file(suggestedPath());
    if (suggestedPath().isEmpty())
        return {designFolder(), u"無題"_s, CurrentDocumentComment};
    return {file.path(), file.completeBaseName(), CurrentDocumentComment};
}

/// The save key works in every window that stays open beside the panes, and where the design can't be saved now, it
/// says so: who presses it believes the work saved. In the main window, the menu's own key comes first.
class SaveKey : public QObject
{
public:
    explicit SaveKey(QAction &save) : QObject(&save), m_save(save) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !receiver->isWidgetType() || QApplication::activeModalWidget() ||
            !static_cast<QKeyEvent *>(event)->matches(QKeySequence::Save))
            return false;
        if (m_save.isEnabled())
            m_save.trigger();
        else
            RX_UICTL::ShowStatusMessage(u"まだ保存していません。いまの操作を終えてから保存してください"_s);
        return true;
    }

    QAction &m_save;
};

const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.onEach("WriteMenu", [](int kind) { Mai_WriteRxFile(SaveKind(kind)); });
    new SaveKey(*actions["WriteMenu(0)"]);
});
} // namespace

bool Mai_WriteRxFile(SaveKind kind)
{
    if (g_LinkBusy)
        return false;
    const int part = kind == SaveLevel ? EditSelection.CurrentParts : 0;
    PreparedSave save{
        .content = {}, .part = part, .comment = CurrentDocumentComment, .pictures = RX_Thumb::ComposeThumbnail(part)};
    QString path = g_DocumentPath;
    Outcome outcome = kind == SaveOverwrite && !path.isEmpty() ? overwrite(save) : Outcome::NeedsName;
    for (SaveChoice choice = proposal(kind); outcome == Outcome::NeedsName;) {
        const bool isRefused = isSample(choice.path()) || isAutoSaved(choice.path());
        choice.folder = folderToSaveIn({isRefused ? QString() : choice.folder, designFolder(), folderOrDocuments({})});
        if (!DomivaSaveDialog(choice, save.pictures.picture,
                              kind == SaveLevel ? u"現在の階層を保存"_s : u"名前を付けて保存"_s))
            return false;
        path = choice.path();
        save.comment = choice.comment;
        outcome = saveTo(path, save);
        if (outcome == Outcome::Saved)
            RegSetLatestFilePath(kind == SaveLevel ? "PartsDir" : "DataDir", choice.folder);
    }
    if (outcome == Outcome::Saved && kind != SaveLevel) {
        adoptFile(path, save.comment);
        RX_UICTL::UpdateMenus();
    }
    return outcome == Outcome::Saved;
}

bool Mai_SaveTempRxmFile(const QString &path)
{
    PreparedSave save{.content = {}, .comment = CurrentDocumentComment, .pictures = RX_Thumb::ComposeThumbnail()};
    return CommandForm::PrepareSave(save, QFileInfo(g_DocumentPath).path(), true) >= 0 && write(save, path) >= 0;
}

bool askToSaveChanges(const QString &question)
{
    if (!isDocumentModified())
        return true;
    const auto answer = QMessageBox::warning(
        MainWindow::instance(), u"保存確認"_s, question.isEmpty() ? u"現在のデータの変更を保存しますか？"_s : question,
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Yes);
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && Mai_WriteRxFile(SaveOverwrite));
}
