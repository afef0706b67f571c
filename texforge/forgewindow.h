#pragma once
// The picture tool's window: the photograph at the left, its treatment and the result at the right.

#include "controls/fieldset.h"
#include "texforge/forging.h"

#include <QDialog>

class QLabel;

namespace texforge
{

class CropView;

class ForgeWindow : public QDialog
{
public:
    /// `inPlace`: it edits the one file that is opened, and ends when that is saved.
    explicit ForgeWindow(bool inPlace);
    /// False after a message.
    bool openPicture(const QString &path);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *controls();
    void followCut();
    QSize resultSize() const;
    void showResult();
    void choosePicture();
    QString askTarget();
    void save();

    const bool m_inPlace;
    QString m_source;
    QImage m_photo, m_draft; // the second is small enough to follow the mouse
    Treatment m_treatment;
    QSizeF m_cut; // in pixels, for which width and height stand
    bool m_background = false, m_hasRealSize = true, m_cameWithSize = false;
    int m_fineness = 2;                                    // the longest side is 256 pixels times 2 to this power
    double m_width = 910, m_height = 910, m_cutHeight = 0; // the last is the height that the cut gave
    FieldSet m_fields;
    CropView *m_view;
    QLabel *m_result, *m_pixels, *m_status;
};

} // namespace texforge
