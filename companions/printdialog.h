#pragma once
// Printing one picture on one page, on a printer or into a PDF file, which is there on every machine. Plans and
// elevations are printed at a scale, and the sheet says it.

#include "controls/fielddialog.h"

#include <QPageLayout>
#include <functional>
#include <optional>

class PrintDialog : public FieldDialog
{
public:
    /// Something that can be drawn at any scale, around the middle of what the preview shows.
    struct Drawing {
        QSizeF shown; // by the preview without empty room, in real mm
        std::function<QImage(QSizeF real, QSize pixels)> preview;
    };
    /// `preview` has the proportions of what will be printed; `name` is that of the job and of its PDF file.
    PrintDialog(QWidget *owner, const QString &caption, const QImage &preview, const QString &name,
                const std::optional<Drawing> &drawing = {});

    /// After `Execute`: the pixels that the picture should have on this page.
    QSize printSize() const;
    /// What a drawing should show there, in real mm. Nothing when no scale was chosen: it then shows what the preview
    /// did.
    std::optional<QSizeF> realSize() const;
    /// False when it failed; a PDF file that was there is then as before.
    bool print(const QImage &picture) const;

    void done(int result) override;

private:
    /// The next dialog begins with it.
    struct Setup {
        QString printer; // empty: a PDF file
        int paper = 1, margin = 10, percent = 100;
        std::optional<int> scale{}; // of drawings: 50 for 1:50, 0 to fit the paper
    };
    static std::optional<Setup> s_last;

    QPageLayout page() const;
    QSizeF room() const;         // within the margins, in millimetres
    QRectF placeOnPaper() const; // the same
    /// The chosen one; until then that of the last print, or where all that the pane shows has no room on this sheet
    /// with it, the largest with which it has.
    int scale() const;
    void sayScale(QPainter &painter) const; // which counts in millimetres
    QPixmap sheet() const;
    bool paint(QPagedPaintDevice &device, const QImage &picture) const;

    const QImage m_preview;
    const QString m_name;
    const std::optional<Drawing> m_drawing;
    Setup m_setup;
    bool m_hasChosenScale = false; // in this dialog
    bool m_landscape;
    int m_copies = 1;
    QString m_file;
};

/// Dialog and printing for a finished picture: 1 printed, 0 cancelled, -1 failed.
int Qmi_ShowCommonPrintDialog(QWidget *owner, const QImage &picture, const QString &caption, const QString &name);
