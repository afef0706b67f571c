#pragma once
// The settings that several files read. Each has its default here and nowhere else; one that a single file reads has it
// there.

#include "platform/setting.h"

namespace Settings
{
// General
inline constexpr NumberSetting Unit{"Unit", 0};
inline constexpr NumberSetting MaxUndoLv{"MaxUndoLv", 32};
inline constexpr NumberSetting Logging{"Logging", 0};
inline constexpr NumberSetting PropView{"PropView", 1, "PropView"};

// Grid
inline constexpr TextSetting GridInterval{"GridInterval", "1000"};
inline constexpr NumberSetting GridDivideNum{"GridDivideNum", 4};
inline constexpr TextSetting UnitDegree{"UnitDegree", "15"};

// Drawing
inline constexpr NumberSetting CastShadow{"CastShadow", 1};
inline constexpr NumberSetting ShadowFactor{"ShadowFactor", 120};
inline constexpr NumberSetting ShadowBlurFactor{"ShadowBlurFactor", 160};
inline constexpr NumberSetting CastInvisiblePartsShadow{"CastInvisiblePartsShadow", 3};
inline constexpr NumberSetting DisableShadowInWalking{"DisableShadowInWalking", 0};
inline constexpr NumberSetting AxisDisplay{"AxisDisplay", 1};
inline constexpr NumberSetting ForceModulation{"ForceModulation", 0};
inline constexpr NumberSetting LODPartsDepth{"LODPartsDepth", 1000};
inline constexpr NumberSetting FixPersSize{"FixPersSize", 0};

// Explanations
inline constexpr NumberSetting ShowTwoViewDialog{"ShowTwoViewDialog", 1};
inline constexpr NumberSetting ShowSectionDialog{"ShowSectionDialog", 1};
inline constexpr NumberSetting ShowLinePathDialog{"ShowLinePathDialog", 1};
inline constexpr NumberSetting InputPrompt{"InputPrompt", 1, "Others"};

// Navigation
inline constexpr NumberSetting NaviViewChangeMode{"NaviViewChangeMode", 0};
inline constexpr NumberSetting LinkWithNavi1{"LinkWithNavi1", 1};
inline constexpr NumberSetting LinkWithNavi2{"LinkWithNavi2", 1};

// Walking
inline constexpr NumberSetting WalkOperateMode{"WalkOperateMode", 1};
inline constexpr NumberSetting WalkClickMode{"WalkClickMode", 1};
inline constexpr NumberSetting WalkThroughMode2{"WalkThroughMode2", 0};
inline constexpr TextSetting Threshold{"Threshold", "450"};
inline constexpr NumberSetting WalkSound{"WalkSound", 1};
inline constexpr TextSetting Calibrate{"Calibrate", "No", "Joystick"};

// Files
inline constexpr NumberSetting AutoSaveInterval{"AutoSaveInterval", 10};
inline constexpr NumberSetting LastFolder{"LastFolder", 0};
inline constexpr NumberSetting DxfFace{"DxfFace", 1};
inline constexpr NumberSetting DxfPoly{"DxfPoly", 1};
inline constexpr NumberSetting DxfMesh{"DxfMesh", 1};
inline constexpr NumberSetting DxfUnit{"DxfUnit", 1};
} // namespace Settings
