#include "platform/hardware.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
/// The list has a line "vvvv  Maker", and below it lines "\tdddd  Device".
void findNames(PciDevice &device, const QByteArray &list)
{
    const auto restOfLine = [&list](qsizetype at) {
        return QString::fromUtf8(list.mid(at, list.indexOf('\n', at) - at));
    };
    qsizetype line = list.indexOf('\n' + device.maker.toLatin1() + "  ");
    if (line < 0)
        return;
    device.maker = restOfLine(line + 7);
    const QByteArray wanted = "\n\t" + device.name.toLatin1() + "  ";
    while ((line = list.indexOf('\n', line + 1)) > 0 && line + 1 < list.size() &&
           (list[line + 1] == '\t' || list[line + 1] == '#')) {
        if (QByteArrayView(list).sliced(line).startsWith(wanted)) {
            device.name = restOfLine(line + wanted.size());
            return;
        }
    }
}

QByteArray listOfNames(const QString &root)
{
    for (const auto path : {"/usr/share/misc/pci.ids"_L1, "/usr/share/hwdata/pci.ids"_L1})
        if (QFile file(root + path); file.open(QFile::ReadOnly))
            return file.readAll();
    return {};
}
} // namespace

QString kernelText(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()).trimmed() : QString();
}

QList<PciDevice> pciDevices(const QString &root)
{
    const QByteArray names = listOfNames(root);
    const QDir bus(root + u"/sys/bus/pci/devices"_s);
    QList<PciDevice> devices;
    for (const QString &address : bus.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
        const QString folder = bus.filePath(address) + u'/';
        const auto value = [&folder](const char *name) { return kernelText(folder + QLatin1StringView(name)); };
        PciDevice device;
        device.address = address;
        device.maker = value("vendor").mid(2);
        device.name = value("device").mid(2);
        findNames(device, names);
        device.driver = QFileInfo(QFile::symLinkTarget(folder + u"driver"_s)).fileName();
        device.driverVersion = value("driver/module/version");
        device.isDisplay = value("class").startsWith("0x03"_L1);
        if (const qint64 bytes = value("mem_info_vram_total").toLongLong(); bytes > 0)
            device.videoMemory = bytes;
        devices.insert(value("boot_vga") == "1"_L1 ? 0 : devices.size(), device);
    }
    return devices;
}
