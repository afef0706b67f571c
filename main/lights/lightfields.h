#pragma once
// The controls that change one light; every editor of lights is laid out of these. They keep no values of their own:
// a change goes into the scene at once, and every showing reads the light again.

#include "controls/fieldset.h"
#include "engine/lights.h"
#include "main/core/camera.h"

class QPushButton;
class QTabWidget;

class LightFields
{
public:
    /// With `relative`, place and aim count from the lamp that owns the light.
    LightFields(QWidget &owner, FieldSet &fields, bool relative = false);

    int light() const { return m_light; }
    /// -1, or a light that is gone, makes all controls grey. Its symbol is marked in the panes.
    void setLight(int light);
    /// Controls are grey while the light is off.
    bool needsSwitchOn = false;

    enum Level { Hue, Saturation, Brightness, Ambient, Red, Green, Blue };
    /// A slider with its number.
    QWidget *level(Level level);
    QWidget *colour(const QString &caption);
    QComboBox *kind();
    QComboBox *attenuation();
    QComboBox *softShadow();
    /// A dial above its caption and number.
    QWidget *dial(double LightRecord::*angle, const QString &caption);
    NumberEdit *spotAngle();
    NumberEdit *location(int axis);
    QPushButton *sunDirection();
    QCheckBox *viewFromLight(const QString &caption);
    /// Gives the camera back, where it looks from the light.
    void endViewFromLight();

    QWidget *placePage();
    /// The three pages of the dialogs; the last one gets the rows of `more`.
    QTabWidget *pages(const std::function<void(QGridLayout *)> &more);

    /// One step of undo, unless a drag or a dialog has one open.
    void edit(const std::function<void(LightRecord &)> &change);

private:
    LightRecord record() const;
    Vec3 hsv();
    double levelValue(Level level);
    void setLevel(Level level, double value);
    void enableWhen(QWidget *control, std::function<bool(LightKind)> applies = {});
    void holdStep(bool held);
    void followWithView();

    QWidget &m_owner;
    FieldSet &m_fields;
    const bool m_relative;
    int m_light = -1;
    Vec3 m_hsv{0}; // grey and black have a hue only here
    std::optional<UndoRecord> m_drag;
    std::optional<Camera> m_ownView;
};

namespace LIT_MAIN
{
/// Hue in degrees, saturation and value in percent.
Vec3 RGBToHSV(const Color3 &colour);
Color3 HSVToRGB(const Vec3 &hsv);

/// Brings a lamp's description, the editors and the panes up to date.
void lightWasEdited(int light);
} // namespace LIT_MAIN
