#pragma once
// What plug-ins make comes into the design in two ways: as a part with the parts below it (the plug-in menu and its
// buttons), or as a single shape (the chooser of the shape menu). Either keeps the plug-in's parameters, and so can be
// edited again.

struct SceneObject;

/// Whether a plug-in that is installed has made the part.
bool isPluginPart(int part);
/// Runs that plug-in again. The result takes the place of the parts below; name, place and size stay.
/// The change joins the undo record that is open. False when nothing has changed.
bool editPluginPart(int part);

/// Whether a plug-in has made the shape.
bool isPluginShape(const SceneObject &shape);

namespace Mdl_PluginForm
{
/// The same for a shape.
bool PluginShowPanel(const SceneObject &shape);
} // namespace Mdl_PluginForm
