/*
 * Edits one ColorDraft through number fields, sliders and a palette, and shows the result in a
 * sample. Each control writes to the draft and calls edited(); the functions given to
 * m_fields.onShow() bring the controls, the sample and the buttons back in line with it. The state
 * to return to is kept apart from the draft: load() sets both, revert() goes back to it and
 * commit() makes the present state the new one. A subclass can add pages after the constructor and
 * finishes with layOut().
 */
#include "main/materials/coloreditor.h"

#include "controls/commandbutton.h"
#include "controls/slider.h"
#include "engine/options.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/surfacefields.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using enum ColorDraft::Value;

constexpr int SampleSide = 68;

ColorEditor::ColorEditor(const QString &title)
    : FieldDialog(MainWindow::instance()), m_pages(new QTabWidget), m_sample(new QLabel)
{
    setObjectName(u"Col_MainForm2"_s);
    setWindowTitle(title);
    m_pages->addTab(basePage(), u"基本色"_s);
    m_pages->addTab(reflectionPage(), u"反射/発光"_s);
}

// Without `withUpdate` there is no button that calls commit(), so the state to return to stays
// what was loaded last.
void ColorEditor::layOut(QWidget *nameField, bool withUpdate, QWidget *below)
{
    m_sample->setFixedSize(SampleSide, SampleSide);
    m_fields.onShow([this] { drawSample(); });
    QGridLayout *names = fieldGrid();
    addRow(names, u"色名(&N):"_s, nameField);
    addRow(names, {}, m_fields.check(u"チェッカー"_s, m_checker));
    auto *head = new QHBoxLayout;
    head->addLayout(names, 1);
    head->addSpacing(8);
    head->addWidget(m_sample);

    if (withUpdate) {
        QPushButton *update = addButton(u"更新(&T)"_s, [this] { commit(); });
        // Both buttons are usable only while the draft or the name differs from what was loaded.
        m_fields.onShow([=, this] { update->setEnabled(isEdited()); });
    }
    QPushButton *reset = addButton(u"元に戻す(&U)"_s, [this] { revert(); });
    m_fields.onShow([=, this] { reset->setEnabled(isEdited()); });

    auto *content = new QVBoxLayout;
    content->addLayout(head);
    content->addWidget(m_pages);
    if (below)
        content->addWidget(below);
    setContent(content, false);
}

QLineEdit *ColorEditor::nameBox()
{
    auto *box = new QLineEdit;
    // setText() would move the cursor to the end, so it is left out while the box already holds
    // the name, as it does when the user is typing in the middle of it. It does not emit
    // textEdited either, so the two connections cannot chase each other.
    m_fields.onShow([=, this] {
        if (box->text() != m_name)
            box->setText(m_name);
    });
    connect(box, &QLineEdit::textEdited, this, [this](const QString &text) {
        m_name = text;
        m_fields.show();
    });
    return box;
}

// revert() passes the members themselves, so these assignments have to work when source and target
// are the same object.
void ColorEditor::load(const ColorRecord &record, const QString &name)
{
    m_draft = ColorDraft(m_opening = record);
    m_name = m_openingName = name;
    m_fields.show(true);
}

// A blank name falls back to the one loaded, and if that is empty too, to NewColorName. The box
// may thus stay empty while the user types.
QString ColorEditor::name() const
{
    return !m_name.trimmed().isEmpty() ? m_name : m_openingName.isEmpty() ? NewColorName : m_openingName;
}

void ColorEditor::revert()
{
    load(m_opening, m_openingName);
    edited();
}

// A number field and a slider for the same value of the draft. Neither talks to the other: both
// write through `set` and are refreshed from the draft.
QWidget *ColorEditor::slider(ColorDraft::Value value)
{
    const auto set = [=, this](double number) {
        m_draft.set(value, number);
        edited();
    };
    NumberEdit *edit = m_fields.number(new NumberEdit, [=, this] { return m_draft.get(value); }, set);
    edit->setFixedWidth(64);
    edit->setRange(0, ColorDraft::maximum(value));
    edit->setQuiet();
    auto *slider = new SliderControl;
    slider->setRange(0, ColorDraft::maximum(value));
    slider->setPageStep(10);
    slider->setMinimumWidth(200);
    // The slider has whole steps but the draft does not: a blue of 0.5 is 127.5 in the draft and
    // puts the slider at 128, without changing the draft.
    m_fields.onShow([=, this] { slider->setValue(qRound(m_draft.get(value))); });
    connect(slider, &SliderControl::Scroll, this, [=, this] {
        set(slider->value());
        m_fields.show(true);
    });
    auto *row = new QHBoxLayout(new QWidget);
    row->setContentsMargins({});
    row->setSpacing(12);
    row->addWidget(edit);
    row->addWidget(slider, 1);
    // Focus given to the row as a whole goes to the number field.
    row->parentWidget()->setFocusProxy(edit);
    return row->parentWidget();
}

QWidget *ColorEditor::basePage()
{
    auto *models = new QStackedWidget;
    const QStringList captions{u"赤(&R):"_s,     u"緑(&G):"_s,   u"青(&B):"_s,
                               u"色あい(&H):"_s, u"色み(&S):"_s, u"明るさ(&V):"_s};
    // `first` is the enumerator with which a group of three begins, and it also picks the
    // captions: Red is 0 and Hue is 3. The enumerators and the captions must therefore keep the
    // same order.
    for (const int first : {Red, Hue}) {
        QGridLayout *grid = fieldGrid();
        grid->setContentsMargins({});
        grid->setColumnMinimumWidth(0, CaptionWidth);
        for (int value = first; value < first + 3; ++value)
            addRow(grid, captions[value], slider(ColorDraft::Value(value)));
        models->widget(models->addWidget(new QWidget))->setLayout(grid);
    }
    // The RGB rows were added first and the HSV rows second, so false and true are the page
    // numbers 0 and 1; the entries of the list below follow the same order. Switching converts
    // nothing, as both groups read the same draft.
    m_fields.onShow([=, this] { models->setCurrentIndex(m_byHsv); });
    auto *palette = commandButton(u"パレット(&P)..."_s, [this] { choose(); });

    auto *base = new QGridLayout;
    base->addWidget(m_fields.list(
                        {u"RGB値を用いる"_s, u"HSV値を用いる"_s}, [this] { return m_byHsv; },
                        [this](int model) { m_byHsv = model; }),
                    0, 0, Qt::AlignLeft);
    base->addWidget(palette, 0, 1, Qt::AlignRight);
    base->addWidget(models, 1, 0, 1, 2);
    QGridLayout *other = fieldGrid();
    other->setColumnMinimumWidth(0, CaptionWidth);
    addRow(other, u"透明度(&A):"_s, slider(Transparency));
    return pageOf({framed(u"基本色"_s, base), framed(u"その他"_s, other)});
}

QWidget *ColorEditor::reflectionPage()
{
    const auto setStandard = [this](bool standard) {
        m_draft.setStandardReflection(standard);
        edited();
    };
    // The leading colons are needed, since this method hides the function of the same name.
    return ::reflectionPage(
        m_fields, [this] { return m_draft.hasStandardReflection(); }, setStandard, slider(Reflection),
        slider(Highlight), slider(Emission));
}

void ColorEditor::choose()
{
    const QColor now(qRound(m_draft.get(Red)), qRound(m_draft.get(Green)), qRound(m_draft.get(Blue)));
    const QColor chosen = QColorDialog::getColor(now, this, u"色の設定"_s);
    // A cancelled dialog returns an invalid colour, and the draft stays untouched.
    if (!chosen.isValid())
        return;
    // All three channels are set at once, so that hue and saturation are worked out from the final
    // colour and not from mixtures of old and new.
    m_draft.setBase({chosen.red() / 255.0, chosen.green() / 255.0, chosen.blue() / 255.0});
    edited();
    m_fields.show(true);
}

void ColorEditor::drawSample()
{
    Qmi_SetCheckerMode(m_checker);
    // Drawn in device pixels and then marked with the ratio: at 150 percent the picture is 102
    // pixels wide and still fills the 68 units of the label.
    QImage sample = Qmi_DrawColorSample(record(), QSize(SampleSide, SampleSide) * devicePixelRatioF(),
                                        Qmi_GetBackColor(PanePerspective));
    sample.setDevicePixelRatio(devicePixelRatioF());
    m_sample->setPixmap(QPixmap::fromImage(sample));
}
