/*
 * Shuts the process into one folder by means of Landlock and points its environment there.
 * confineTo asks the kernel for its version, creates a ruleset, prepares the folder, adds the
 * exceptions and restricts the process last. Whatever the ruleset handles is forbidden unless a
 * rule allows it, and a restriction can't be taken back.
 */
#include "tests/random/confinement.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <dlfcn.h>
#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/auxv.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{

// Debian 12's headers end with the second version of Landlock.
struct Ruleset {
    // The kernel reads these by position. An older one accepts the longer struct only while the
    // part it doesn't know is zero, so ports stays 0 before version 4.
    quint64 files, ports;
};
constexpr quint64 Truncate = 1 << 14, BindAndConnect = 3;
constexpr quint64 Read = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;

void allow(int ruleset, const QString &path, quint64 access)
{
    // O_PATH only names the place and needs no right to read it. A path that doesn't exist gets no
    // rule.
    const landlock_path_beneath_attr rule{access, ::open(QFile::encodeName(path).constData(), O_PATH | O_CLOEXEC)};
    if (rule.parent_fd < 0)
        return;
    ::syscall(SYS_landlock_add_rule, ruleset, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
    ::close(rule.parent_fd);
}

void setEnvironment(const QString &home)
{
    for (const char *variable :
         {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR", "TMPDIR"})
        qputenv(variable, QFile::encodeName(home));
    for (const char *variable : {"DISPLAY", "WAYLAND_DISPLAY", "SESSION_MANAGER", "QT_SCALE_FACTOR"})
        qunsetenv(variable);
    // Nothing listens there, so printing and D-Bus find no partner.
    const QByteArray nowhere = QFile::encodeName(home) + "/nowhere";
    qputenv("CUPS_SERVER", nowhere);
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + nowhere);
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=" + nowhere);
    qputenv("QT_NO_GLIB", "1"); // whose loop spins while input has to wait

    QFile screen(home + u"/screen.json"_s);
    if (screen.open(QFile::WriteOnly))
        screen.write(R"({"screens": [{"name": "small", "width": 1366, "height": 768, "logicalDpi": 96}]})");
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + QFile::encodeName(screen.fileName()));
    // A runtime folder has to be open to its owner alone.
    QFile::setPermissions(home, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    QDir::setCurrent(home);
}

} // namespace

bool confineTo(const QString &home, const QStringList &readable)
{
    const long version = ::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    // Without Landlock the call gives -1 and ends here too, before the environment is touched.
    if (version < 2)
        return false;
    // Truncate - 1 sets bits 0 to 13, the rights of version 2; version 3 adds bit 14. A right
    // unknown to the kernel would make the next call fail. No rule allows a port, so all handled
    // ones stay shut.
    const Ruleset handled{(Truncate - 1) | (version >= 3 ? Truncate : 0), version >= 4 ? BindAndConnect : 0};
    const int ruleset = int(::syscall(SYS_landlock_create_ruleset, &handled, sizeof handled, 0));
    setEnvironment(home);

    allow(ruleset, home, handled.files & ~LANDLOCK_ACCESS_FS_EXECUTE);
    allow(ruleset, u"/dev/null"_s, LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_WRITE_FILE);
    for (const QString &folder : readable + u"/usr /etc /proc /sys /var/cache/fontconfig"_s.split(u' '))
        allow(ruleset, folder, Read);
    // The sanitizers need one program to name the functions of a report, and that needs the loader.
    Dl_info loader{};
    ::dladdr(reinterpret_cast<void *>(::getauxval(AT_BASE)), &loader);
    for (const QString &program :
         {QStandardPaths::findExecutable(u"llvm-symbolizer"_s), QFile::decodeName(loader.dli_fname)})
        allow(ruleset, program, LANDLOCK_ACCESS_FS_EXECUTE);

    // The order matters: without the promise of no new privileges the kernel refuses to restrict
    // an ordinary process.
    const bool confined =
        ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && ::syscall(SYS_landlock_restrict_self, ruleset, 0) == 0;
    ::close(ruleset);
    return confined;
}
