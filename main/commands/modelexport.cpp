#include "main/commands/modelexport.h"

#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/lumadecor.h"
#include "main/core/wholedesign.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/render/externaljob.h"
#include "main/views/actionview.h"
#include "main/views/diruvaviews.h"
#include "main/views/viewlist.h"

#include "engine/engineaside.h"
#include "engine/panelook.h"
#include "engine/scene.h"

#include <QFileInfo>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{
const QString Subject = u"データの書き出し"_s;

void registerNamedViews()
{
    const WholeDesignShown whole;
    const auto add = [&](const QString &name) {
        Camera camera = cameraOf();
        camera.view.name = name;
        if (const int view = Qmi_CreateView(RegisteredViews); view >= 0)
            setRegisteredCamera(view, camera);
    };
    add({});
    add(CurrentViewName);
    const std::vector<ViewEntry> entries = fixedViewEntries(); // from `SavedView` on, the sides by the naming mode
    for (int id = FromAbove; id <= DiagonalRight; ++id) {
        const bool byCompass = g_DirectionMode == CompassNames && id >= FromFront && id <= FromRight;
        Mai_FixedViewChange(FixedViewId(byCompass ? id - FromFront + FromEast : id));
        add(QString(entries[id - SavedView].name).remove(u' '));
    }
    g_DiruvaViews.CreateViews();
    for (const ViewName &view : Qmi_GetViewNames(RegisteredViews))
        Qmi_SpanPicture(RegisteredViews, view.index);
}

bool saveWithPoses(const QString &path)
{
    const EngineAside copy;
    const UnfinishedWork forTheCopy;
    ActionView::ApplyActionViewOffsets();
    return Mai_SaveTempRxmFile(path);
}

void convert(MainWindow &window, const QString &converter, bool (*save)(const QString &), const QStringList &options)
{
    const QString program = programForJob(window, converter, Subject);
    if (program.isEmpty())
        return;
    RX_MAIN::CloseAllToolWindows();
    const QString name = QFileInfo(suggestedPath()).completeBaseName(), folder = workFolder(),
                  copy = folder + u'/' + (name.isEmpty() ? u"無題"_s : name) + u".q3d"_s;
    if (folder.isEmpty() || QFileInfo(copy) == QFileInfo(g_DocumentPath) || !save(copy)) {
        QMessageBox::warning(&window, Subject,
                             u"作業ファイルを作成できませんでした。\nディスクの空き容量を確認してください。"_s);
        return;
    }
    RunExternalJob(window, {ConverterJob, Subject, program, QStringList{copy} + options, false},
                   [copy](bool) { QFile::remove(copy); });
}

QString idOf(MainWindow &window) { return QString::number(window.winId()); }

void ExportKml(MainWindow &window) { convert(window, u"Google Earth/q3d2kml"_s, saveWithPoses, {idOf(window)}); }

void ExportDxf3D(MainWindow &window) { convert(window, u"q3d2dxf"_s, saveWithPoses, {idOf(window)}); }

void ExportVrml(MainWindow &window) { convert(window, u"q3d2vrml"_s, saveWithNamedViews, {idOf(window)}); }

void ExportDae(MainWindow &window)
{
    convert(window, u"Q3D2DAE/DAELauncher"_s, saveWithNamedViews,
            {idOf(window), u"/DIR"_s, QString::number(GetDirection(), 'g', 15), u"-R"_s,
             u"Software\\QUILLMAR\\3D Domiva Designer VE 4"_s});
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("WriteVRMLMenu", [&window] { ExportVrml(window); });
    actions.on("ExportDataMenu(4)", [&window] { ExportDxf3D(window); });
    actions.on("ExportDataMenu(6)", [&window] { ExportDae(window); });
    actions.on("ExportDataMenu(7)", [&window] { ExportKml(window); });
});
} // namespace

bool saveWithNamedViews(const QString &path)
{
    const EngineAside copy;
    registerNamedViews();
    const bool saved = saveWithPoses(path);
    g_DiruvaViews.DeleteViews();
    return saved;
}

void exportToLumadecor(MainWindow &window)
{
    Export3DLMInfo lumadecor;
    lumadecor.Update();
    if (lumadecor.ExportEnabled())
        convert(window, Export3DLMInfo::Converter, saveWithPoses, {});
}
