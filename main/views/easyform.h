#pragma once
// The tool window in which the viewpoint is set by numbers and two dials. It follows every move of the camera; what is
// typed reaches the pane with "プレビュー" and "OK". All that happens while it is open is one step of undo.

#include "main/core/camera.h"
#include "main/core/toolwindow.h"

class AngleDial;
class QBoxLayout;

class Viw_EasyForm : public ToolWindow
{
    Q_OBJECT
public:
    /// Opens the window; with a registered viewpoint, goes there.
    static Viw_EasyForm *editView(int viewpoint = -1);
    /// For the editor of walk paths, which has a step of its own open: OK also writes the view into that key.
    static Viw_EasyForm *ShowForm(int lead, int key);

private:
    friend ToolWindow;
    enum Field { Elevation, Direction, TargetX, TargetY, TargetZ, Distance, ViewAngle, Bank, FieldCount };
    Viw_EasyForm(int lead, int key);
    void place() override;
    void closing(bool accepted) override;
    void closed(bool accepted) override;
    void addAngles(QBoxLayout &row);
    void addNumbers(QBoxLayout &row);
    QWidget *makeViewpoints();

    void takeCamera();
    void showValues();
    void edited(Field field, double value);
    void setEye(const Vec3 &eye);
    Camera camera() const;
    void apply();
    void showCameraInPlans();

    void FillViewNameCombo(int chosen = -1);
    int chosenViewpoint() const;
    void chooseViewpoint();
    void deleteViewpoint();

    const int m_lead, m_key;
    const PaneViews m_opening;
    Camera m_followed;   // the camera that the values were taken from
    ViewAngles m_values; // its angle of view is kept while the view is parallel, and gives the width
    bool m_parallel = false;

    std::array<NumberEdit *, FieldCount> m_edits{};
    std::array<AngleDial *, 2> m_dials{}; // by Field
    QComboBox *m_viewpoints = nullptr;
    QPushButton *m_delete = nullptr;
};
