// What programs keep with parts and models: catalogue texts, extension blocks, work-parts ids.

#include "engine/core/state.h"
#include "engine/scene.h"
#include "engine/shapes.h"

using namespace engine;

// --- Attributes

int Qmi_GetAttributeIndex(int model)
{
    const ModelData *value = scene().models.get(model);
    if (!value)
        return -2;
    // A model whose number leads to no record counts as having none, so -1 covers both that and a
    // number never set; -2 is kept for a missing model.
    return scene().attributes.get(value->attribute) ? value->attribute : -1;
}

int Qmi_GetModelAttributeIndex(int model) { return Qmi_GetAttributeIndex(model); }

// No test for content runs here, so a fresh record stays until a change leaves it without any.
int Qmi_CreateAttribute() { return create(&SceneData::attributes); }

int Qmi_AddAttribute(int model, int attribute)
{
    const ModelData *value = scene().models.get(model);
    if (!value || !scene().attributes.get(attribute))
        return -1;
    // A record that some model already holds, this one included, is not given out again: the call
    // returns 0 and changes nothing.
    for (int other = scene().models.next(0); other >= 0; other = scene().models.next(other + 1))
        if (scene().models.get(other)->attribute == attribute)
            return 0;
    // The model's former record is erased before its number is overwritten, since afterwards this
    // model would no longer lead to it.
    if (scene().attributes.get(value->attribute))
        erase(&SceneData::attributes, value->attribute);
    edit(&SceneData::models, model, [&](ModelData &changed) { changed.attribute = attribute; });
    return 0;
}

namespace
{
/// A record without content vanishes.
int changeAttribute(int attribute, auto &&change)
{
    // The setters and deleters of the record's content come through here, so a number can become
    // invalid by a deletion. If a record holds nothing but one file, clearing the files erases it;
    // Qmi_GetObjectNum then gives 0 and a further Qmi_SetObject returns -1.
    if (!edit(&SceneData::attributes, attribute, change))
        return -1;
    // Looked up again after the edit, so that the test sees the new content and not the old.
    const AttributeData &value = *scene().attributes.get(attribute);
    if (!value.hasTexts && value.maker.isEmpty() && value.files.empty())
        erase(&SceneData::attributes, attribute);
    return 0;
}
} // namespace

int Qmi_GetAttribute(int attribute, AttributeText &text, bool &counted)
{
    const AttributeData *value = scene().attributes.get(attribute);
    // The flag tells texts that were set but are blank from texts that were never set. On -1 both
    // outputs keep what the caller had in them.
    if (!value || !value->hasTexts)
        return -1;
    text = value->text;
    counted = value->counted;
    return 0;
}

int Qmi_SetAttribute(int attribute, const AttributeText &text, bool counted)
{
    return changeAttribute(attribute, [&](AttributeData &value) {
        value.hasTexts = true;
        value.text = text;
        value.counted = counted;
    });
}

int Qmi_DelAttributeInf(int attribute)
{
    // The maker and the files are kept, and the record with them if either has content.
    return changeAttribute(attribute, [](AttributeData &value) {
        value.hasTexts = false;
        value.text = {};
        value.counted = false;
    });
}

int Qmi_GetMakerAttribute(int attribute, QString &maker)
{
    const AttributeData *value = scene().attributes.get(attribute);
    if (!value || value->maker.isEmpty())
        return -1;
    maker = value->maker;
    return 0;
}

int Qmi_GetObjectNum(int attribute)
{
    const AttributeData *value = scene().attributes.get(attribute);
    return value ? int(value->files.size()) : 0;
}

QString Qmi_GetObject(int attribute, int i)
{
    const AttributeData *value = scene().attributes.get(attribute);
    return value && i >= 0 && i < int(value->files.size()) ? value->files[size_t(i)] : QString();
}

int Qmi_SetObject(int attribute, int i, const QString &path)
{
    const int count = Qmi_GetObjectNum(attribute);
    // An index equal to the count appends, so the list never gets gaps: with two files, 0 and 1
    // replace, 2 appends and 3 is refused. For a missing record the count is 0, so index 0 passes
    // here and changeAttribute returns the -1.
    if (i < 0 || i > count)
        return -1;
    return changeAttribute(attribute, [&](AttributeData &value) {
        if (i == count)
            value.files.push_back(path);
        else
            value.files[size_t(i)] = path;
    });
}

int Qmi_DelObejectInf(int attribute)
{
    return changeAttribute(attribute, [](AttributeData &value) { value.files.clear(); });
}

// --- References from VRML files

int Qmi_GetPartsAnchor(int part, QString &url, QString &description)
{
    const PartData *value = scene().parts.get(part);
    // One of the two texts is enough, so a caller may get an empty url together with a
    // description.
    if (!value || (value->anchorUrl.isEmpty() && value->anchorText.isEmpty()))
        return -1;
    url = value->anchorUrl;
    description = value->anchorText;
    return 0;
}

int Qmi_GetPartsInline(int part, QString &url, int &number)
{
    const PartData *value = scene().parts.get(part);
    // The url alone decides; a number without one is not reported.
    if (!value || value->inlineUrl.isEmpty())
        return -1;
    url = value->inlineUrl;
    number = value->inlineNumber;
    return 0;
}

// --- Work-parts id

int Qmi_GetWorkPartsID(int part, int &id, int &flags)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    id = value->workId;
    flags = value->workFlags;
    return 0;
}

int Qmi_SetWorkPartsID(int part, int id, int flags)
{
    return editPart(part, [&](PartData &value) {
        value.workId = id;
        value.workFlags = flags;
    });
}

// --- Extension blocks

namespace
{
// The store is chosen by a pointer to member, so one body serves both the part's blocks and its
// header blocks. The same id may be used in each without a clash.
int blockOf(int part, Blocks PartData::*store, int id, QByteArray &data)
{
    // Cleared before any test, so that after a failure the caller does not hold data from an
    // earlier read.
    data.clear();
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    const auto found = (value->*store).find(id);
    if (found == (value->*store).end())
        return -1;
    data = found->second;
    return 0;
}

// Empty data means removal, so an empty block is not stored through here.
int setBlock(int part, Blocks PartData::*store, int id, const QByteArray &data)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    const auto found = (value->*store).find(id);
    // Nothing to do when an absent block is to be removed or a present one already has these
    // bytes. Returning before the edit keeps such calls from changing the scene.
    if (found == (value->*store).end() ? data.isEmpty() : found->second == data)
        return 0;
    edit(&SceneData::parts, part, [&](PartData &changed) {
        if (data.isEmpty())
            (changed.*store).erase(id);
        else
            (changed.*store)[id] = data;
    });
    return 0;
}

// Header blocks asked for with -1 are those of part 0. Other numbers pass unchanged, and the
// lookup then refuses those that do not exist. The part's ordinary blocks have no such substitute.
int headerOwner(int part) { return part == -1 ? 0 : part; }
} // namespace

int Qmi_GetPartsExtendBlockDataEx(int part, int id, QByteArray &data)
{
    return blockOf(part, &PartData::blocks, id, data);
}

int Qmi_SetPartsExtendBlockDataEx(int part, int id, const QByteArray &data)
{
    return setBlock(part, &PartData::blocks, id, data);
}

// Removing a block that is not there also succeeds with 0; only a missing part gives -1.
int Qmi_DeletePartsExtendBlockEx(int part, int id) { return setBlock(part, &PartData::blocks, id, {}); }

int Qmi_GetExtendBlockDataEx(int part, int id, QByteArray &data)
{
    return blockOf(headerOwner(part), &PartData::headerBlocks, id, data);
}

int Qmi_SetExtendBlockDataEx(int part, int id, const QByteArray &data)
{
    return setBlock(headerOwner(part), &PartData::headerBlocks, id, data);
}

int Qmi_SetPartsHeaderExtendBlockDataEx(int part, int id, const QByteArray &data)
{
    return Qmi_SetExtendBlockDataEx(part, id, data);
}

// --- Definition record and plan symbol

int Qmi_GetPartsDefInfo(int part, QByteArray &record)
{
    if (!scene().parts.get(part))
        return -1;
    record = QByteArray(344, '\0');
    return 0;
}

QList<PlanSymbolElement> Qmi_GetSymbolBlockHandleEx2(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? QList<PlanSymbolElement>(value->planSymbol.begin(), value->planSymbol.end())
                 : QList<PlanSymbolElement>();
}

QByteArray ReadPartsExtendBlock(int part, int id)
{
    QByteArray data;
    // A missing part and a missing block both come back as empty bytes; a caller who must tell
    // them apart needs the call that returns a code.
    return Qmi_GetPartsExtendBlockDataEx(part, id, data) >= 0 ? data : QByteArray();
}

QByteArray ReadHeaderExtendBlock(int part, int id)
{
    QByteArray data;
    // Goes through the header call, so -1 reads from part 0 here too.
    return Qmi_GetExtendBlockDataEx(part, id, data) >= 0 ? data : QByteArray();
}
