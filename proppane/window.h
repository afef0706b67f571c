#pragma once
// The property window: picture or preview on the left, texts and links in the middle, a photo on the right.

#include "proppane/floatingwindow.h"
#include "proppane/item.h"
#include "proppane/presence.h"
#include "proppane/preview.h"

class QLabel;

namespace proppane
{

class CBigWin;
class CMarqueeCtrl;
class PictureBox;

struct Folders {
    QString install, temporary;
};

class CPropPane : public FloatingWindow
{
    Q_OBJECT
public:
    /// The folders must live as long as the window.
    CPropPane(const CProductSetting &setting, const Folders &folders);
    ~CPropPane() override;

    const CProductSetting &setting() const { return m_setting; }
    const Preview &preview() const { return m_preview; }

    /// With this bottom left corner on the screen. `owner` may be null.
    void ShowPart(ShownItem item, QPoint corner, QWidget *owner);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void hideEvent(QHideEvent *) override;

private:
    /// A caption with its value.
    struct Field {
        QLabel *caption = nullptr, *value = nullptr;
        void show(bool shown, const QString &text) const;
    };
    QLayout *makeTexts();
    QLayout *makeButtons();

    void fillTexts();
    void fillPictures();
    void fillButtons();
    int widthForItem() const;
    bool turns() const { return m_item.kind == PropPaneKind::Part && !m_item.model.isEmpty(); }

    Presence::Pointer pointer() const;
    void watch();
    void openMakerPage();

    const CProductSetting m_setting;
    const Folders &m_folders;
    ShownItem m_item;
    Preview m_preview;
    Presence m_presence;
    QTimer m_watch;
    QElapsedTimer m_sinceWatch;

    QLabel *m_title, *m_heading;
    PictureBox *m_picture, *m_photo;
    Field m_maker, m_name, m_color, m_model, m_price, m_size, m_power, m_generation, m_remarks;
    CMarqueeCtrl *m_marquee;
    QPushButton *m_btnMaker, *m_btnShowroom, *m_btnCampaign, *m_btnMagazine, *m_btnZoom, *m_btnClose;
    CBigWin *m_wndBig;
};

} // namespace proppane
