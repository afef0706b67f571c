// Draw options, display modes, grid and sub-views: what the renderer goes by.

#include "engine/core/state.h"
#include "engine/panelook.h"

#include <algorithm>

using namespace engine;

namespace
{
// These settings lie beside the scene, so their setters write directly, whereas the draw options
// belong to the document and change through editDocument.
ViewState &view() { return state().view; }

constexpr int AllGroups = int(AllDrawGroups);
// The values of options that a document doesn't hold; options missing here start at 0. Changing a
// number changes how every document without its own value for it is drawn.
const std::map<int, int> startOptions = {
    {SymbolsInPerspective, 1},
    {GroupsOfPane0, AllGroups},
    {GroupsOfPane0 + 1, AllGroups},
    {GroupsOfPane0 + 2, AllGroups},
    {GroupsInPerspective, AllGroups},
    {EyeDistance, 65},
    {StereoDepth, 4},
    {Shadows, 1},
    {HiddenCastShadows, 3},
    {ShadowDarkness, 120},
    {ShadowSoftness, 160},
    {PixelEffects, 1},
};

int startOption(int option)
{
    const auto found = startOptions.find(option);
    return found == startOptions.end() ? 0 : found->second;
}

// Null for a pane outside 0 to 3 or a sub-view outside 0 to 2; the setters that use it then do
// nothing.
SubView *subView(int pane, int number)
{
    return pane >= 0 && pane < 4 && number >= 0 && number < 3 ? &view().panes[pane].subViews[number] : nullptr;
}
} // namespace

int Qmi_GetDrawOption(int option)
{
    const auto &options = scene().document->drawOptions;
    const auto found = options.find(option);
    return found == options.end() ? startOption(option) : found->second;
}

void Qmi_SetDrawOption(int option, int value)
{
    // An unchanged value makes no edit of the document.
    if (Qmi_GetDrawOption(option) == value)
        return;
    editDocument([&](DocumentData &document) {
        // Only departures from the start value are stored. Shadows set to 0 are kept as 0, and set
        // back to 1 their entry goes; an option without a start value loses its entry at 0.
        if (value == startOption(option))
            document.drawOptions.erase(option);
        else
            document.drawOptions[option] = value;
    });
}

int Qmi_GetShadingMode() { return view().shading; }
void Qmi_SetShadingMode(int mode) { view().shading = mode; }
void Qmi_SetTextureMode(bool on) { view().textures = on; }
bool Qmi_GetOutlineFlag() { return view().outlines; }
void Qmi_SetOutlineFlag(bool on) { view().outlines = on; }
bool Qmi_GetWhiteModelFlag() { return view().whiteModel; }
void Qmi_SetWhiteModelFlag(bool on) { view().whiteModel = on; }
void Qmi_SetForceModulation(bool on) { view().forceModulation = on; }
int Qmi_GetPartsDrawDepth() { return view().drawDepth; }
void Qmi_SetPartsDrawDepth(int depth) { view().drawDepth = depth; }

bool Qmi_GetPartsDrawTypeEnabled() { return view().drawTypesOn; }
void Qmi_SetPartsDrawTypeEnabled(bool on) { view().drawTypesOn = on; }

int Qmi_GetPartsDrawType(int part, int &type)
{
    if (!scene().parts.get(part))
        return -1;
    const auto found = view().drawTypes.find(part);
    // No entry means 0, the counterpart of the erasing in Qmi_SetPartsDrawType.
    type = found == view().drawTypes.end() ? 0 : found->second;
    return 0;
}

int Qmi_SetPartsDrawType(int part, int type)
{
    // DrawnNot is the lowest type accepted; there is no upper limit, since colour indices follow
    // above 0.
    if (!scene().parts.get(part) || type < DrawnNot)
        return -1;
    if (type == 0)
        view().drawTypes.erase(part);
    else
        view().drawTypes[part] = type;
    return 0;
}

int Qmi_GetGridMode() { return view().gridMode; }
void Qmi_SetGridMode(int bits) { view().gridMode = bits; }
double Qmi_GetGridInterval() { return view().gridInterval; }
void Qmi_SetGridInterval(double interval) { view().gridInterval = interval; }

Vec3 Qmi_AdjustToGrid(const Vec3 &point, double interval)
{
    // An interval of 0, below 0 or NaN leaves the point as it is, which also avoids dividing by
    // zero.
    if (!(interval > 0))
        return point;
    // With an interval of 100, 1240 gives round(12.4) * 100 = 1200. For -30 the rounding gives -0,
    // and adding 0.0 turns that into plain 0.
    return glm::round(point / interval) * interval + 0.0; // never a negative zero
}

QColor Qmi_GetOrthoForeColor() { return view().lineColor; }
void Qmi_SetOrthoForeColor(const QColor &color) { view().lineColor = color; }
QColor Qmi_GetGridColor() { return view().gridColor; }
void Qmi_SetGridColor(const QColor &color) { view().gridColor = color; }
QColor Qmi_GetAxisColor() { return view().axisColor; }
void Qmi_SetAxisColor(const QColor &color) { view().axisColor = color; }

// Width over height; Qmi_ViewWholePerspective heeds it only above 0.
void Qmi_SetPerspectiveFrame(double proportions) { view().frame = proportions; }

void Qmi_SetSubViewVisible(int pane, int number, bool visible)
{
    if (SubView *s = subView(pane, number))
        s->visible = visible;
}
void Qmi_SetSubViewOption(int pane, int number, int option)
{
    if (SubView *s = subView(pane, number))
        s->option = option;
}
