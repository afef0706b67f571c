#include "main/palette/recommendations.h"

#include "catalog/db/folders.h"
#include "companions/preferencedb.h"
#include "controls/tabstrip.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/srch_main.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
QString Pal_ReadSelectedFamily() { return settingText("Others", "SelectedFamily", EverythingName); }

bool showsPacks() { return paletteType() == PaletteKind::ExteriorPack || paletteType() == PaletteKind::InteriorPack; }

/// The tabs that were marked.
QList<int> Pal_MarkRecommendedStyleTabs()
{
    if (!showsPacks())
        return {};
    const QList<PARTNAME> styles =
        SRCH_MAIN::SelectItems(paletteType() == PaletteKind::ExteriorPack ? u"外装"_s : u"内装"_s, {},
                               SearchKind::Changer, false, GetFamilyNameText(), SRCH_MAIN::ItemSource::Folders);
    PaletteBrowser &browser = paletteBrowser();
    const std::vector<PaletteTabRecord> &tabs = browser.model().palette(paletteType()).tabs;
    QList<int> marked;
    for (int tab = 0; tab < int(tabs.size()); ++tab) {
        if (std::ranges::any_of(styles, [&](const PARTNAME &style) {
                return tabs[tab].folders().contains(QDir::cleanPath(style.Folder));
            }))
            marked += tab;
        browser.tabStrip().SetTabState(tab, marked.contains(tab) ? Tab3DKV3::Lit : Tab3DKV3::Plain);
    }
    return marked;
}

void showRecommendedPacks()
{
    const QList<int> marked = Pal_MarkRecommendedStyleTabs();
    if (!marked.isEmpty() && !marked.contains(paletteBrowser().tabStrip().SelectedTab()))
        paletteBrowser().Pal_SelectTab(marked.first());
}

class FamilyCombo : public PalettePage
{
public:
    explicit FamilyCombo(MainWindow &window) : m_window(window)
    {
        m_combo->setObjectName(u"FamilyCombo"_s);
        m_combo->setAccessibleName(u"おすすめ"_s);
        m_combo->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        m_combo->setMaxVisibleItems(24);
        m_combo->setFocusPolicy(Qt::TabFocus);
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(m_combo);
        // Later, for the wizard must not open while the list is still closing.
        connect(m_combo, &QComboBox::activated, this, &FamilyCombo::Pal_OnFamilySelected, Qt::QueuedConnection);
    }

    void enter() override
    {
        Pal_FillFamilyCombo();
        showRecommendedPacks();
    }

    /// An entry's data is the name to store, or the wizard's mode.
    void Pal_FillFamilyCombo()
    {
        PreferenceDB preferences;
        preferences.Load();
        m_combo->clear();
        m_combo->addItem(showsPacks()                          ? u"(選択しておすすめを表示)"_s
                         : paletteType() == PaletteKind::Parts ? u"すべてのパーツを表示"_s
                                                               : u"すべてのテクスチャを表示"_s,
                         EverythingName);
        for (int person = 0; person < preferences.Count(); ++person) {
            const QString name = preferences.PersonName(person);
            m_combo->addItem(name + (name.endsWith(u"さん") ? u"へのおすすめを表示"_s : u"さんへのおすすめを表示"_s),
                             name);
        }
        if (preferences.FilterCount() > 0)
            m_combo->insertSeparator(m_combo->count());
        for (int filter = 0; filter < preferences.FilterCount(); ++filter)
            m_combo->addItem(preferences.Filter(filter), preferences.Filter(filter));
        m_combo->insertSeparator(m_combo->count());
        m_combo->addItem(u"１人追加..."_s, AddPerson);
        m_combo->addItem(u"変更・削除..."_s, ChangePersons);
        m_combo->setCurrentIndex(std::max(m_combo->findData(Pal_ReadSelectedFamily()), 0));
        m_combo->setToolTip(m_combo->currentText());
        m_combo->view()->setMinimumWidth(m_combo->view()->sizeHintForColumn(0) + 24);
    }

private:
    void Pal_OnFamilySelected(int index)
    {
        const QVariant entry = m_combo->itemData(index);
        if (entry.typeId() == QMetaType::QString)
            setSetting("Others", "SelectedFamily", entry.toString());
        else if (entry.isValid())
            HouseholdWizDialog(&m_window, entry.toInt());
        enter();
        if (!showsPacks())
            paletteBrowser().relist(true);
        m_window.panes().focusPane();
    }

    MainWindow &m_window;
    QComboBox *const m_combo = new QComboBox;
};

class InteriorChangeTarget : public PalettePage
{
public:
    explicit InteriorChangeTarget(MainWindow &)
    {
        auto *room = new QRadioButton(u"部屋ごと"_s);
        room->setChecked(true);
        auto *layout = new QHBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(room);
        layout->addWidget(house);
    }

    QRadioButton *const house = new QRadioButton(u"家全体"_s);
};

template <class Page> Page *pageOf(PaletteKind kind)
{
    for (PalettePage *page : palettePages(kind))
        if (auto *found = dynamic_cast<Page *>(page))
            return found;
    return nullptr;
}

const AreaPalettePage pages[] = {
    {PaletteKind::Parts, makePage<FamilyCombo>},
    {PaletteKind::Texture, makePage<FamilyCombo>},
    {PaletteKind::ExteriorPack, makePage<FamilyCombo>},
    {PaletteKind::InteriorPack, makePage<FamilyCombo>},
    {PaletteKind::InteriorPack, makePage<InteriorChangeTarget>},
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&paletteBrowser(), &PaletteBrowser::tabsShown, &window, Pal_MarkRecommendedStyleTabs);
});
} // namespace

QString GetFamilyNameText()
{
    const QString chosen = Pal_ReadSelectedFamily();
    return chosen != EverythingName && qdHouseholdWiz(libraryFolder()).FindProfile(chosen) ? chosen : EverythingName;
}

void Pal_ResetFamilyFilter()
{
    if (GetFamilyNameText() == EverythingName)
        return;
    setSetting("Others", "SelectedFamily", EverythingName);
    if (FamilyCombo *combo = pageOf<FamilyCombo>(paletteType()))
        combo->Pal_FillFamilyCombo();
    paletteBrowser().relist(true);
}

bool interiorPackChangesWholeHouse()
{
    return pageOf<InteriorChangeTarget>(PaletteKind::InteriorPack)->house->isChecked();
}
