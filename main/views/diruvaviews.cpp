/*
 * Gathers the viewpoints of parts into a list and lends them to the engine on request. Numbers
 * given to the methods are places in that list and hold until the next CollectViews(). Lent views
 * must be deleted before collecting again, because the list alone knows their engine numbers.
 */
#include "main/views/diruvaviews.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/scenerecords.h"
#include "HostUtil/walldisplay.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/uistate/layers.h"

clsDiruvaViews g_DiruvaViews;

void clsDiruvaViews::CollectViews()
{
    m_records.clear();
    forEachPart(0, [this](int part, const glm::dmat4 &) {
        if (const auto view = GetPartsView(part); view && GetPartsNWID(part) != -1)
            m_records.push_back({GetPartsNWID(part), part, *view});
    });
}

std::optional<View> clsDiruvaViews::GetView(int number) const
{
    return number >= 0 && number < GetViewCount() ? std::optional(m_records[number].view) : std::nullopt;
}

QString clsDiruvaViews::captionOf(int number) const
{
    // Unlike GetView(), this throws when the number is out of range.
    const DiruvaViewRecord &record = m_records.at(number);
    const auto isNamesake = [&](const DiruvaViewRecord &other) { return other.view.name == record.view.name; };
    const auto layer = RX_UICTL::layerAround(record.part);
    // The record counts itself, hence more than one.
    return layer && std::ranges::count_if(m_records, isNamesake) > 1
               ? QStringLiteral("%1（%2）").arg(record.view.name, layer->title())
               : record.view.name;
}

std::optional<View> clsDiruvaViews::GetViewById(int networkId) const
{
    // An unknown id gives the number just past the last record, which GetView() answers with
    // nothing.
    return GetView(int(std::ranges::find(m_records, networkId, &DiruvaViewRecord::id) - m_records.begin()));
}

void clsDiruvaViews::CreateViews()
{
    for (DiruvaViewRecord &record : m_records)
        if (record.engineView < 0) {
            record.engineView = Qmi_CreateView(RegisteredViews);
            setRegisteredCamera(record.engineView, {record.view, false, {}});
        }
}

void clsDiruvaViews::DeleteViews()
{
    for (DiruvaViewRecord &record : m_records)
        if (record.engineView >= 0)
            Qmi_DeleteView(RegisteredViews, std::exchange(record.engineView, -1));
}
