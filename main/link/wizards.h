#pragma once
// Wizards: programs of their own that make parts from answers to their questions, and can edit them again.
// They stand below the settings key "WIZARD". A design names its wizard's program too, but that one is never run.

#include "engine/session.h"

#include <optional>
#include <vector>

namespace RX_WIZ
{
/// Those whose files are there. An entry of the user takes the place of the installation's with the same id.
std::vector<WizardInfo> LoadWizardList();
std::optional<WizardInfo> GetWizardInfo(int id);
} // namespace RX_WIZ

namespace RX_REG
{
/// What a wizard was given when this program made room for it.
struct WizardExchange {
    WizardInfo wizard;
    QString script, parameters, option;
    int target = -1; ///< the part that it edits again
    int level = 0;   ///< the part that was shown
};
/// Nothing without a wizard. The parts are those of the design that was handed over, which has to be open.
std::optional<WizardExchange> ReadWizardExchangeInfo();
} // namespace RX_REG

/// Runs the wizard while the main window is hidden. Its result becomes a new part, in one step of undo; false when
/// there is none.
bool Mai_ExeWizard2(int id);
/// Any wizard; the floor-plan program is only started, and speaks through the link.
void Mai_ExeWizard(int id);
/// False when it is not installed.
bool startFloorPlanProgram();

/// Hands the house, or what another wizard has made, back to its maker.
void BackToFloorPlanEditing();

struct WizardDataEntry {
    int part = -1;
    WizardInfo wizard;
};

namespace WizListForm
{
/// The first part of each wizard that can be reached.
std::vector<WizardDataEntry> LoadWizardDataList();
/// Asks only where there are several.
std::optional<WizardDataEntry> GetEditWizardInfo();
} // namespace WizListForm

namespace Wiz_AskForm
{
/// Whether to go ahead. The user can switch the question off, except for data of an older version.
bool Execute(int part, const QString &header, bool olderData);
} // namespace Wiz_AskForm
