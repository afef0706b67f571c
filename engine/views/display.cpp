// Draw options, display modes, grid and sub-views: what the renderer goes by.

#include "engine/core/state.h"

#include <algorithm>

using namespace engine;

namespace
{
ViewState &view() { return state().view; }

constexpr int AllGroups = int(0xFF000000);
const std::map<int, int> startOptions = {
    {4, 1},  {17, AllGroups}, {18, AllGroups}, {19, AllGroups}, {20, AllGroups}, {48, 65},
    {49, 4}, {0x10000, 1},    {0x10001, 3},    {0x10002, 120},  {0x10003, 160},  {0x20001, 1},
};

int startOption(int option)
{
    const auto found = startOptions.find(option);
    return found == startOptions.end() ? 0 : found->second;
}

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
    if (Qmi_GetDrawOption(option) == value)
        return;
    editDocument([&](DocumentData &document) {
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
int Qmi_GetLevelOfDetail() { return view().levelOfDetail; }
void Qmi_SetLevelOfDetail(int value) { view().levelOfDetail = value; }
void Qmi_UseDrawFactor(int value) { view().drawFactor = value; }
int Qmi_GetPartsDrawDepth() { return view().drawDepth; }
void Qmi_SetPartsDrawDepth(int depth) { view().drawDepth = depth; }

bool Qmi_GetPartsDrawTypeEnabled() { return view().drawTypesOn; }
void Qmi_SetPartsDrawTypeEnabled(bool on) { view().drawTypesOn = on; }

int Qmi_GetPartsDrawType(int part, int &type)
{
    if (!scene().parts.get(part))
        return -1;
    const auto found = view().drawTypes.find(part);
    type = found == view().drawTypes.end() ? 0 : found->second;
    return 0;
}

int Qmi_SetPartsDrawType(int part, int type)
{
    if (!scene().parts.get(part) || type < -7)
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
    if (!(interval > 0))
        return point;
    return glm::round(point / interval) * interval + 0.0; // never a negative zero
}

void Qmi_SetBaseSize(double size) { view().baseSize = size; }
void Qmi_SetBaseSizeMode(int mode) { view().baseSizeMode = mode; }

QColor Qmi_GetOrthoForeColor() { return view().lineColor; }
void Qmi_SetOrthoForeColor(const QColor &color) { view().lineColor = color; }

void Qmi_SetSubViewVisible(int pane, int number, bool visible)
{
    if (SubView *s = subView(pane, number))
        s->visible = visible;
}
void Qmi_SetSubViewExtent(int pane, int number, const QRect &area)
{
    if (SubView *s = subView(pane, number))
        s->area = area;
}
void Qmi_SetSubViewOption(int pane, int number, int option)
{
    if (SubView *s = subView(pane, number))
        s->option = option;
}
