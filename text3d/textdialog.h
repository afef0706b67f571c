#pragma once
// The window of the 3D text plug-in: text, font, measures and colour, with the letters as they will be.

#include "text3d/textsettings.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;
class QPlainTextEdit;
class TextPreview;

class CQw3DCharDlg : public QDialog
{
public:
    explicit CQw3DCharDlg(const TextSettings &settings);

    /// What the fields say now. A measure that is no number counts as it was at the opening.
    TextSettings settings() const;
    void accept() override;

private:
    void addFields();
    void fillCharacterSets();
    void chooseColor();
    void updatePreview();

    const TextSettings m_atOpening;
    QRgb m_color;
    QPlainTextEdit *m_text = nullptr;
    QComboBox *m_font = nullptr, *m_characterSet = nullptr, *m_height = nullptr, *m_thickness = nullptr;
    QCheckBox *m_bold = nullptr, *m_italic = nullptr;
    QPushButton *m_colorButton = nullptr;
    QLabel *m_sample = nullptr;
    TextPreview *m_preview = nullptr;
};
