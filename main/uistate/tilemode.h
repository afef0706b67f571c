#pragma once
// The texture that the user works with in the palette, and the tile mode in which its size can be chosen.

#include "engine/materials.h"

#include <QSizeF>

namespace RX_UICTL
{
/// An empty path leaves no texture current. True when one is current afterwards.
bool SetCurrentQtb(const QString &path);
QString CurrentQtbPath();
/// How the current texture's file wants to be laid; nothing for a plain picture.
std::optional<TextureFileMapping> CurrentQtbInfo();

/// How much wider and higher another QTB texture really is than the current one; nothing when that is not known.
std::optional<QSizeF> GetQtbSize(const QString &path);

/// It can be on only while a texture is current, and ends with every main mode but `ModeView`.
void SetTileMode(bool on);
bool GetTileMode();
} // namespace RX_UICTL
