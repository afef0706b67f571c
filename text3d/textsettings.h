#pragma once
// What the user chooses for a 3D text, and the parameter file that carries it to the next run. The design program
// keeps that file's bytes with the letters, which is how they can be edited again.

#include <QColor>
#include <QString>
#include <optional>

struct TextSettings {
    static constexpr int LongestText = 1000, LongestFaceName = 100;
    static constexpr QRgb PlainColor = qRgb(204, 204, 204);

    QString text = QStringLiteral("ここに文字を入力してください。"); // lines end with CR LF
    QString faceName = QStringLiteral("ＭＳ ゴシック");
    bool bold = false, italic = false;
    double height = 500, thickness = 100; // mm; the height is that of a line
    int characterSet = 128;
    QRgb color = PlainColor;
    bool operator==(const TextSettings &) const = default;
};

/// Height and thickness as they are built: from 1 mm to 1 km.
double usableLength(double millimetres);

/// Reads the versions 1001 and 1002. Nothing when the file is missing or damaged.
std::optional<TextSettings> LoadSettings(const QString &path);
bool SaveSettings(const QString &path, const TextSettings &settings);
