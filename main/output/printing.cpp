// A view on paper, and on the clipboard.

#include "companions/printdialog.h"
#include "main/foundation/product.h"
#include "main/foundation/startlog.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/viewpicture.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Cancelled = u"印刷をキャンセルしました"_s, Failed = u"印刷に失敗しました"_s;

// Needs at least one shape: on the placement layer while g_LayerMode is FloorLayers, otherwise in
// the current parts.
bool CheckPrintTarget(MainWindow &window)
{
    if (RX_MAIN::PartsHasShapes(g_LayerMode == FloorLayers ? g_PlacementLayer : EditSelection.CurrentParts))
        return true;
    QMessageBox::warning(&window, ProductTitle, u"印刷対象がありません"_s);
    return false;
}

/// Gives the text for the status bar.
QString printView(MainWindow &window, int entry)
{
    const PaneSideView view = outputView(entry);
    const QString waiting = u"画面イメージを取得中．．．しばらくお待ちください"_s;
    RX_UICTL::ShowStatusMessage(waiting);
    const auto preview = renderWithProgress(&window, waiting, snapshotOf(view, paneSize(view.pane), Ink::ForPaper));
    // An empty optional means that the user cancelled, a null image that the drawing failed. The
    // two must stay apart, as only Failed brings up a warning in the end.
    if (preview && preview->isNull())
        RX_MAIN::WriteLog(u"印刷エラー：イメージファイルの生成に失敗"_s);
    if (!preview || preview->isNull())
        return preview ? Failed : Cancelled;
    RX_UICTL::ShowStatusMessage(u"印刷ダイアログを開いています"_s);
    std::optional<PrintDialog::Drawing> drawing;
    // The perspective passes no drawing. The other panes hand over their extent in millimetres and
    // a function that draws at a real size; it holds its own copy of the view.
    if (view.pane != PanePerspective)
        drawing = {shownMillimetres(view.pane),
                   [view](QSizeF real, QSize size) { return drawingOf(view, real, size).render(); }};
    PrintDialog dialog(&window, u"印刷"_s, *preview, viewTitle(entry), drawing);
    RX_MAIN::WriteLog(u"印刷ダイアログを開く w=%1 h=%2"_s.arg(preview->width()).arg(preview->height()));
    if (!dialog.Execute())
        return Cancelled;
    const QSize size = dialog.printSize();
    RX_MAIN::WriteLog(u"印刷ダイアログを閉じる ret=1 ow=%1 oh=%2"_s.arg(size.width()).arg(size.height()));
    // The preview had the size of the pane, so the picture is drawn again for the paper: to scale
    // if a real size was chosen, otherwise as a snapshot with the print size.
    const auto real = dialog.realSize();
    const auto picture = renderWithProgress(
        &window, waiting, real ? drawingOf(view, *real, size) : snapshotOf(view, size, Ink::ForPaper));
    return !picture ? Cancelled : dialog.print(*picture) ? u"印刷を終了しました"_s : Failed;
}

void Mai_ExecPrint(MainWindow &window, int entry)
{
    const PaneSideView view = outputView(entry);
    RX_MAIN::WriteLog(u"印刷処理開始 index=%1"_s.arg(view.pane));
    prepareForOutput();
    // Without a print target the outcome is Cancelled, so that the warning of CheckPrintTarget is
    // not followed by a second one.
    const QString outcome =
        view.pane == PanePerspective || CheckPrintTarget(window) ? printView(window, entry) : Cancelled;
    RX_UICTL::ShowStatusMessage(outcome);
    RX_MAIN::WriteLog(u"印刷処理終了 "_s + outcome);
    // The text itself marks the failure, so printView must return exactly this string for the box
    // to appear.
    if (outcome == Failed)
        QMessageBox::warning(&window, ProductTitle,
                             Failed + u"。\nプリンターの状態か、PDFファイルの保存先を確認してください。"_s);
}

void copyView(MainWindow &window, PaneSideView view)
{
    const QString waiting = u"クリップボードにコピー処理中です"_s;
    RX_UICTL::ShowStatusMessage(waiting);
    // Cancelling and failing both end as a null image here and share one message.
    const QImage picture =
        renderWithProgress(&window, waiting, snapshotOf(view, panePixels(view.pane))).value_or(QImage());
    if (picture.isNull())
        return RX_UICTL::ShowStatusMessage(u"クリップボードにコピーできませんでした"_s);
    QGuiApplication::clipboard()->setImage(picture);
    RX_MAIN::ShowCommandGuide("CopyClipboard");
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("PrintPersMenu", [&window] { Mai_ExecPrint(window, 0); });
    // Entry 0 is the perspective, so the first entry of this menu becomes view 1.
    actions.onEach("PrintOrthoMenu", [&window](int entry) { Mai_ExecPrint(window, entry + 1); });
    actions.onEach("CopyClipboard", [&window](int entry) { copyView(window, outputView(entry)); });
});
} // namespace
