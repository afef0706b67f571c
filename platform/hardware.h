#pragma once
// The devices of the machine, as the kernel tells them.

#include <QList>
#include <QString>
#include <optional>

struct PciDevice {
    QString address, maker, name; // numbers where the system's list of names lacks them
    QString driver, driverVersion;
    bool isDisplay = false;
    std::optional<qint64> videoMemory; // bytes; few drivers tell it
};

/// The graphics chip that the machine started with comes first. `root` is put before all paths.
QList<PciDevice> pciDevices(const QString &root = {});

/// The content of a small file below /proc or /sys, without blanks around it.
QString kernelText(const QString &path);
