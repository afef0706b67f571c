// All windows that the commands open, and those behind their buttons, as they meet who works by keys, on a laptop or
// with large text.

#include "controls/textsize.h"
#include "main/commands/document.h"
#include "main/core/changes.h"
#include "main/core/placement.h"
#include "main/mainwindow/actiontable.h"
#include "main/tests/designer.h"
#include "tests/harness/dialogkeys.h"

namespace
{

/// Its parameter is the size of text. With the larger one the screen is as small as one of 1920 × 1080 at 200 %.
class Dialogs : public Designer, public testing::WithParamInterface<double>
{
protected:
    void SetUp() override
    {
        applyStyle(*qApp);
        scaleWindows(GetParam());
        Designer::SetUp();
        m_looking.callOnTimeout([this] { look(); });
        m_looking.start(5);
    }
    void TearDown() override
    {
        Designer::TearDown();
        scaleWindows(1);
    }

    /// An empty design with one part, whose shape is of this kind.
    void makeDesign(ShapeKind kind)
    {
        if (window->actions()["StopWalkThrough"]->isEnabled())
            choose("StopWalkThrough");
        emit events().cancelViewInputModes();
        FileNew();
        Qmi_AddModel(part = Qmi_CreateChildParts(0), model = Qmi_CreateModel());
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, kind), {.scale = {1000, 1000, 1000}});
        emit events().sceneChanged();
        markDocumentSaved();
        RX_UICTL::ChangeMode(ModeSelect);
    }

    /// False when it cannot be chosen now.
    bool open(const ActionName &name)
    {
        window->actions().show(name, true);
        QAction *command = window->actions()[name];
        if (!command->isEnabled())
            return false;
        m_way = command->text();
        command->trigger();
        EXPECT_TRUE(QTest::qWaitFor([this] { return !look(); }, 20'000)) << name.text.toStdString();
        return true;
    }

    int part = -1, model = -1;
    std::map<std::string, QStringList> amiss; // by the way to the window

private:
    /// Whether a dialog is open. Each one is worked outside this timer, which has to go on for those that it opens.
    bool look()
    {
        bool open = false;
        for (QWidget *other : QApplication::topLevelWidgets()) {
            auto *dialog = qobject_cast<QDialog *>(other);
            if (!dialog || !dialog->isVisible())
                continue;
            open = true;
            const QWidget *modal = QApplication::activeModalWidget();
            if ((modal && modal != dialog) || dialog->property("seen").toBool())
                continue;
            dialog->setProperty("seen", true);
            QTimer::singleShot(0, dialog, [this, dialog] { work(dialog); });
        }
        return open;
    }

    void work(const QPointer<QDialog> dialog)
    {
        const QString former = m_way;
        m_way += u" > "_s + dialog->windowTitle();
        if (!qobject_cast<QFileDialog *>(dialog) && !amiss.contains(m_way.toStdString())) {
            amiss[m_way.toStdString()] = amissInDialog(*dialog);
            for (const QPointer<QAbstractButton> button : dialog->findChildren<QAbstractButton *>())
                if (dialog && button && button->isVisible() && button->isEnabled() && button->text().endsWith(u"..."))
                    button->click();
        }
        m_way = former;
        if (dialog) {
            dialog->setProperty("seen", false);
            dialog->reject();
        }
    }

    QString m_way;
    QTimer m_looking;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(TextSizes, Dialogs, testing::Values(1, 2.2));

TEST_P(Dialogs, EveryWindowIsWorkedByKeysAndFitsTheScreen)
{
    QStringList commands;
    for (const ActionRow &row : actionRows())
        if (QByteArrayView(row.caption).endsWith("..."))
            commands += QString::fromLatin1(row.name);
    commands.removeOne(u"GazouKakouMenu(0)"_s); // another program
    for (const auto &select : std::initializer_list<std::function<void()>>{
             [] {}, [this] { PRT_ALOC::SelectPart(part); }, [this] { PRT_ALOC::SelectShape(model, 0); }})
        commands.removeIf([&](const QString &command) {
            makeDesign(ShapeKind::Box);
            select();
            return open(command);
        });
    for (int kind = int(ShapeKind::Sphere); kind <= int(ShapeKind::Roof); ++kind) {
        makeDesign(ShapeKind(kind));
        PRT_ALOC::SelectShape(model, 0);
        open("EditAttributeSubMenu(0)");
    }
    EXPECT_GT(amiss.size(), 50u);
    for (const auto &[way, faults] : amiss)
        EXPECT_EQ(faults.join(u'\n').toStdString(), "") << way;
}
