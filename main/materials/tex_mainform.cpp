// The texture dialog of the main window: picture, mapping and product on one page.

#include "main/materials/materialdialogs.h"
#include "main/materials/texturedialog.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

class MappingDialog : public TextureDialog
{
public:
    /// `next` receives the shape or face whose surface the user wants to go on with.
    MappingDialog(const MaterialTarget &target, const DressedAlong &along, std::optional<MaterialTarget> &next)
        : TextureDialog("Tex_MainForm", target, along)
    {
        const int worn = m_draft.file().isEmpty() ? firstWornFace() : -1; // what was dropped on one side
        if (const int face = target.isFace() ? target.face : worn; face >= 0) {
            m_onFace = true;
            m_face = face;
            m_draft.chooseFace(face);
        }
        QWidget *page =
            mappingPage({u"方法(&M):"_s, u"方向(&D):"_s, u"回転(&T):"_s, u"反転(&R):"_s,
                         u"テクスチャに陰影を付ける(&H)"_s, u"黒色を透明にする(&B)"_s, QString(), u"サイズ指定(&S)"_s},
                        {}, faceRow(), false);
        page->layout()->setContentsMargins({});
        auto *content = new QVBoxLayout;
        content->addWidget(page);
        content->addWidget(surfaceButton(next), 0, Qt::AlignRight);
        content->addWidget(productFrame());
        layOut(content, false);
    }

private:
    QWidget *faceRow()
    {
        const auto choose = [this] { m_draft.chooseFace(m_onFace ? m_face : -1); };
        QCheckBox *check = m_fields.check(u"面に貼る(&A):"_s, m_onFace, choose);
        QComboBox *faces = m_fields.list(
            faceNames(), [this] { return m_face; },
            [=, this](int face) {
                m_face = face;
                choose();
            });
        faces->setAccessibleName(u"面"_s);
        check->setEnabled(faces->count() > 0);
        m_fields.onShow([=, this] { faces->setEnabled(m_onFace); });
        auto *row = new QHBoxLayout(new QWidget);
        row->setContentsMargins({});
        row->addWidget(check);
        row->addWidget(faces, 1);
        return row->parentWidget();
    }

    QWidget *surfaceButton(std::optional<MaterialTarget> &next)
    {
        auto *button = new QPushButton(u"透明・鏡面・発光(&G)..."_s);
        button->setAutoDefault(false);
        button->setToolTip(u"表面の設定に進みます。そこで「キャンセル」を押すと、ここに戻ります"_s);
        m_fields.onShow([=, this] { button->setEnabled(!m_draft.target().isPart() && !m_draft.file().isEmpty()); });
        connect(button, &QPushButton::clicked, this, [&next, this] {
            accept();
            if (result() == Accepted)
                next = m_draft.target();
        });
        return button;
    }

    /// To read and to copy; the texts are the file's own.
    QWidget *productFrame()
    {
        auto *grid = new QGridLayout;
        grid->setHorizontalSpacing(8);
        QList<QLabel *> texts;
        for (const QString &caption : {u"メーカー名:"_s, u"型番:"_s, u"名称:"_s, u"金額:"_s, u"備考:"_s}) {
            const int row = int(texts.size()) / 2, column = int(texts.size()) % 2 * 2;
            auto *text = new QLabel;
            text->setTextFormat(Qt::PlainText);
            text->setTextInteractionFlags(Qt::TextSelectableByMouse);
            text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
            text->setAccessibleName(caption.chopped(1));
            grid->addWidget(new QLabel(caption), row, column);
            grid->addWidget(text, row, column + 1);
            texts << text;
        }
        grid->addWidget(productPageButton(), 2, 2, 1, 2, Qt::AlignRight);
        grid->setColumnStretch(1, 3);
        grid->setColumnStretch(3, 2);
        m_fields.onShow([=, this] {
            const QString shown[] = {m_product.query.maker, m_product.query.number, m_product.name(), m_product.price,
                                     m_product.remarks};
            for (int i = 0; i < texts.size(); ++i) {
                texts[i]->setText(shown[i]);
                texts[i]->setToolTip(shown[i].toHtmlEscaped());
            }
        });
        return framed(u"製品情報"_s, grid);
    }

    bool m_onFace = false;
    int m_face = 0;
};

} // namespace

bool Tex_MainForm::Execute(const MaterialTarget &target, const DressedAlong &along)
{
    MaterialStep step(typeOfStep(target), TextureStep);
    for (std::optional<MaterialTarget> surface;; surface.reset()) {
        MappingDialog dialog(target, along, surface);
        if (!step.run(dialog))
            return false;
        const bool isTarget = surface == target; // no face that was chosen in the dialog
        if (!surface || Tex_MainProForm::Execute(*surface, Tex_MainProForm::Glass, isTarget ? along : DressedAlong()))
            break;
    }
    step.keep();
    return true;
}
