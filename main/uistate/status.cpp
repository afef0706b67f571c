// What the status bar says.
#include "controls/lengths.h"
#include "controls/pictures.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/startsettings.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/statusbar.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace
{

constexpr std::pair<std::string_view, const char16_t *> guides[] = {
    {"TwoSideView", u"２面表示に切り替えます"},
    {"AllView", u"三面図を表示します"},
    {"PersView", u"パース図を表示します"},
    {"TopView", u"上面図を表示します"},
    {"TopView2", u"平面図を表示します"},
    {"FrontView", u"正面図を表示します"},
    {"BackView", u"背面図を表示します"},
    {"RightSideView", u"右側面図を表示します"},
    {"LeftSideView", u"左側面図を表示します"},
    {"EastView", u"東立面図を表示します"},
    {"WestView", u"西立面図を表示します"},
    {"SouthView", u"南立面図を表示します"},
    {"NorthView", u"北立面図を表示します"},
    {"Scroll", u"ドラッグで図面をスクロールします"},
    {"CameraDrag", u"ドラッグでカメラを移動します"},
    {"ViewEasySet", u"視点を数値で設定します"},
    {"ImageWrite", u"表示内容をイメージファイルに保存"},
    {"CopyClipboard", u"図面をクリップボードにコピーしました"},
    {"Allocate", u"選択したパーツや形状のプロパティを設定します"},
    {"SetTexture", u"テクスチャを設定します"},
    {"SetObject", u"パーツにリンクするファイルを設定します"},
    {"ModelAction", u"パーツの動作を設定します"},
    {"ModelRoute", u"動作が伝わるパーツを設定します"},
    {"SensorDef", u"センサーを設定します"},
    {"Light", u"光源を設定します"},
    {"PartsLevelView", u"パーツ階層図を表示します"},
    {"Walk", u"ウォークスルーを行います"},
    {"AviOutput", u"軌跡を動画ファイルに出力します"},
    {"FloorDrag", u"図面上をドラッグして床／天井を作成します"},
    {"WallDrag", u"図面上をドラッグして壁を作成します"},
    {"RoofDrag", u"図面上をドラッグして屋根を作成します"},
    {"SphereDrag", u"図面上をドラッグして球体を作成します"},
    {"CubeDrag", u"図面上をドラッグして直方体を作成します"},
    {"CylinderDrag", u"図面上をドラッグして円柱／円錐を作成します"},
    {"PoleDrag", u"図面上をドラッグして角柱／角錐を作成します"},
    {"RingDrag", u"図面上をドラッグして輪を作成します"},
    {"RevolveDrag", u"図面上をドラッグして回転体を作成します"},
    {"PullDrag", u"図面上をドラッグして押し出しを作成します"},
    {"SweepDrag", u"図面上をドラッグして掃引体を作成します"},
};

void show(StatusPanel panel, const QString &text, const QString &picture = {})
{
    if (MainWindow *window = MainWindow::instance())
        window->status().setText(panel, text, picture.isEmpty() ? QIcon() : Pictures::icon(picture));
}

QString partText(int part)
{
    const QString name = Qmi_GetPartsName(part);
    return u"(%1)"_s.arg(part) + (part == 0 && name.isEmpty() ? u"最上層"_s : name);
}

void showLength(StatusPanel panel, const QString &label, double millimetres)
{
    show(panel, u"%1 %2 %3"_s.arg(label, lengthText(millimetres), unitName()));
}

/// Takes a message away that the user has read, when he goes on.
class PassingMessage : public QObject
{
public:
    explicit PassingMessage(MainWindow &window) : QObject(&window)
    {
        instance = this;
        connect(&window.actions(), &Actions::starting, this, [this] { end(); });
    }

    void begin(bool passes)
    {
        qApp->removeEventFilter(this);
        m_shown.invalidate();
        if (!passes)
            return;
        m_shown.start();
        qApp->installEventFilter(this);
    }

    static inline QPointer<PassingMessage> instance;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        constexpr int timeToRead = 3000;
        const bool goesOn = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
        if (goesOn && event->spontaneous() && m_shown.hasExpired(timeToRead))
            end();
        return false;
    }

private:
    void end()
    {
        if (!m_shown.isValid())
            return;
        begin(false);
        show(StatusPanel::Message, {});
    }

    QElapsedTimer m_shown;
};

void showMessage(const QString &text, bool passes)
{
    show(StatusPanel::Message, text);
    if (PassingMessage::instance)
        PassingMessage::instance->begin(passes && !text.isEmpty());
    if (MainWindow *window = MainWindow::instance())
        window->status().repaint();
}

const AreaCommands commands([](Actions &, MainWindow &window) { new PassingMessage(window); });

} // namespace

void RX_UICTL::ShowStatusMessage(const QString &text) { showMessage(text, true); }

void RX_UICTL::ShowStatusHint(const QString &text) { showMessage(text, false); }

void RX_MAIN::ShowCommandGuide(const char *key)
{
    const auto guide = std::ranges::find(guides, key, [](const auto &entry) { return entry.first; });
    const QString text = guide == std::end(guides) ? QString() : QString::fromUtf16(guide->second);
    // A shape's tool stays in hand.
    showMessage(text, !text.startsWith(u"図面上をドラッグして"));
}

QString RX_UICTL::shapePicture(int kind)
{
    constexpr int floorKind = 99;
    constexpr const char *pictures[] = {"polyhedron", "sphere",  "box",   "cylinder", "prism", "ring",
                                        "revolve",    "extrude", "sweep", "wall",     "roof",  "polyhedron"};
    static_assert(std::size(pictures) == size_t(LastShapeKind) + 1);
    const bool listed = kind >= 0 && kind < int(std::size(pictures));
    return u"shape/"_s + QLatin1String(kind == floorKind ? "floor" : pictures[listed ? kind : 0]);
}

void RX_UICTL::Qmb_ChangeStatusbar()
{
    const EditSelectionState &chosen = EditSelection;
    show(StatusPanel::CurrentParts, partText(chosen.CurrentParts));
    const bool parts = inMode(ModePartSelected, ModePartDialog, ModeGroupSelected, ModeGroupPlacement);
    if (parts && chosen.InstanceSource >= 0)
        show(StatusPanel::Selection, u"複数選択"_s, u"palette/parts"_s);
    else if (parts && chosen.SelectedParts >= 0)
        show(StatusPanel::Selection, partText(chosen.SelectedParts), u"palette/parts"_s);
    else if (inMode(ModeShapeSelected, ModeShapeDialog) && chosen.SelectedModel >= 0 && chosen.SelectedShape >= 0)
        show(StatusPanel::Selection, Qmi_GetShapeName(chosen.SelectedModel, chosen.SelectedShape),
             shapePicture(chosen.SelectedShapeKind));
    else
        show(StatusPanel::Selection, {});
}

void Mai_PrintGridInterval() { showLength(StatusPanel::GridInterval, u"グリッド"_s, Qmi_GetGridInterval()); }

void Mai_PrintBaseSize() { showLength(StatusPanel::BaseSize, u"基本サイズ"_s, baseSize()); }
