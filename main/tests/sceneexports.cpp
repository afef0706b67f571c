#include "HostUtil/cad/dxffile.h"
#include "main/tests/designer.h"
#include "platform/filecontent.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>

namespace
{
class SceneExports : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        addBox({});
        RX_UICTL::ChangeMode(ModeView);
    }
    /// Runs a command that this edition hides; each file dialog gets the name "家".
    void runHidden(const char *command)
    {
        window->actions().show(command, true);
        QTimer user;
        user.callOnTimeout([this] {
            if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget())) {
                if (qobject_cast<QFileDialog *>(dialog))
                    dialog->findChild<QLineEdit *>(u"fileNameEdit"_s)->setText(folder.filePath(u"家"_s));
                dialog->accept();
            }
        });
        user.start(1);
        choose(command);
    }
    QByteArray written(const QString &name) const { return contentOf(folder.filePath(name)); }
    QTemporaryDir folder;
};

TEST_F(SceneExports, ThePlanOfABoxIsFourLinesInACadFile)
{
    runHidden("ExportDataMenu(3)");
    CDxfFile drawing;
    ASSERT_EQ(drawing.ParseDxf(written(u"家.dxf"_s)), CadLoadResult::Read);
    EXPECT_EQ(drawing.GetEntities().size(), 4);
}

TEST_F(SceneExports, TheSceneForTheRayTracerIsWrittenUnderTheChosenName)
{
    runHidden("ExportDataMenu(2)");
    EXPECT_FALSE(written(u"家.rxb"_s).isEmpty());
}
} // namespace
