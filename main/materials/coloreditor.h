#pragma once
// The window that edits one colour. Where the colour lives, in the scene or in a file, is the business of a subclass.

#include "controls/fielddialog.h"
#include "main/materials/colordraft.h"

class QLabel;
class QTabWidget;

class ColorEditor : public FieldDialog
{
protected:
    explicit ColorEditor(const QString &title);

    /// The last step of building. `nameField` stands behind "色名", `below` under the pages.
    void layOut(QWidget *nameField, bool withUpdate, QWidget *below = nullptr);
    /// A text box for `m_name`.
    QLineEdit *nameBox();
    /// Begins anew with this colour, to which 元に戻す returns.
    void load(const ColorRecord &record, const QString &name);
    bool isEdited() const { return m_draft.record() != ColorDraft(m_opening).record() || m_name != m_openingName; }
    /// Exactly what was loaded while nothing is edited.
    ColorRecord record() const { return isEdited() ? m_draft.record() : m_opening; }
    const ColorRecord &opening() const { return m_opening; }
    QString name() const;

    /// The user has changed something.
    virtual void edited() {}
    /// 更新: what is shown becomes the state to return to.
    virtual void commit() { load(record(), name()); }
    virtual void revert();

    QString m_name;
    QTabWidget *m_pages;

private:
    QWidget *slider(ColorDraft::Value value);
    QWidget *basePage();
    QWidget *reflectionPage();
    void choose();
    void drawSample();

    ColorDraft m_draft;
    ColorRecord m_opening;
    QString m_openingName;
    bool m_byHsv = true, m_checker = true;
    QLabel *m_sample;
};

inline const QString NewColorName = QStringLiteral("新規色");
