// The colour editor on the colours of the scene: every change goes to the engine at once.

#include "HostUtil/qtm.h"
#include "controls/typedtext.h"
#include "engine/blocks.h"
#include "engine/engineaside.h"
#include "engine/shapes.h"
#include "engine/walls.h"
#include "main/core/sceneobject.h"
#include "main/core/wallplan.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/materials/coloreditor.h"
#include "main/materials/colorfiles.h"
#include "main/materials/colortable.h"
#include "main/materials/materialdialogs.h"
#include "main/materials/materialstep.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

class SceneColorEditor : public ColorEditor
{
public:
    SceneColorEditor(const QString &title, int color) : ColorEditor(title) { showColor(color); }
    void layOutPlainly(bool withUpdate) { layOut(nameBox(), withUpdate); }
    /// 更新 was pressed, which cancelling doesn't take back.
    bool hasCommitted() const { return m_committed; }

    void done(int result) override
    {
        if (result == Accepted && !checkNumbers(this))
            return;
        if (result == Accepted)
            edited(); // the name
        else
            revert();
        ColorEditor::done(result);
    }

protected:
    void showColor(int color)
    {
        ColorRecord record;
        QString name;
        Qmi_GetColor(m_color = color, record, name);
        load(record, name);
    }
    static void write(int color, const ColorRecord &record, const QString &name)
    {
        ColorRecord now;
        if (QString called; Qmi_GetColor(color, now, called) >= 0 && (now != record || called != name))
            RX_UTIL::SetColor(color, record, name);
        RX_MAIN::RedrawAllPanes();
    }
    void edited() override { write(m_color, record(), isEdited() ? name() : m_name); }
    void commit() override
    {
        edited();
        Qmi_SetCurrentColor(m_color);
        m_committed = true;
        ColorEditor::commit();
    }

    int m_color = 0;
    bool m_committed = false;
};

/// Many surfaces may wear the colour; this one can take a copy of its own. A texture would hide another base colour, so
/// it goes, as when a colour is dropped there; the other values count for it, too.
class SurfaceColorEditor : public SceneColorEditor
{
public:
    SurfaceColorEditor(const MaterialTarget &surface, const DressedAlong &along)
        : SceneColorEditor(u"色設定"_s, Qmi_GetFaceLook(surface.model, surface.shape, surface.face).color),
          m_surface(surface), m_glass(surface, along),
          m_wall(wholeWall(SceneObject::Shape(surface.model, surface.shape).frame(), surface.shape)),
          m_inRoom(surface.isFace() ? sideInRoom(m_wall, surface.shape, surface.face) : m_wall), m_alone(m_color == 0)
    {
        Qmi_GetColor(m_color, m_shared.record, m_shared.name);
        auto *notes = new QVBoxLayout(new QWidget);
        notes->setContentsMargins({});
        if (m_color == 0 || isWornElsewhere()) {
            m_aloneCheck = m_fields.check(u"この形状だけ変更する(&O)"_s, m_alone, [this] { edited(); });
            m_aloneCheck->setToolTip(u"外すと、同じ色の形状がすべて変わります"_s);
            notes->addWidget(m_aloneCheck);
        }
        if (!texturesWorn().empty())
            notes->addWidget(new QLabel(u"※基本色を変えると、貼られているテクスチャは外れます。"_s));
        layOut(nameBox(), true, notes->parentWidget());
        backUp();
    }
    ~SurfaceColorEditor() override { Qmi_RestoreShape(false); }

private:
    void backUp() const { Qmi_BackupShape(m_surface.model, m_surface.shape); }
    bool isWornElsewhere() const
    {
        const EngineAside copy;
        Glass glass = m_glass;
        wear(Qmi_CreateColor());
        letFollow(glass);
        return Qmi_GetColorUsed(m_color);
    }

    void edited() override
    {
        Qmi_RestoreShape(true); // what was tried before
        backUp();
        if (m_alone && isEdited()) {
            write(m_color, m_shared.record, m_shared.name);
            if (m_copy < 0)
                m_copy = Qmi_CreateColor();
            wear(m_copy);
            write(m_copy, record(), m_color == 0 && name() == m_shared.name ? NewColorName : name());
        } else {
            if (m_copy >= 0)
                Qmi_DelColor(std::exchange(m_copy, -1));
            SceneColorEditor::edited();
        }
        changeTextures();
        letFollow(m_glass);
        RX_MAIN::RedrawAllPanes();
    }
    void commit() override
    {
        edited();
        if (m_copy >= 0) {
            showColor(std::exchange(m_copy, -1));
            m_alone = false;
            m_aloneCheck->hide();
        }
        backUp();
        SceneColorEditor::commit();
        Qmi_GetColor(m_color, m_shared.record, m_shared.name);
    }

    /// Under its texture, if it has one.
    void wear(int color) const
    {
        const auto [part, model, shape, face] = m_surface;
        m_surface.isFace() ? Qmi_SetFaceLook(model, shape, face, {color, Qmi_GetFaceLook(model, shape, face).texture})
                           : Qmi_SetShapeColor(model, shape, color);
    }
    void letFollow(Glass &glass) const
    {
        glass.follow();
        dressWholeWall(m_inRoom, m_surface.shape);
        dressLike(m_surface, glass.beside());
    }

    /// By face; -1 is the whole shape.
    std::map<int, int> texturesWorn() const
    {
        const auto [part, model, shape, chosen] = m_surface;
        std::map<int, int> worn;
        if (const int own = Qmi_GetFaceLook(model, shape, chosen).texture; own >= 0)
            worn[chosen] = own;
        for (int face = 0, count = Qmi_GetPrimitiveListNum(model, shape); !m_surface.isFace() && face < count; ++face)
            if (const int own = Qmi_GetPrimitiveTexture(model, shape, face); own >= 0)
                worn[face] = own;
        return worn;
    }

    void changeTextures()
    {
        const auto [part, model, shape, chosen] = m_surface;
        const ColorRecord now = record(), &before = opening();
        if (now.base != before.base) {
            applyColor(m_surface, m_copy >= 0 ? m_copy : m_color);
            return;
        }
        if (now == before)
            return;
        for (const auto &[face, worn] : texturesWorn()) {
            int &own = m_textures.try_emplace(worn, -1).first->second; // other shapes may wear it
            if (own < 0)
                own = Qmi_CopyTexture(worn);
            const bool held = Qmi_ChkShapeHoldTCoord(model, shape);
            face < 0 ? Qmi_SetShapeTexture(model, shape, own) : Qmi_SetPrimitiveTexture(model, shape, face, own);
            if (face < 0 && held)
                Qmi_SetShapeHoldTCoord(model, shape);
            followColor(worn, own, before, now);
        }
    }

    /// Gives the texture those values in which the colour has changed.
    static void followColor(int original, int texture, const ColorRecord &before, const ColorRecord &now)
    {
        TextureSurface surface;
        Color3 specular, emission;
        double highlight = 0;
        Qmi_GetTextureTransRefInfo(original, surface);
        Qmi_GetTextureSpecularEmission(original, specular, emission, highlight);
        const auto follow = [](auto &value, const auto &from, const auto &to) {
            if (from != to)
                value = to;
        };
        follow(surface.opacity, before.opacity, now.opacity);
        follow(surface.refraction, before.refraction, now.refraction);
        follow(surface.mirror, before.mirror, now.mirror);
        follow(specular, before.specular, now.specular);
        follow(emission, before.emission, now.emission);
        follow(highlight, before.highlight, now.highlight);
        Qmi_SetTextureTransRefInfo(texture,
                                   {surface.mirror > 0 ? 2 : 1, surface.opacity, surface.refraction, surface.mirror});
        Qmi_SetTextureSpecularEmission(texture, specular, emission, highlight);
        UpdateQtmTextureExtendInfo(texture);
    }

    const MaterialTarget m_surface;   // a shape or a face
    Glass m_glass;                    // behind it, and beside it
    const WholeWall m_wall, m_inRoom; // of which the shape may be a piece, and the pieces that follow it
    bool m_alone;
    int m_copy = -1;
    std::map<int, int> m_textures; // copies that this surface alone wears, by their originals
    ColorFile m_shared;            // as the others wear it
    QCheckBox *m_aloneCheck = nullptr;
};

/// Asks for the name of a new colour; empty when cancelled.
QString Col_NewForm(QWidget *owner)
{
    for (bool accepted = false;;) {
        const QString name =
            QInputDialog::getText(owner, u"新規作成"_s, u"新規色名："_s, QLineEdit::Normal, NewColorName, &accepted);
        if (!accepted || !name.trimmed().isEmpty())
            return name;
        QMessageBox::warning(owner, u"エラー"_s, u"新規色名を入力してください"_s);
    }
}

/// The colours in use, one after the other.
class ColorListEditor : public SceneColorEditor
{
public:
    ColorListEditor() : SceneColorEditor(u"色設定"_s, 0)
    {
        for (const ColorTableEntry &entry : COL_MAIN::LoadColorList())
            m_list->addItem(entry.Name, entry.Index);
        m_list->setEditable(true);
        m_list->setInsertPolicy(QComboBox::NoInsert);
        m_list->setDuplicatesEnabled(true);
        m_list->setCompleter(nullptr);
        new TypedText(*m_list->lineEdit());
        connect(m_list, &QComboBox::currentIndexChanged, this, &ColorListEditor::chooseItem);
        connect(m_list->lineEdit(), &QLineEdit::textEdited, this, [this](const QString &text) { m_typed = text; });
        connect(m_list->lineEdit(), &QLineEdit::editingFinished, this, &ColorListEditor::rename);
        addButton(u"新規(&W)"_s, [this] { addColor(); });
        layOut(m_list, true);
    }

    void done(int result) override
    {
        if (result == Accepted)
            rename();
        m_typed.reset();
        SceneColorEditor::done(result);
    }

private:
    void chooseItem()
    {
        m_typed.reset();
        if (isEdited()) {
            if (QMessageBox::warning(this, u"色の設定"_s, u"表示中の色は編集されています。更新しますか？"_s,
                                     QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes)
                commit();
            else
                revert();
        }
        showColor(m_list->currentData().toInt());
    }
    void revert() override
    {
        SceneColorEditor::revert();
        m_list->setItemText(m_list->findData(m_color), m_name);
    }
    void rename()
    {
        const std::optional<QString> typed = std::exchange(m_typed, {});
        if (!typed)
            return;
        if (typed->trimmed().isEmpty())
            QMessageBox::warning(this, u"色名の変更"_s, u"色の名称は省略できません。"_s);
        else
            m_name = *typed;
        m_list->setItemText(m_list->findData(m_color), m_name);
        m_list->setEditText(m_name);
        edited();
        m_fields.show();
    }
    void addColor()
    {
        const QString called = Col_NewForm(this);
        if (called.isEmpty())
            return;
        m_list->addItem(called, COL_MAIN::CreateNamedColor(called, record()));
        m_committed = true;
        revert();
        m_list->setCurrentIndex(m_list->count() - 1);
    }

    QComboBox *m_list = new QComboBox;
    std::optional<QString> m_typed;
};

UndoType typeBySelection()
{
    return EditSelection.SelectedShape >= 0   ? QME_UNDO_SHAPE_COLOR
           : EditSelection.SelectedParts >= 0 ? QME_UNDO_PARTS_COLOR
                                              : QME_UNDO_COLOR_OTHER;
}

bool run(MaterialStep &step, SceneColorEditor &editor)
{
    const bool accepted = step.run(editor);
    if (accepted || editor.hasCommitted())
        step.keep();
    return accepted;
}

} // namespace

bool editColor(const MaterialTarget &surface, const DressedAlong &along)
{
    MaterialStep step(QME_UNDO_SHAPE_COLOR, u"色設定"_s);
    SurfaceColorEditor editor(surface, along);
    return run(step, editor);
}

bool Col_MainForm2::OpenUsingPaletteFromMenu(int color)
{
    MaterialStep step(typeBySelection(), u"色設定"_s);
    if (color < 0) {
        ColorListEditor editor;
        return run(step, editor);
    }
    SceneColorEditor editor(u"色設定"_s, color);
    editor.layOutPlainly(true);
    return run(step, editor);
}

bool Col_MainForm2::OpenUsingPalette(OpenType type, int color)
{
    const bool isNew = type == OpenType::New;
    ColorRecord record;
    if (QString name; Qmi_GetColor(isNew ? 0 : color, record, name) < 0)
        return false;
    MaterialStep step(typeBySelection(), u"色設定"_s);
    if (isNew) {
        color = COL_MAIN::CreateNamedColor(NewColorName, record);
        Qmi_SetColorExtendBlockData(color, AddedColorBlock, "1");
    }
    SceneColorEditor editor(isNew ? u"色編集 - 新しい色を追加"_s : u"色編集 - 使用中の色を編集"_s, color);
    editor.layOutPlainly(false);
    const bool accepted = run(step, editor);
    if (isNew && !accepted)
        Qmi_DelColor(color);
    return accepted;
}
