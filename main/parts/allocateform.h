#pragma once
// The property window of the selected part, or of several selected objects: exact name, position, rotation and size.
// It stands beside the main window, where the handles go on working; all that happens until OK is one step of undo.

#include "main/parts/moving.h"

#include <QDialog>

class NumberEdit;
class QCheckBox;
class QLineEdit;

class Prt_AllocateForm : public QDialog
{
    Q_OBJECT
public:
    /// Shows itself, and deletes itself when it is closed.
    explicit Prt_AllocateForm(QWidget &mainWindow);

    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void addFields();
    void Prt_SetData();
    void TakeEntries();
    void restore();
    void runWizard();
    Vec3 position() const;
    Vec3 extent() const;

    const std::vector<SceneObject> m_objects;
    const bool m_several;
    const QString m_nameAtOpening;
    std::vector<Placement> m_atOpening;
    WallOpenings m_walls;

    QLineEdit *NameText = nullptr;
    NumberEdit *LocateText[3] = {}, *RotateText[3] = {}, *sizeText[3] = {};
    QCheckBox *LockCheck = nullptr, *DispCheck = nullptr, *SizeChangeCheck = nullptr;
    QPushButton *RestoreCmd = nullptr;
};
