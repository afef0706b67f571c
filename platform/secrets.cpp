/*
 * Turns a text into one that can be stored, and back again, with a 32-byte key from a file in the
 * user's private folder. Scrambling pads the UTF-8 bytes, masks them with a stream made from the
 * key and a fresh nonce, and adds a seal; nonce, masked bytes and seal go out together as Base64.
 * Unscrambling compares the seal before it unmasks anything.
 */
#include "platform/secrets.h"

#include "platform/filelock.h"
#include "platform/files.h"
#include "platform/folders.h"

#include <QFile>
#include <QMessageAuthenticationCode>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace
{
constexpr int KeyLength = 32, NonceLength = 12, SealLength = 12;
constexpr auto Alphabet = QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals;

QByteArray randomBytes(int count)
{
    QByteArray bytes(count, '\0');
    for (char &byte : bytes)
        byte = char(QRandomGenerator::system()->generate());
    return bytes;
}

QByteArray userKey()
{
    const QString folder = privateFolder(configFolder() + u"/private"_s);
    if (folder.isEmpty())
        return {};
    QFile file(folder + u"/key"_s);
    // Any other size means that there is no usable key yet. It is checked again under the lock,
    // because a key stored meanwhile by another program must stay: what was sealed with it could
    // not be read with a new one.
    if (file.size() != KeyLength) {
        const FileLock lock(folder + u"/key.lock"_s, 2000); // another program may be making it
        if (file.size() != KeyLength && replaceFile(file.fileName(), randomBytes(KeyLength)) == WriteResult::Done)
            file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    }
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray digest(const QByteArray &message, const QByteArray &key)
{
    return QMessageAuthenticationCode::hash(message, key, QCryptographicHash::Sha256);
}

/// HMAC-SHA-256 in counter mode; the same call enciphers and deciphers.
QByteArray masked(QByteArray bytes, const QByteArray &nonce, const QByteArray &key)
{
    QByteArray stream;
    // Each round adds 32 bytes, and the counter is the length so far: 0, 32, 64.
    while (stream.size() < bytes.size())
        stream += digest("mask" + nonce + QByteArray::number(stream.size()), key);
    for (qsizetype at = 0; at < bytes.size(); ++at)
        bytes[at] = char(bytes[at] ^ stream[at]);
    return bytes;
}

// The prefix keeps these digests apart from those of the mask, which use the same key.
QByteArray sealOf(const QByteArray &bytes, const QByteArray &key)
{
    return digest("seal" + bytes, key).left(SealLength);
}
} // namespace

QString ScrambleText(const QString &text)
{
    const QByteArray key = text.isEmpty() ? QByteArray() : userKey();
    if (key.size() != KeyLength)
        return {};
    QByteArray plain = text.toUtf8();
    // Adds 1 to 32 zero bytes: 10 bytes become 32, and 32 become 64. Unscrambling ends the text at
    // the first zero.
    plain.append(32 - plain.size() % 32, '\0'); // so that the length tells little
    const QByteArray nonce = randomBytes(NonceLength), body = nonce + masked(plain, nonce, key);
    return QString::fromLatin1((body + sealOf(body, key)).toBase64(Alphabet));
}

QString UnscrambleText(const QString &scrambled)
{
    const QByteArray bytes = QByteArray::fromBase64(scrambled.toLatin1(), Alphabet);
    if (bytes.size() <= NonceLength + SealLength)
        return {};
    const QByteArray key = userKey(), body = bytes.chopped(SealLength);
    if (sealOf(body, key) != bytes.last(SealLength))
        return {};
    return QString::fromUtf8(masked(body.mid(NonceLength), body.left(NonceLength), key).constData());
}
