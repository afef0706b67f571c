#pragma once
// The windows for colours, textures and surfaces. Each is modal, shows its changes in the panes at once, and makes one
// step of undo. True after OK; cancelling leaves the design as it was.

#include "main/materials/dressing.h"

/// 色設定 for the colour that a shape or one of its faces wears.
bool editColor(const MaterialTarget &surface, const DressedAlong &along = {});

namespace Col_MainForm2
{
enum class OpenType { New = 0, Edit = 1 };

/// A colour of the scene; with a negative index the user chooses among those in use.
bool OpenUsingPaletteFromMenu(int color);
/// The same from the palette, or a new colour of the scene.
bool OpenUsingPalette(OpenType type, int color);
/// A colour file of the folder, or a new one there.
bool OpenFilePalette(OpenType type, const QString &folder, const QString &file);
} // namespace Col_MainForm2

namespace Tex_MainForm
{
/// Picture and mapping, for a shape and its faces or for a part.
bool Execute(const MaterialTarget &target, const DressedAlong &along = {});
} // namespace Tex_MainForm

namespace Tex_MainProForm
{
enum Page { Mapping = 0, Reflection = 1, Glass = 2 };
/// Picture, mapping, offsets and surface values, for a shape and its faces or for a part.
bool Execute(const MaterialTarget &target, Page first = Mapping, const DressedAlong &along = {});
} // namespace Tex_MainProForm

namespace EnvMap
{
/// What the mirroring surfaces of the part reflect.
bool EnvMap_ShowDialog(int part);
/// An empty path takes the reflection away. True when something changed; makes no step.
bool ApplyEnvMap(int part, const QString &path);
} // namespace EnvMap

namespace PartsDrawTypeDialog
{
/// How the part is drawn for the time being. This is no part of the design, and makes no step.
bool Execute(int part);
} // namespace PartsDrawTypeDialog

/// Asks what shall become of each texture whose picture the last reading did not find. Runs by itself after a design
/// was opened or a step has brought such textures in.
void QueryUnloadedTextures();
