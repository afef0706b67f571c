#include "platform/overwriting.h"

#include "platform/descriptor.h"
#include "platform/filelock.h"
#include "platform/folders.h"

#include <QDir>
#include <cerrno>
#include <sys/stat.h>
#include <vector>

using namespace Qt::StringLiterals;

namespace
{
const QByteArray Mark = "このファイルは保存の途中です。全体はこちらにあります: ";
constexpr int WaitForOthers = 5000; // milliseconds

QByteArray nameIn(const QByteArray &path) { return path.mid(path.lastIndexOf('/') + 1); }

/// A link to each file that is being overwritten, by the name of its copy.
QByteArray noteOf(const QByteArray &copy) { return folderOfCopies() + "of" + nameIn(copy); }

bool copyPart(int from, int to, off_t start, off_t end)
{
    std::vector<char> bytes(size_t(std::min<off_t>(std::max<off_t>(end - start, 0), 1 << 20)));
    while (start < end) {
        const ssize_t count = ::pread(from, bytes.data(), std::min<size_t>(bytes.size(), size_t(end - start)), start);
        if (count <= 0)
            return false;
        for (ssize_t done = 0; done < count;) {
            const ssize_t step = ::pwrite(to, bytes.data() + done, size_t(count - done), start + done);
            if (step < 0 && errno != EINTR)
                return false;
            done += std::max<ssize_t>(step, 0);
        }
        start += count;
    }
    return true;
}

/// The copy that the file's first line names; empty for a whole file. Only a name counts, never a path: a file from
/// outside could name any other one of the user's.
QByteArray copyNamedIn(const QByteArray &path)
{
    const Descriptor file(::open(path.constData(), O_RDONLY | O_CLOEXEC));
    QByteArray start(Mark.size() + PATH_MAX, '\0');
    start.truncate(std::max<ssize_t>(::pread(file, start.data(), size_t(start.size()), 0), 0));
    if (!start.startsWith(Mark) || !start.contains('\n'))
        return {};
    const QByteArray name = nameIn(start.left(start.indexOf('\n')));
    struct stat found;
    for (const QByteArray &folder : {folderOf(path), folderOfCopies()})
        if (const QByteArray copy = folder + name;
            name.startsWith(".~") && ::lstat(copy.constData(), &found) == 0 && S_ISREG(found.st_mode))
            return copy;
    return {};
}

/// Most file systems can tell beforehand that the disk is too full.
bool makeRoom(int file, off_t size)
{
    return size == 0 || ::fallocate(file, FALLOC_FL_KEEP_SIZE, 0, size) == 0 || errno == EOPNOTSUPP || errno == ENOSYS;
}

enum class Written { Nothing, Part, Whole };

Written write(const QByteArray &path, const QByteArray &copy)
{
    const Descriptor from(::open(copy.constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW));
    const Descriptor to(::open(path.constData(), O_WRONLY | O_CLOEXEC));
    struct stat content;
    if (from < 0 || to < 0 || ::fstat(from, &content) != 0 || !makeRoom(to, content.st_size))
        return Written::Nothing;
    const QByteArray mark = Mark + QByteArray(copy).replace('\n', ' ') + '\n'; // only the name counts
    const off_t size = content.st_size, head = mark.size();
    const bool done = ::pwrite(to, mark.constData(), size_t(head), 0) == head && ::fsync(to) == 0 &&
                      copyPart(from, to, head, size) && ::ftruncate(to, std::max(head, size)) == 0 &&
                      ::fsync(to) == 0 && copyPart(from, to, 0, std::min(head, size)) && ::ftruncate(to, size) == 0 &&
                      ::fsync(to) == 0;
    return done ? Written::Whole : Written::Part;
}

void forget(const QByteArray &copy)
{
    ::unlink(copy.constData());
    ::unlink(noteOf(copy).constData());
}
} // namespace

QByteArray folderOfCopies()
{
    const QString folder = userDataFolder() + u"/Unfinished"_s;
    privateFolder(folder); // where that fails, nothing can be opened in it
    return QFile::encodeName(folder) + '/';
}

bool overwriteFile(const QByteArray &path, const QByteArray &copy)
{
    Written written = Written::Nothing;
    if (const FileLock turn(QFile::decodeName(path), WaitForOthers); turn) {
        // Without the note, in a full home, the file is still mended when it is opened.
        (void)!::symlink(path.constData(), noteOf(copy).constData());
        flushFolder(folderOf(copy));
        written = write(path, copy);
    }
    const int fault = errno;
    if (written != Written::Part)
        forget(copy);
    errno = fault;
    return written == Written::Whole;
}

QString wholeVersionOf(const QString &path)
{
    const QByteArray name = QFile::encodeName(QFileInfo(path).canonicalFilePath());
    if (name.isEmpty() || copyNamedIn(name).isEmpty())
        return path;
    const FileLock turn(path);
    const QByteArray copy = copyNamedIn(name); // another program may have come to its end meanwhile
    if (copy.isEmpty())
        return path;
    if (!turn || write(name, copy) != Written::Whole)
        return QFile::decodeName(copy);
    forget(copy);
    return path;
}

void finishOverwriting()
{
    const QDir notes(QFile::decodeName(folderOfCopies()));
    for (const QFileInfo &note : notes.entryInfoList({u"of.~*"_s}, QDir::Files | QDir::System | QDir::Hidden)) {
        const QString path = note.symLinkTarget();
        if (!QFileInfo::exists(path)) // perhaps on a disk that isn't there now
            continue;
        wholeVersionOf(path);
        const QByteArray name = QFile::encodeName(path), copy = nameIn(QFile::encodeName(note.filePath())).mid(2);
        if (const FileLock turn(path); turn && copyNamedIn(name).isEmpty()) {
            ::unlink((folderOf(name) + copy).constData());
            forget(folderOfCopies() + copy);
        }
    }
}
