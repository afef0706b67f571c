#include "main/views/background.h"

#include "HostUtil/scenerecords.h"
#include "engine/materials.h"
#include "engine/pictures.h"
#include "formats/filekinds.h"
#include "main/core/changes.h"
#include "main/foundation/events.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/usersettings.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace
{

// Settings keep a colour as 0xBBGGRR.
QColor fromStored(int value) { return value < 0 ? QColor() : QColor(value & 255, value >> 8 & 255, value >> 16 & 255); }
int toStored(const QColor &colour)
{
    return colour.isValid() ? colour.red() | colour.green() << 8 | colour.blue() << 16 : -1;
}

std::optional<BackgroundInfo> LoadBackSettings(Branch branch)
{
    const int type = storedNumber("Environment", "BGType", branch).value_or(-1);
    const int colour = storedNumber("Environment", "BGColor", branch).value_or(-1);
    const QString path = storedText("Environment", "BGImage", branch);
    if (type == BackgroundInfo::Picture ? !QFileInfo(path).isFile() : type != BackgroundInfo::Colour || colour < 0)
        return {};
    return BackgroundInfo{BackgroundInfo::Type(type), fromStored(colour), path};
}

/// A design may bring its picture in the extension block only, or only name its file.
void findPictureOfDesign()
{
    if (Qmi_GetBackInfo().kind == BackInfo::Picture && Qmi_GetBackImageSize().isValid())
        return;
    const NoChange bookkeeping;
    BackgroundInfo named = Bak_Image::current();
    named.path = named.type == BackgroundInfo::Picture ? findFile(named.path) : QString();
    if (!Bak_Image::LoadExtBackImage() && !named.path.isEmpty())
        Bak_Image::Bak_SetBackData(named, false);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("BackImageMenu", [&window] { BackImageSelect(&window); });
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window,
                     [] { Bak_Image::Bak_SetBackData(Bak_Image::InitBackSettings()); });
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, findPictureOfDesign);
});

} // namespace

BackgroundInfo Bak_Image::current()
{
    const BackInfo info = Qmi_GetBackInfo();
    const bool picture = info.kind == BackInfo::Picture && info.path != u"NONAME.BMP";
    return {picture ? BackgroundInfo::Picture : BackgroundInfo::Colour, Qmi_GetBackColor(PanePerspective),
            picture ? GetOriginalImageName(info.path) : QString(), BackgroundInfo::Fit(std::clamp(info.fit, 0, 3))};
}

bool Bak_Image::Bak_SetBackData(const BackgroundInfo &background, bool storeInModel)
{
    const QString &path = background.path;
    const bool picture = background.type == BackgroundInfo::Picture && !path.isEmpty();
    if (picture && readPicture(path).isNull()) {
        DBG_UTIL::PutLog(u"Bak_SetBackData:"_s + path +
                         (QFileInfo(path).isFile() ? u" の変換エラー"_s : u" アクセスエラー"_s));
        return false;
    }
    const bool kept = picture && fileKind(path) == FileBackground;
    if (storeInModel && !(kept && SetExtendBackImage(path))) {
        if (kept)
            DBG_UTIL::PutLog(u"Bak_SetExtBackImage:"_s + path + u" をモデルに保存できません"_s);
        ClearExtendBackImage();
    }
    if (picture && Qmi_SetBackImage(path) == 0) {
        Qmi_SetBackInfo({BackInfo::Picture, kept ? BackgroundInfo::KeptInModel : background.fit, path});
    } else {
        Qmi_ClearBackImage();
        Qmi_SetBackInfo({});
    }
    if (background.colour.isValid())
        Qmi_SetBackColor(PanePerspective, background.colour);
    return true;
}

bool Bak_Image::LoadExtBackImage()
{
    const QString folder = workFolder(), path = folder.isEmpty() ? folder : GetExtendBackImage(folder);
    return !path.isEmpty() && Bak_SetBackData({BackgroundInfo::Picture, {}, path, BackgroundInfo::KeptInModel}, false);
}

QString Bak_Image::GetOriginalImageName(QString name)
{
    for (const QString &ending : {u"qbp"_s, u"jpg"_s})
        if (const QString converted = u"_%1_.bmp"_s.arg(ending); name.endsWith(converted))
            return name.chopped(converted.size()) + u'.' + ending;
    return name;
}

BackgroundInfo Bak_Image::InitBackSettings()
{
    if (const auto own = LoadBackSettings(Branch::User))
        return *own;
    const auto installed = LoadBackSettings(Branch::Machine);
    if (installed)
        SaveBackSettings(*installed);
    return installed.value_or(BackgroundInfo{BackgroundInfo::Colour, QColor(150, 200, 255), {}});
}

void Bak_Image::SaveBackSettings(const BackgroundInfo &background)
{
    const SettingsTogether together;
    setSetting("Environment", "BGType", background.type);
    setSetting("Environment", "BGImage", background.path);
    setSetting("Environment", "BGColor", toStored(background.colour));
}
