/*
 * Offers sliders for the strength of a stereo picture and a dialog that uses them before saving.
 * Each slider works with positions, and a table in its Scale turns a position into the value used
 * for drawing. The tables must be complete before the sliders are built, since they give the
 * range. Positions are read from the settings on construction and written only by store(), which
 * the dialog calls after it was accepted.
 */
#include "main/output/stereosettings.h"

#include "companions/imagefx/imagefx.h"
#include "controls/fielddialog.h"
#include "controls/slider.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

// Positions may start below zero. With 55, 65, 75 and a first position of -1, position 0 reads
// index 1 and gives 65.
int StereoSliders::Scale::value() const { return values[slider->value() - first]; }

StereoSliders::StereoSliders(const QString &title, const char *key, bool ownTables) : QGroupBox(title), m_key(key)
{
    if (ownTables && settingNumber(key, "LoadDefaultValue", 0) == 1) {
        readTable(m_parallax, "ParallaxValue", false);
        readTable(m_depth, "DepthValue", true);
    }
    auto *grid = new QGridLayout(this);
    grid->setVerticalSpacing(0);
    const auto add = [&](int row, const QString &caption, Scale &scale, const char *setting) {
        const int last = scale.first + int(scale.values.size()) - 1;
        scale.slider = new SliderControl;
        scale.slider->setAccessibleName(caption);
        scale.slider->setRange(scale.first, last);
        scale.slider->setPageStep(1);
        scale.slider->setTicks(1);
        scale.slider->setValue(settingNumber(key, setting, 0));
        grid->addWidget(new QLabel(caption), row, 0);
        grid->addWidget(scale.slider, row, 1, 1, 3);
        const auto mark = [&](int column, int position, Qt::Alignment side) {
            // Positions above zero carry a plus sign, and zero stands without one.
            grid->addWidget(new QLabel(QString::asprintf(position ? "%+d" : "%d", position)), row + 1, column, side);
        };
        mark(1, scale.first, Qt::AlignLeft);
        mark(2, (scale.first + last) / 2, Qt::AlignHCenter);
        mark(3, last, Qt::AlignRight);
    };
    add(0, u"視差"_s, m_parallax, "ParallaxIndex");
    add(2, u"奥行"_s, m_depth, "DepthIndex");
    grid->setColumnMinimumWidth(4, 10);
    grid->addWidget(new QLabel(u"好みに合わせて立体感を調節できます。\nお子様や目幅の狭い方は[視差]を小さ\n"
                               "くし、焦点が合わない方は[奥行]を調節\nしてご利用ください。"_s),
                    0, 5, 4, 1);
}

void StereoSliders::readTable(Scale &scale, const QByteArray &name, bool asTexts)
{
    // Without a stored count the built-in size remains. At least one entry is kept, so that
    // value() has something to read.
    const int count = settingNumber(m_key, QByteArray(name + "Num").constData(), int(scale.values.size()));
    scale.values.resize(std::clamp(count, 1, 100));
    // Positions of a table from the settings count from 1, as do the numbers in its keys.
    scale.first = 1;
    for (int position = 1; int &value : scale.values) {
        const QByteArray entry = name + QByteArray::number(position++);
        // A missing entry keeps the built-in value, or 0 where the table has grown. Depths are
        // read as text because they may have fractions: "2.6" becomes 3. The other values are held
        // between 0 and 300.
        value = asTexts ? qRound(settingText(m_key, entry.constData(), QString::number(value)).toDouble())
                        : std::clamp(settingNumber(m_key, entry.constData(), value), 0, 300);
    }
}

void StereoSliders::store() const
{
    // The position is stored, not the value, so the same setting gives another strength if the
    // table changes.
    setSetting(m_key, "ParallaxIndex", m_parallax.slider->value());
    setSetting(m_key, "DepthIndex", m_depth.slider->value());
}

std::optional<DispModeSetting3DMin::Choice> DispModeSetting3DMin::Execute(QWidget *owner, bool anaglyph)
{
    constexpr const char *Key = "3DImageSettings";
    const QList<int> modes{OptimisedAnaglyph, MonochromeAnaglyph, ColourAnaglyph};
    // A stored mode that is not in the list gives -1 and is raised to 0, the first option.
    int option = std::max(0, int(modes.indexOf(settingNumber(Key, "AnaglyphMode", OptimisedAnaglyph))));
    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"3Dイメージ保存"_s);
    auto *content = new QVBoxLayout;
    if (anaglyph) {
        auto *column = new QVBoxLayout;
        for (QRadioButton *button : dialog.fields().options(
                 {u"最適化(&A) ： ちらつきを軽減しつつ、カラーで出力します。"_s,
                  u"モノクロ(&M) ： ちらつきの軽減を優先して出力します。"_s,
                  u"カラー(&C) ： 色の再現性を優先して出力します。"_s},
                 [&] { return option; }, [&](int chosen) { option = chosen; }))
            column->addWidget(button);
        content->addWidget(framed(u"赤青メガネ用 アナグリフ方式"_s, column));
    }
    auto *sliders = new StereoSliders(u"3D立体視設定"_s, Key, false);
    content->addWidget(sliders);
    auto *cautions = new QVBoxLayout;
    cautions->addWidget(new QLabel(u"■ 3D立体視の見え方には、個人差があります。\n"
                                   "　 また、まれに体調不良が引き起こされることがあります。\n"
                                   "■ お子様のご利用には、保護者が十分にお気をつけください。"_s));
    content->addWidget(framed(u"3Dフォーマットでの画像出力に関する注意"_s, cautions));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return {};
    // Reached only after acceptance, so cancelling leaves the stored positions and mode as they
    // were.
    sliders->store();
    setSetting(Key, "AnaglyphMode", modes[option]);
    return Choice{sliders->strength(), modes[option]};
}
