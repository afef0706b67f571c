#include "main/materials/materialstep.h"

#include "engine/scene.h"
#include "main/core/palettepages.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/uistate/uictl.h"
#include "main/views/viewdialogs.h"

#include <QDialog>

MaterialStep::MaterialStep(UndoType type, const QString &caption) : m_record(type, caption)
{
    if (m_former != ModeWalkThrough)
        RX_UICTL::ChangeMode(ModeMaterialDialog);
}

MaterialStep::~MaterialStep()
{
    m_record.cancel();
    RX_MAIN::SetHandleControl();
    RX_UICTL::ChangeMode(m_former);
    RX_UICTL::ShowStatusMessage({});
    RX_MAIN::RedrawAllPanes();
}

bool MaterialStep::run(QDialog &dialog)
{
    Qmi_SetHandleControlSW(0, 0, 0); // they would cover what the user wants to judge
    RX_MAIN::RedrawAllPanes();
    placeBesidePerspective(dialog);
    return dialog.exec() == QDialog::Accepted;
}

void MaterialStep::keep()
{
    m_record.keep();
    emit paletteEvents().libraryChanged(); // the rows of what is in use
}
