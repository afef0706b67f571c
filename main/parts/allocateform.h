#pragma once
// The property window of the selected part, or of several selected objects: exact name, position, rotation and size.
// It stands beside the main window, where the handles go on working; all that happens until OK is one step of undo.

#include "main/core/toolwindow.h"
#include "main/parts/moving.h"

#include <QPointer>

class PartDetails;
class QLineEdit;

class Prt_AllocateForm : public ToolWindow
{
    Q_OBJECT
public:
    explicit Prt_AllocateForm(const std::vector<SceneObject> &objects);

    /// Set by the area of lights.
    static inline QDialog *(*openLightWindow)(int part) = nullptr;

private:
    void place() override;
    void closing(bool accepted) override;
    void closed(bool accepted) override;
    void addFields();
    void Prt_SetData();
    void TakeEntries();
    void placeAll(const std::vector<Placement> &placements);
    void restore();
    void runWizard();
    void editLight();
    Vec3 position() const;
    Vec3 extent() const;
    bool hasStoreyWalls() const;

    const std::vector<SceneObject> m_objects;
    const bool m_several;
    const QString m_nameAtOpening;
    std::vector<Placement> m_atOpening, m_typed; // the latter only while the handles have changed nothing since
    const WayBack m_wayBack;
    Placement m_beforeTurns;
    Vec3 m_pivot{0, 0, 0}; // about which typed angles turn, in the own coordinates
    WallOpenings m_walls;
    const Company m_company;
    const std::vector<StoreyHeight> m_storeys;

    QLineEdit *NameText = nullptr;
    NumberEdit *LocateText[3] = {}, *RotateText[3] = {}, *sizeText[3] = {};
    QCheckBox *SizeChangeCheck = nullptr;
    std::vector<std::pair<QCheckBox *, bool>> m_switches; // as they were at opening
    QPushButton *RestoreCmd = nullptr;
    PartDetails *m_details = nullptr; // of a single part
    QPointer<QDialog> m_lightWindow;
};
