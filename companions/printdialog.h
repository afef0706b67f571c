#pragma once
// Printing one picture on one page, on a printer or into a PDF file, which is there on every machine.

#include "controls/fielddialog.h"

#include <QPageLayout>

class PrintDialog : public FieldDialog
{
public:
    /// `preview` has the proportions of what will be printed; `name` is that of the job and of its PDF file.
    PrintDialog(QWidget *owner, const QString &caption, const QImage &preview, const QString &name);

    /// After `Execute`: the pixels that the picture should have on this page.
    QSize printSize() const;
    /// False when it failed; a PDF file that was there is then as before.
    bool print(const QImage &picture) const;

    void done(int result) override;

private:
    /// The next dialog begins with it.
    struct Setup {
        QString printer; // empty: a PDF file
        int paper = 1, margin = 10, percent = 100;
    };
    static std::optional<Setup> s_last;

    QPageLayout page() const;
    QRectF placeOnPaper() const; // in millimetres
    QPixmap sheet() const;
    bool paint(QPagedPaintDevice &device, const QImage &picture) const;

    const QImage m_preview;
    const QString m_name;
    Setup m_setup;
    bool m_landscape;
    int m_copies = 1;
    QString m_file;
};

/// Dialog and printing for a finished picture: 1 printed, 0 cancelled, -1 failed.
int Qmi_ShowCommonPrintDialog(QWidget *owner, const QImage &picture, const QString &caption, const QString &name);
