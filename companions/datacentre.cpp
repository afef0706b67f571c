/*
 * Answers without asking anything: the net counts as disabled, no link is announced and each text
 * is empty.
 */
#include "companions/datacentre.h"

bool IsDisableInterNet() { return true; }
PartsLinks GetPartsInfo(const QString &, const QString &) { return {}; }
QString GetMakerUrl() { return {}; }
QString GetShowRoomUrl() { return {}; }
QString GetCampaignUrl() { return {}; }
QString GetInfoString() { return {}; }
QString AdvertisedParts(const QString &) { return {}; }
