// Prepares view, background and lights in one step, so that the thumbnails of a library's parts look alike.

#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/lights/defaultlights.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/output/thumbnail.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Title = u"サムネイル用一括設定"_s;
constexpr double FieldOfView = 40;
constexpr QSize PictureSize(64, 40);

constexpr struct {
    const char16_t *caption;
    double elevation, direction;
} cameras[] = {
    {u"斜め右前から見る(仰角:16度、方向:-60度、画角:40度)", 16, -60},
    {u"斜め左前から見る(仰角:16度、方向:240度、画角:40度)", 16, 240},
    {u"正面から見る(仰角:0度、方向:-90度、画角:40度)", 0, -90},
    {u"下から見る(仰角:-25度、方向:-30度、画角:40度)", -25, -30},
};
constexpr struct {
    const char16_t *caption;
    QColor colour;
} backgrounds[] = {
    {u"アニメーションなし用 RGB(128,128,255)", QColor(128, 128, 255)},
    {u"アニメーションあり用 RGB(0,128,192)", QColor(0, 128, 192)},
};

/// A chair as the camera would show it.
QPixmap cameraPicture(double elevation, double direction, double pixelRatio)
{
    const Box3 blocks[] = {{{-4, -4, -1}, {4, 4, 0}},  {{-4, 3, 0}, {4, 4, 8}},    {{-4, -4, -8}, {-3, -3, -1}},
                           {{3, -4, -8}, {4, -3, -1}}, {{-4, 3, -8}, {-3, 4, -1}}, {{3, 3, -8}, {4, 4, -1}}};
    const double up = glm::radians(elevation), round = glm::radians(direction);
    const Vec3 toEye(std::cos(up) * std::cos(round), std::cos(up) * std::sin(round), std::sin(up));
    const Vec3 right(-std::sin(round), std::cos(round), 0), above = glm::cross(toEye, right);
    std::multimap<double, std::pair<QPolygonF, int>> faces; // the far ones first, each with the axis that it faces
    for (const Box3 &block : blocks)
        for (int axis = 0; axis < 3; ++axis) {
            const int u = (axis + 1) % 3, v = (axis + 2) % 3;
            QPolygonF outline;
            for (int corner = 0; corner < 4; ++corner) {
                Vec3 point = toEye[axis] > 0 ? block.max : block.min;
                point[u] = (corner == 1 || corner == 2 ? block.max : block.min)[u];
                point[v] = (corner >= 2 ? block.max : block.min)[v];
                outline << QPointF(glm::dot(point, right), -glm::dot(point, above));
            }
            faces.insert({(block.min.z + block.max.z) * toEye.z, {outline, axis}});
        }
    QPixmap picture(PictureSize * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(backgrounds[0].colour);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(PictureSize.width() / 2.0, PictureSize.height() / 2.0);
    painter.scale(1.8, 1.8);
    painter.setPen(Qt::NoPen);
    for (const auto &[depth, face] : faces) {
        painter.setBrush(QColor(250, 225, 180).darker(160 - 30 * face.second));
        painter.drawPolygon(face.first);
    }
    painter.end();
    return picture;
}

/// The selected part, or else the current level, or its first child: whichever owns a light. -1 for none.
int lightPart()
{
    const int target = EditSelection.SelectedParts >= 0 ? EditSelection.SelectedParts : EditSelection.CurrentParts;
    if (Qmi_GetPartsLightIndex(target) >= 0)
        return target;
    for (int i = 0; i < Qmi_GetChildPartsNum(target); ++i)
        if (const int child = Qmi_GetChildPartsIndex(target, i); Qmi_GetPartsLightIndex(child) >= 0)
            return child;
    return -1;
}

class ThumbnailSetForm : public QDialog
{
public:
    /// Users get the size, the camera and one background; makers of a library also the other background and the lights.
    enum Audience { Users, Makers };

    ThumbnailSetForm(MainWindow &window, Audience audience) : QDialog(&window), m_column(new QVBoxLayout(this))
    {
        const bool forUsers = audience == Users;
        setWindowTitle(forUsers ? u"パース図をサムネイルの比率にする"_s : Title);
        m_column->setSizeConstraint(QLayout::SetFixedSize);
        m_column->addWidget(new QLabel(forUsers
                                           ? u"パース図をパレットのサムネイルの比率に切り替えます。\n"
                                             u"同時にカメラの視点、パース図の背景色も変更できます。"_s
                                           : u"パーツ保存時に、サムネイルをちゃんと撮るための、設定を行います。"_s));

        const QSize size = window.panes().pane(PanePerspective)->size();
        if (window.panes().isShown(PanePerspective))
            RX_UICTL::ShowStatusMessage(u"パース図の現在のサイズ w,h=(%1,%2)"_s.arg(size.width()).arg(size.height()));
        m_size = addCheck(u"パース図のサイズを、100x63ピクセルの倍数になるように調整する"_s, false);
        m_size->setEnabled(size != ThumbnailSize * (size.width() / ThumbnailSize.width()));

        ViewAngles view;
        Qmi_GetView2(CurrentView, 0, view);
        m_camera = addChoice(u"カメラを変更する"_s, cameras, [&](const auto &preset) {
            return std::abs(view.elevation - preset.elevation) + std::abs(view.fieldOfView - FieldOfView) +
                       std::abs(std::remainder(view.direction - preset.direction, 360)) <
                   1e-6;
        });
        m_background = addChoice(u"背景色を変更する"_s, backgrounds, [](const auto &preset) {
            return Qmi_GetBackInfo().kind == BackInfo::Colour && Qmi_GetBackColor(PanePerspective) == preset.colour;
        });

        m_resetLights = addCheck(u"光源を初期化する"_s, false);
        m_partLight =
            addCheck(u"パーツの光源を点灯する"_s, m_lightPart >= 0 && Qmi_GetLightPartsSwitch(m_lightPart) == 1);
        m_partLight->setEnabled(m_lightPart >= 0);

        if (forUsers)
            simplify();

        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        m_column->addWidget(buttons);
    }

    void Execute()
    {
        if (!exec())
            return;
        g_UndoInfo.BeginRecording(QME_UNDO_THUMBNAIL, Title);
        if (m_size->isChecked())
            ReSizeDrawArea();
        if (const int preset = m_camera.wanted(); preset >= 0)
            turnCamera(cameras[preset].elevation, cameras[preset].direction);
        if (const int preset = m_background.wanted(); preset >= 0) {
            BackInfo plain = Qmi_GetBackInfo();
            plain.kind = BackInfo::Colour;
            Qmi_SetBackInfo(plain);
            Qmi_SetBackColor(PanePerspective, backgrounds[preset].colour);
        }
        if (m_resetLights->isChecked())
            LIT_MAIN::ResetLights();
        if (m_lightPart >= 0) {
            Qmi_SetLightPartsSwitch(m_lightPart, m_partLight->isChecked());
            if (Qmi_GetPartsLightStatus())
                Qmi_SetLightSwitch(Qmi_GetPartsLightIndex(m_lightPart), m_partLight->isChecked());
        }
        g_UndoInfo.EndRecording();
        showViewChange();
    }

private:
    struct Choice {
        QCheckBox *on = nullptr;
        QButtonGroup *presets = nullptr;
        int matched = -1;

        /// -1 when nothing is to change.
        int wanted() const { return on->isChecked() && presets->checkedId() != matched ? presets->checkedId() : -1; }
    };

    /// The hidden controls keep the values that change nothing, but for the size.
    void simplify()
    {
        m_size->setChecked(m_size->isEnabled());
        for (QCheckBox *box : {m_size, m_resetLights, m_partLight})
            box->hide();
        m_camera.on->setText(u"カメラの視点も変更する"_s);
        for (int number = 0; const auto &camera : cameras) {
            QAbstractButton *preset = m_camera.presets->button(number++);
            preset->setText(preset->text().section(u"見る"_s, 0, 0));
            preset->setIcon(cameraPicture(camera.elevation, camera.direction, devicePixelRatioF()));
            preset->setIconSize(PictureSize);
        }
        m_background.on->setText(u"背景色も変更する"_s);
        m_background.on->setChecked(false);
        m_background.presets->button(0)->setChecked(true);
        m_background.presets->button(0)->parentWidget()->hide();
    }

    QCheckBox *addCheck(const QString &caption, bool on)
    {
        auto *box = new QCheckBox(caption);
        box->setChecked(on);
        m_column->addWidget(box);
        return box;
    }

    Choice addChoice(const QString &caption, const auto &presets, auto &&inForce)
    {
        Choice choice{addCheck(caption, true), new QButtonGroup(this)};
        auto *frame = new QWidget;
        auto *list = new QVBoxLayout(frame);
        list->setContentsMargins(22, 0, 0, 6);
        for (int number = 0; const auto &preset : presets) {
            auto *button = new QRadioButton(QString::fromUtf16(preset.caption));
            choice.matched = inForce(preset) ? number : choice.matched;
            choice.presets->addButton(button, number++);
            list->addWidget(button);
        }
        choice.presets->button(std::max(choice.matched, 0))->setChecked(true);
        connect(choice.on, &QCheckBox::toggled, frame, &QWidget::setEnabled);
        m_column->addWidget(frame);
        return choice;
    }

    /// Around the point of the line of sight that is nearest to the middle of the level.
    static void turnCamera(double elevation, double direction)
    {
        const View view = currentView();
        Box3 box;
        const double along = Qmi_GetCurrentBoundary(box) < 0
                                 ? view.distance
                                 : glm::dot((box.min + box.max) / 2.0 - view.eye, view.direction);
        Qmi_RotateViewAgainstSelection2(view, view.eye + view.direction * along, elevation, direction, FieldOfView);
    }

    const int m_lightPart = lightPart();
    QVBoxLayout *m_column;
    QCheckBox *m_size, *m_resetLights, *m_partLight;
    Choice m_camera, m_background;
};

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("ThumbnailMenu", [&window] { ThumbnailSetForm(window, ThumbnailSetForm::Makers).Execute(); });
    actions.on("SplitBMenu(6)", [&window] { ThumbnailSetForm(window, ThumbnailSetForm::Users).Execute(); });
});
} // namespace
