#pragma once
// What lies behind the scene in the perspective: a colour or a picture. The engine keeps it in its undo steps and in
// the design's file, picture included, so it needs neither converting nor a copy beside the scene.

#include "engine/materials.h"

#include <QColor>
#include <QString>
#include <optional>

class QWidget;

struct BackgroundInfo {
    using Type = BackInfo::Kind;
    using Fit = BackInfo::Fit;
    using enum BackInfo::Kind;
    using enum BackInfo::Fit;

    Type type = Colour;
    QColor colour; // invalid: it stays
    QString path;
    Fit fit = PictureToPane;
    bool operator==(const BackgroundInfo &) const = default;
};

namespace Bak_Image
{
BackgroundInfo current();
/// False, and no change, when the picture is missing or none. Makes no step and draws nothing.
bool Bak_SetBackData(const BackgroundInfo &background, bool storeInModel = true);
/// Shows the picture of the extension block; false when there is none.
bool LoadExtBackImage();
/// Designs of earlier versions name a converted copy of their picture.
QString GetOriginalImageName(QString name);

/// For new designs: the user's choice, else the installation's, else light blue.
BackgroundInfo InitBackSettings();
void SaveBackSettings(const BackgroundInfo &background);
} // namespace Bak_Image

/// The dialog: the pane shows each choice at once, and OK makes one step of undo.
void BackImageSelect(QWidget *owner);
