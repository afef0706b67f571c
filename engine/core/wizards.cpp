// Wizards and plug-ins: which wizards are installed, and the data with which they can edit their work again.

#include "engine/session.h"

#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"
#include "platform/files.h"
#include "platform/settings.h"

#include <QFile>

using namespace engine;
using namespace Qt::StringLiterals;

// --- Installed ones

namespace
{
constexpr int floorPlan = 2; // always counts as installed, else its data would never be stored

struct Tool {
    int id = 0;
    QString name, program;
};

// Reads the registry anew at each call, so the list needs no refreshing. Root 0 applies only while
// reading; root 1 is set again on every way out, also when the section cannot be opened.
std::vector<Tool> installedWizards()
{
    std::vector<Tool> tools;
    Qmi_RegSetDefaultRoot(0);
    if (const RegKey section = Qmi_RegOpenKey(u"WIZARD"_s)) {
        QString entry;
        for (int i = 0; Qmi_RegEnumKeyString(section, i, entry); ++i) {
            const RegKey key = Qmi_RegOpenKey(u"WIZARD\\"_s + entry);
            Tool tool;
            Qmi_RegGetValueLong(key, u"WizardID"_s, tool.id);
            Qmi_RegGetValueString(key, u"WizardName"_s, tool.name);
            Qmi_RegGetValueString(key, u"ExePath"_s, tool.program);
            // An id of 0 is how Qmi_GetWizardID() says that a part has no wizard, so no entry may
            // carry it.
            if (tool.id > 0)
                tools.push_back(tool);
        }
    }
    Qmi_RegSetDefaultRoot(1);
    // A registered entry with this id takes precedence. Otherwise the one added here has no
    // program, so asking for its path by name succeeds with an empty string.
    if (std::ranges::find(tools, floorPlan, &Tool::id) == tools.end())
        tools.push_back({floorPlan, u"間取り"_s, {}});
    return tools;
}

// Finds the first tool whose member `by` equals the key and copies its member `field`. The value
// is emptied beforehand, so a failed search leaves no old text in it.
template <class Key>
bool lookUp(const std::vector<Tool> &tools, Key Tool::*by, const Key &key, QString Tool::*field, QString &value)
{
    value.clear();
    const auto tool = std::find_if(tools.begin(), tools.end(), [&](const Tool &t) { return t.*by == key; });
    if (tool == tools.end())
        return false;
    value = (*tool).*field;
    return true;
}
} // namespace

bool Qmi_GetWizardName(int id, QString &name) { return lookUp(installedWizards(), &Tool::id, id, &Tool::name, name); }
bool Qmi_GetWizardExePathforName(const QString &name, QString &program)
{
    return lookUp(installedWizards(), &Tool::name, name, &Tool::program, program);
}

// --- Their data in the scene

namespace
{
// An empty file name asks for the info alone. The file is written first: when that fails, `info`
// keeps what it had.
bool give(const Ref<PluginData> &data, WizardInfo &info, const QString &parameterFile)
{
    if (!data || (!parameterFile.isEmpty() && replaceFile(parameterFile, data->parameters) != WriteResult::Done))
        return false;
    info = data->info;
    return true;
}

// Null means that the file could not be opened; an empty file still gives data, with no parameters
// in it.
Ref<PluginData> take(const WizardInfo &info, const QString &parameterFile)
{
    QFile file(parameterFile);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    return std::make_shared<PluginData>(PluginData{info, file.readAll()});
}

// The setters and Qmi_ClearWizard() all end here; null data takes the wizard off the part. The
// result is that of editPart().
int setWizard(int part, Ref<PluginData> data)
{
    return editPart(part, [&](PartData &value) { value.wizard = std::move(data); });
}
} // namespace

int Qmi_GetWizardID(int part)
{
    const PartData *value = scene().parts.get(part);
    return value && value->wizard ? value->wizard->info.id : 0;
}

bool Qmi_GetWizard(int part, WizardInfo &info, const QString &parameterFile)
{
    const PartData *value = scene().parts.get(part);
    return value && give(value->wizard, info, parameterFile);
}

// The file is read before the part is touched, so an unreadable one returns -1 and changes
// nothing.
int Qmi_SetWizard(int part, const WizardInfo &info, const QString &parameterFile)
{
    Ref<PluginData> data = take(info, parameterFile);
    return data ? setWizard(part, std::move(data)) : -1;
}

bool Qmi_GetWizardEx(int part, WizardInfo &info, QByteArray &data)
{
    const PartData *value = scene().parts.get(part);
    if (!value || !value->wizard)
        return false;
    info = value->wizard->info;
    data = value->wizard->parameters;
    return true;
}

int Qmi_SetWizardEx(int part, const WizardInfo &info, const QByteArray &data)
{
    return setWizard(part, std::make_shared<PluginData>(PluginData{info, data}));
}

void Qmi_ClearWizard(int part)
{
    // Asking first avoids an edit of a part that has no wizard to lose.
    if (const PartData *value = scene().parts.get(part); value && value->wizard)
        setWizard(part, nullptr);
}

// --- Parts that wizards made

namespace
{
// Walks the occupied indices, which next() gives from the index passed to it on, until it returns
// a negative one. The predicate gets the wizard's id and is asked only for parts that have a
// wizard.
int countWizardParts(auto &&counts)
{
    int count = 0;
    for (int part = scene().parts.next(0); part >= 0; part = scene().parts.next(part + 1))
        if (const auto &wizard = scene().parts.get(part)->wizard; wizard && counts(wizard->info.id))
            ++count;
    return count;
}
} // namespace

int Qmi_GetWizardPartsNum()
{
    return countWizardParts([](int) { return true; });
}

int Qmi_GetWizardPartsNumEx(int wizard)
{
    return countWizardParts([=](int id) { return id == wizard; });
}

bool Qmi_GetWizardPartsID(int part)
{
    const PartData *value = scene().parts.get(part);
    // -1 stands for no id but has all bits set, so the bit test alone would accept it. 0x10000005
    // gives true, 5 gives false.
    return value && value->workId != -1 && (value->workId & 0x10000000);
}

void Qmi_ClearWizardPartsID(int part)
{
    // Clears every work id in the subtree, also those without the bit that Qmi_GetWizardPartsID()
    // looks for. Parts already at -1 are passed over, so they get no edit.
    for (const int below : subtree(scene(), part))
        if (scene().parts.get(below)->workId != -1)
            edit(&SceneData::parts, below, [](PartData &value) { value.workId = -1; });
}

// --- Plug-in shapes

int Qmi_SetPlugin(int model, int shape, const WizardInfo &info, const QString &parameterFile)
{
    Ref<PluginData> data = take(info, parameterFile);
    // Both an unreadable file and a refused edit end in -1; in the first case editShape() is not
    // even called.
    return data && editShape(model, shape, [&](ShapeData &value) { value.plugin = data; }) ? 0 : -1;
}

bool Qmi_GetPlugin(int model, int shape, WizardInfo &info, const QString &parameterFile)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && give(value->plugin, info, parameterFile);
}
