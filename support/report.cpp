/*
 * Builds the text report about the computer that goes with an inquiry. Five helpers each return
 * lines for one topic, namely machine, installation, drawing, devices and desktop, and
 * FormatSystemReport joins them in that order. Values come from kernel files, Qt, stored settings
 * and the desktop's tools. Much of what can't be found out is replaced by a word for unknown, a 0
 * or an empty value, so one gap doesn't stop the report.
 */
#include "support/report.h"

#include "platform/folders.h"
#include "platform/hardware.h"
#include "platform/system.h"
#include "platform/usersettings.h"
#include "support/association.h"

#include <QPrinterInfo>
#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
QString place(QStandardPaths::StandardLocation location) { return QStandardPaths::writableLocation(location); }

QString orUnknown(const QString &text) { return text.isEmpty() ? u"不明"_s : text; }

/// The value of a line "name: value".
QString field(const QString &text, const QString &name)
{
    // Searches line by line and takes the first match, so "model name" in /proc/cpuinfo gives the
    // first processor. The name goes into the pattern as it is and must not contain characters
    // with a meaning there. No match gives an empty text.
    return QRegularExpression(u"(?m)^%1\\s*:\\s*(.*)$"_s.arg(name)).match(text).captured(1);
}

QStringList machineLines()
{
    QStringList lines{u"OS： %1 (Linux %2)"_s.arg(QSysInfo::prettyProductName(), QSysInfo::kernelVersion()),
                      u"システムの種類： %1 ビット オペレーティング システム"_s.arg(QSysInfo::WordSize),
                      u"デスクトップ： %1 (%2)"_s.arg(orUnknown(qEnvironmentVariable("XDG_CURRENT_DESKTOP")),
                                                      QGuiApplication::platformName())};
    for (const auto &[label, file] :
         {std::pair{u"端末製造元: "_s, "sys_vendor"_L1}, {u"端末型番: "_s, "product_name"_L1}})
        if (const QString text = kernelText(u"/sys/class/dmi/id/"_s + file); !text.isEmpty())
            lines += label + text;
    lines += u"CPU： %1 (%2 スレッド)"_s.arg(orUnknown(field(kernelText(u"/proc/cpuinfo"_s), u"model name"_s)))
                 .arg(QThread::idealThreadCount());

    const QString memory = kernelText(u"/proc/meminfo"_s);
    // The kernel writes "MemTotal: 16384000 kB"; the first word divided by 1024 gives 16000 MB. A
    // missing line counts as 0.
    const auto megabytes = [&memory](const QString &name) {
        return field(memory, name).section(u' ', 0, 0).toLongLong() / 1024;
    };
    // Virtual memory is reported as main memory plus swap, for the total as well as for the free
    // part.
    const qint64 total = megabytes(u"MemTotal"_s), free = megabytes(u"MemAvailable"_s);
    return lines << u"搭載メモリ： %1 MB"_s.arg(total) << u"物理メモリの空き： %1 MB"_s.arg(free)
                 << u"仮想メモリの搭載量： %1 MB"_s.arg(total + megabytes(u"SwapTotal"_s))
                 << u"仮想メモリの空き： %1 MB"_s.arg(free + megabytes(u"SwapFree"_s))
                 << u"ユーザー権限： "_s + (AdministratorLocal() ? u"Administrator権限"_s : u"制限ユーザー"_s);
}

QString DriveTypeName(const QStorageInfo &drive)
{
    // The file system decides first, then the mount point, then the device. A network share
    // mounted under /media is therefore reported as network, not as removable.
    if (!drive.isValid())
        return u"不明"_s;
    // Each pattern must match the whole name: "nfs4" is a network drive, but "devtmpfs" doesn't
    // pass for the RAM disk "tmpfs".
    static const std::pair<QString, QString> kinds[]{
        {u"nfs.*|cifs|smb.*|9p|fuse\\.(sshfs|gvfs.*)"_s, u"ネットワーク"_s},
        {u"iso9660|udf"_s, u"CD-ROM"_s},
        {u"tmpfs|ramfs"_s, u"RAMディスク"_s}};
    for (const auto &[systems, name] : kinds)
        if (QRegularExpression(u"^(%1)$"_s.arg(systems)).match(QString::fromLatin1(drive.fileSystemType())).hasMatch())
            return name;
    if (drive.rootPath().startsWith("/media/"_L1) || drive.rootPath().startsWith("/run/media/"_L1))
        return u"リムーバブル"_s;
    return drive.device().startsWith("/dev/") ? u"固定"_s : u"その他"_s;
}

// Qt gives -1 when the size is unknown, which becomes 0 here. The shift divides by 1048576, so
// 5368709120 bytes are 5120 MB.
qint64 freeMegabytes(const QStorageInfo &drive) { return std::max<qint64>(0, drive.bytesAvailable()) >> 20; }

QString driveLine(const QString &name, const QStorageInfo &drive)
{
    return u"%1ドライブの種類： %2、空き容量:%3 MB"_s.arg(name, DriveTypeName(drive)).arg(freeMegabytes(drive));
}

QString folderLine(const QString &label, const QString &folder)
{
    if (QFileInfo(folder).isDir())
        return label + u"： "_s + QFileInfo(folder).canonicalFilePath();
    // The second line is indented with full-width spaces to stand under the bracket: a label of 7
    // characters gets 8, one of them for the colon.
    return u"%1： [%2]へ\n%3インストールされましたが、現在、このフォルダがありません。"_s.arg(
        label, folder, QString(label.size() + 1, u'　'));
}

// The folder stored at installation wins; without one, the place the running program uses is
// taken.
QString installedFolder(const QString &name, const QString &otherwise)
{
    const QString folder = installedText("Directories", name);
    return folder.isEmpty() ? otherwise : folder;
}

QStringList installationLines()
{
    const QString install = installedFolder(u"InstallDir"_s, programFolder());
    const QString data = installedFolder(u"CommonDataDir"_s, userDataFolder());
    const QString documents = place(QStandardPaths::DocumentsLocation), temporary = QDir::tempPath();
    QStringList lines{u"インストール情報： "_s + (findProgram(u"3dkvVE4"_s).isEmpty() ? u"なし"_s : u"あり"_s),
                      u"製品バージョン： "_s + storedText("VersionInfo", "CurrentVersion", Branch::Machine),
                      folderLine(u"インストールフォルダ"_s, install), folderLine(u"データフォルダ"_s, data)};
    // The system drive gets its own line only when the program lies elsewhere; otherwise the
    // installation line already describes it.
    if (!QStorageInfo(install).isRoot())
        lines += driveLine(u"システム"_s, QStorageInfo::root());
    return lines << driveLine(u"インストール"_s, QStorageInfo(install)) << driveLine(u"データ"_s, QStorageInfo(data))
                 << u"マイドキュメントフォルダ： "_s + documents << u"COMMON_DOCUMENTS : "_s + data << folderTest(data)
                 << u"テンポラリフォルダー : %1,  空き容量:%2 MB"_s.arg(temporary).arg(
                        freeMegabytes(QStorageInfo(temporary)))
                 << folderTest(temporary + u"/dummydir"_s) << u"PERSONAL : "_s + documents
                 << u"COMMON_APPDATA : "_s + dataFolder() << u"LOCAL_APPDATA : "_s + userDataFolder();
}

QStringList drawingLines()
{
    const QScreen &screen = *QGuiApplication::primaryScreen();
    // Scaling is counted in: 96 dots at a ratio of 1.5 are 144, a large font. Exactly 96 is the
    // normal size.
    const int dots = qRound(screen.logicalDotsPerInchY() * screen.devicePixelRatio());
    const QString size = dots == 96 ? u"普通の"_s : dots < 96 ? u"小さい"_s : u"大きい"_s;
    // A setting that was never stored is reported as 0.
    const auto setting = [](const QString &name) { return storedNumber("Environment", name).value_or(0); };
    return {u"画面フォントサイズ： %1 (%2フォント)"_s.arg(dots).arg(size),
            u"色ビット数： %1ビット"_s.arg(screen.depth()),
            u"グラフィックスライブラリ： CPU 描画 (グラフィックスチップは使用しません)"_s,
            u"ShadowMapResolutionLv： %1"_s.arg(setting(u"ShadowMapResolutionLv"_s)),
            u"ShadingMethod %1"_s.arg(setting(u"ShadingMethod"_s)),
            u"PerspectiveViewAntialiasLv %1"_s.arg(setting(u"PerspectiveViewAntialiasLv"_s))};
}

QStringList deviceLines()
{
    QStringList lines, all;
    int chips = 0;
    // One pass fills two lists: every device goes into the full list, and display chips also get
    // detailed lines at the front. The name is added first because the chip's line reads it back
    // as the last entry.
    for (const PciDevice &device : pciDevices()) {
        all += device.maker + u' ' + device.name;
        if (!device.isDisplay)
            continue;
        // Drivers that come with the kernel often have no version of their own, so the kernel's
        // stands in.
        const QString version = device.driverVersion.isEmpty() ? QSysInfo::kernelVersion() : device.driverVersion;
        lines << u"GPU %1個目 %2"_s.arg(++chips).arg(device.address) << u" グラフィックスチップ： "_s + all.last()
              << u" ビデオメモリ： "_s +
                     (device.videoMemory ? u"%1 MB"_s.arg(*device.videoMemory >> 20) : u"取得不能"_s)
              << u" グラフィックスドライバ： %1 (%2)"_s.arg(orUnknown(device.driver), version);
    }
    lines << u"-------- SystemDevices ------"_s << all << u"-------- SystemDevices ここまで ------"_s;

    const QList<QScreen *> screens = QGuiApplication::screens();
    lines += u"ディスプレイ数： %1"_s.arg(screens.size());
    // Displays are counted from 0, while the chips above start at 1.
    for (int number = 0; const QScreen *screen : screens) {
        const QRect area = screen->geometry();
        const QStringList names{screen->name(), screen->manufacturer(), screen->model()};
        lines << u"ディスプレイ %1 デバイス名： %2"_s.arg(number++).arg(names.join(u' ').trimmed())
              << u"    位置[%1,%2,%3,%4]"_s.arg(area.x()).arg(area.y()).arg(area.right() + 1).arg(area.bottom() + 1);
    }
    return lines;
}

QString DefaultPrinterText()
{
    const QPrinterInfo printer = QPrinterInfo::defaultPrinter();
    return printer.isNull() ? QString()
                            : u"%1 on %2 (%3)"_s.arg(printer.printerName(), printer.location(), printer.makeAndModel());
}

QStringList desktopLines()
{
    // Asks the desktop anew for each type, which starts a process and waits for its answer.
    const auto association = [](const QString &type) {
        const QString program = AssociatedProgram(type);
        return program.isEmpty() ? u"拡張子の関連付けが見つかりません"_s : program;
    };
    return {u"言語： %1 (%2)"_s.arg(QLocale::system().nativeLanguageName(), QLocale::system().name()),
            u"プリンタ： "_s + DefaultPrinterText(),
            u".q3dの関連付け： "_s + association(DesignType),
            u".urlの関連付け： "_s + association(u"x-scheme-handler/https"_s),
            u"データセンターの登録メールアドレス : "_s + storedText("DCInfo", "User"),
            u"レンダリングサービスの登録メールアドレス : "_s +
                storedText(R"(Rendering Service\QiRender\RenderInfo)", "User"),
            u"インストール日時 : "_s + storedText("Updater", "RegistTime", Branch::Machine)};
}
} // namespace

// Tries the folder out instead of reading its permissions. A missing one is created and removed
// again at once; its parent must exist, as mkdir makes one level only.
QString folderTest(const QString &path)
{
    if (!QFileInfo(path).isDir())
        return path + (QDir().mkdir(path) && QDir().rmdir(path) ? u"の作成可"_s : u"の作成不可!"_s);
    // The temporary file gets a unique name, so it can't hit an existing file, and is deleted when
    // it goes out of scope. Flushing hands the four bytes to the system, so a full disk shows up
    // here instead of passing unnoticed in the buffer.
    QTemporaryFile file(path + u"/dummy-XXXXXX"_s);
    return path + (file.open() && file.write("test") == 4 && file.flush() ? u"の書き込み可"_s : u"の書き込み不可!"_s);
}

// Needs a running GUI application, since the helpers ask it for screens and platform. It also
// waits for outside tools and writes test files, so it isn't a quick call.
QString FormatSystemReport()
{
    return (machineLines() + installationLines() + drawingLines() + deviceLines() + desktopLines()).join(u'\n');
}
