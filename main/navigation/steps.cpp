#include "main/navigation/steps.h"

using namespace Qt::StringLiterals;

std::span<const NaviGroup> naviGroups()
{
    using K = PaletteKind;
    using F = NaviStep::Floors;
    using P = NaviStep::Panes;
    using V = NaviStep::View;
    using N = NaviStep::Needs;
    using D = NaviStep::Drop;
    // clang-format off
    static const NaviGroup groups[] = {
        {u"確認"_s, u"view/eye"_s, {
            {.code = u"CHCK_EXTR"_s, .caption = u"外観"_s, .kind = K::ExteriorCheck,
             .floors = F::AllLocked, .panes = P::One, .view = V::Outside, .mode = ModeView},
            {.code = u"CHCK_INTR"_s, .caption = u"内観"_s, .kind = K::InteriorCheck,
             .floors = F::Storey, .panes = P::One, .view = V::Inside, .mode = ModeView}}},
        {u"外装"_s, u"display/roof-shown"_s, {
            {.code = u"EXMT_ALLC"_s, .caption = u"外装一括変更"_s, .kind = K::ExteriorPack,
             .floors = F::AllLocked, .panes = P::One, .view = V::Outside, .needs = N::House,
             .entry = "LookChangeMenu(0)"},
            {.code = u"EXMT_EXTR"_s, .caption = u"外壁"_s, .kind = K::Texture, .tabs = {u"外壁*"_s},
             .floors = F::AllLocked, .panes = P::One, .view = V::Outside, .drop = D::Range},
            {.code = u"EXMT_ROOF"_s, .caption = u"屋根"_s, .kind = K::Texture, .tabs = {u"屋根*"_s},
             .floors = F::AllLocked, .panes = P::One, .view = V::High, .drop = D::Range}}},
        {u"内装"_s, u"navi/interior"_s, {
            {.code = u"INMT_ALLC"_s, .caption = u"内装一括変更"_s, .kind = K::InteriorPack,
             .floors = F::Storey, .panes = P::One, .view = V::Inside, .needs = N::House, .entry = "LookChangeMenu(1)"},
            {.code = u"INMT_WALL"_s, .caption = u"壁"_s, .kind = K::Texture, .tabs = {u"壁紙*"_s},
             .floors = F::Storey, .panes = P::One, .view = V::Inside, .drop = D::Range},
            {.code = u"INMT_FLOR"_s, .caption = u"床"_s, .kind = K::Texture, .tabs = {u"床材*"_s},
             .floors = F::Storey, .panes = P::One, .view = V::Inside, .drop = D::Preview},
            {.code = u"INMT_CEIL"_s, .caption = u"天井"_s, .kind = K::Texture, .tabs = {u"壁紙*"_s},
             .floors = F::Storey, .panes = P::One, .view = V::Ceiling, .drop = D::Preview}}},
        {u"パーツ"_s, u"palette/parts"_s, {
            {.code = u"PRTS_FLOR"_s, .caption = u"床に置く"_s, .kind = K::Parts, .tabs = {u"リビング*"_s, u"ﾘﾋﾞﾝｸﾞ*"_s},
             .floors = F::Storey, .panes = P::Two, .view = V::Inside, .place = NaviPlaceKind::Floor},
            {.code = u"PRTS_CEIL"_s, .caption = u"天井に付ける"_s, .kind = K::Parts, .tabs = {u"照明*"_s},
             .floors = F::Storey, .panes = P::Two, .view = V::Ceiling, .place = NaviPlaceKind::Ceiling}}},
        {u"外構"_s, u"navi/garden"_s, {
            {.code = u"EXTR_BASE"_s, .caption = u"敷地"_s, .kind = K::Texture, .tabs = {u"地面*"_s},
             .floors = F::Site, .panes = P::Two, .view = V::High},
            {.code = u"EXTR_EXTR"_s, .caption = u"エクステリア"_s, .kind = K::Parts,
             .floors = F::All, .panes = P::Two, .view = V::High},
            {.code = u"EXTR_GRDN"_s, .caption = u"庭"_s, .kind = K::Parts, .tabs = {u"花･植栽*"_s},
             .floors = F::All, .panes = P::Two, .view = V::High}}},
        {u"診断"_s, u"navi/diagnosis"_s, {
            {.code = u"DIAG_SUNY"_s, .caption = u"日当たりチェック"_s, .kind = K::Sunlight,
             .floors = F::Storey, .panes = P::Two, .view = V::Inside, .mode = ModeSunlightCheck, .entry = "DiagMenu(1)"},
            {.code = u"DIAG_INTR"_s, .caption = u"インテリア診断"_s, .kind = K::InteriorDiagnosis,
             .floors = F::Storey, .panes = P::Two, .view = V::Inside, .needs = N::HouseAndProgram, .entry = "DiagMenu(0)"},
            {.code = u"DIAG_SLSH"_s, .caption = u"斜線チェック"_s, .kind = K::SlantCheck,
             .floors = F::All, .panes = P::One, .view = V::High, .needs = N::ZonedSite}}},
        {u"歩く"_s, u"walk/walk"_s, {
            {.code = u"WALK_WALK"_s, .caption = u"ウォークスルー"_s, .kind = K::Walk,
             .panes = P::Two, .mode = ModeWalkThrough},
            {.code = u"WALK_AUTO"_s, .caption = u"自動再生"_s, .kind = K::Walk,
             .panes = P::One, .mode = ModeWalkThrough, .command = "AutoPlayMenu"}}},
        {u"イメージ"_s, u"file/image"_s, {
            {.code = u"IMAG_PERS"_s, .caption = u"昼夕夜設定"_s, .kind = K::LightPack, .panes = P::One},
            {.code = u"IMAG_LIGT"_s, .caption = u"光源"_s, .kind = K::Light, .panes = P::Two},
            {.code = u"IMAG_ARNG"_s, .caption = u"アレンジ"_s, .kind = K::Arrange, .panes = P::One},
            {.code = u"IMAG_RAYT"_s, .caption = u"高画質イメージ作成"_s, .command = "RaytraceFileMenu"}}},
    };
    // clang-format on
    return groups;
}

const NaviStep *findStep(const QString &code)
{
    for (const NaviGroup &group : naviGroups())
        for (const NaviStep &step : group.steps)
            if (step.code.compare(code, Qt::CaseInsensitive) == 0)
                return &step;
    return nullptr;
}
