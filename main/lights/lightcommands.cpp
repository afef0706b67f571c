#include "main/lights/lightcommands.h"

#include "controls/savefiledialog.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/lights/lamps.h"
#include "main/lights/presets.h"
#include "main/views/smalldialog.h"
#include "platform/library.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace LIT_MAIN
{
namespace
{

const QString Filter = u"光源設定記録ファイル (*.qlt *.QLT)"_s;

QString lightFolder()
{
    const QString folder = libraryFolder() + u"/Light"_s;
    QDir().mkpath(folder);
    return folder;
}

/// Empty when cancelled.
QString askName(QWidget *owner, const QString &title, const QString &caption, const QString &proposal)
{
    auto *name = new QLineEdit(proposal);
    name->selectAll();
    SmallDialog dialog(owner, title, {new QLabel(caption), name}, u"OK"_s);
    dialog.setObjectName(u"Lit_NewForm"_s);
    while (dialog.exec() == QDialog::Accepted) {
        if (!name->text().isEmpty())
            return name->text();
        QMessageBox::warning(owner, u"エラー"_s, u"光源名を入力してください"_s);
    }
    return {};
}

void keepAndShow(UndoRecord &record)
{
    record.keep();
    emit events().sceneChanged();
    RX_MAIN::RedrawAllPanes();
}

} // namespace

int addLight(QWidget *owner)
{
    const QString name = askName(owner, u"新規作成"_s, u"新規光源名："_s, u"新規光源"_s);
    if (name.isEmpty())
        return -1;
    UndoRecord record(QME_UNDO_LIGHT_SET, u"光源パレット(追加)"_s);
    const int light = CreateNewLight(name);
    keepAndShow(record);
    return light;
}

bool canRemove(int light) { return light > 0 && !isProtected(light) && Qmi_GetLightParts(light) < 0; }

void renameLight(QWidget *owner, int light)
{
    const QString name = askName(owner, u"名称変更"_s, u"光源名："_s, Qmi_GetLightName(light));
    if (name.isEmpty() || name == Qmi_GetLightName(light))
        return;
    UndoRecord record(QME_UNDO_ONE_LIGHT, u"光源パレット(更新)"_s);
    Qmi_SetLightName(light, name);
    keepAndShow(record);
}

void deleteLight(QWidget *owner, int light)
{
    if (QMessageBox::warning(owner, u"光源の削除"_s, u"この光源を削除します。よろしいですか。"_s,
                             QMessageBox::Ok | QMessageBox::Cancel, QMessageBox::Cancel) != QMessageBox::Ok)
        return;
    UndoRecord record(QME_UNDO_LIGHT_SET, u"光源パレット(削除)"_s);
    Qmi_DelLight(light);
    keepAndShow(record);
}

void switchLights(std::span<const int> lights, bool on)
{
    UndoRecord record(QME_UNDO_ONE_LIGHT, u"光源パレット(点灯／消灯)"_s);
    for (const int light : lights)
        SetLightSwitch(light, on);
    record.keep();
    emit lightEvents().edited();
    RX_MAIN::RedrawAllPanes();
}

bool hasLightFiles() { return !QDir(lightFolder()).entryList({u"*.qlt"_s}, QDir::Files).isEmpty(); }

void loadLights(QWidget *owner)
{
    const QString path = QFileDialog::getOpenFileName(owner, u"光源設定の読み込み"_s, lightFolder(), Filter);
    if (path.isEmpty())
        return;
    UndoRecord record(QME_UNDO_LIGHT_SET, u"光源パレット(読込)"_s);
    if (Qmi_LoadLightFile(path) < 0) {
        record.cancel();
        QMessageBox::warning(owner, u"エラー"_s, u"光源設定を読み込めません。光源は変更されていません。\n"_s + path);
        return;
    }
    ScenePreset::forgetKept();
    emit lightEvents().sunEdited();
    keepAndShow(record);
}

void saveLights(QWidget *owner)
{
    const QString path = SaveFileDialog(owner, u"光源設定の登録"_s, lightFolder() + u"/ユーザー.qlt"_s,
                                        {u"光源設定記録ファイル (*.qlt)"_s})
                             .ask();
    if (!path.isEmpty() && Qmi_SaveLightFile(path) < 0)
        QMessageBox::warning(owner, u"エラー"_s, u"光源設定を保存できません。\n"_s + path);
}

} // namespace LIT_MAIN
