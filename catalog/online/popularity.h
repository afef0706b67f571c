#pragma once
// The formats of the popularity service: its ranking, and the form in which uses are reported.

#include "catalog/db/queries.h"

#include <optional>

/// The counts of a gzipped ranking, twins (…L and …R) with their sum; nothing when it is not whole and sound.
std::optional<UseCounts> ReadPopularityList(const QByteArray &packed);

/// EUC-JP; all but letters, digits and "_" as %XX.
QByteArray EncodePopularityName(const QString &name);
QByteArray MD5HexDigest(const QByteArray &text);
QByteArray uploadForm(const QString &productCode, const QMap<QString, int> &uses, const QString &signingText);
bool isUploadSuccess(const QByteArray &reply);
