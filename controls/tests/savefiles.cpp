#include "controls/savefiledialog.h"

#include <QLineEdit>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(SaveFileDialog, GivesNamesAnEndingAndAsksBeforeItReplaces)
{
    const QTemporaryDir folder;
    QFile(folder.filePath(u"家1.2.png"_s)).open(QFile::WriteOnly);
    const std::pair<QStringList, QString> cases[] = {
        {{u"家"_s}, u"家.png"_s},
        {{u"家.JPEG"_s}, u"家.JPEG"_s},
        {{u"家1.2"_s, u"家1.3"_s}, u"家1.3.png"_s}, // the first exists, and stays
    };
    for (const auto &[names, written] : cases) {
        SaveFileDialog dialog(nullptr, {}, folder.filePath(u"無題.png"_s), {u"PNG (*.png)"_s, u"JPEG (*.jpg)"_s});
        int refused = 0;
        QTimer user;
        user.callOnTimeout([&] {
            if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                question->button(QMessageBox::No)->click();
                ++refused;
            } else if (dialog.isVisible()) {
                dialog.findChild<QLineEdit *>(u"fileNameEdit"_s)->setText(names.value(refused));
                static_cast<QDialog &>(dialog).accept();
            }
        });
        user.start(20);
        EXPECT_EQ(QFileInfo(dialog.ask()).fileName(), written);
    }
}
