#pragma once
// Links and a news text for a catalogue item, for the part property window. The service that has them is not part of
// the suite: until a client for it takes this one's place, it is switched off, and links and news stay hidden.

#include <QString>

/// True: do not ask.
bool IsDisableInterNet();

struct PartsLinks {
    bool maker = false, showroom = false, campaign = false, text = false;
};
/// Looks an item up and remembers it for the four texts below, which are asked only when announced here.
/// The kind is "T" for a texture, else "P"; the title is the file's name without ending.
PartsLinks GetPartsInfo(const QString &kind, const QString &title);
QString GetMakerUrl();
QString GetShowRoomUrl();
QString GetCampaignUrl();
QString GetInfoString();

/// Advertised parts that fit a part's name; empty hides their view.
QString AdvertisedParts(const QString &name);
