/*
 * Asks the desktop's screen saver service over the session bus to hold off, and takes that back
 * when the object goes.
 */
#include "platform/stayawake.h"

#include <QDBusConnection>
#include <QDBusMessage>

using namespace Qt::StringLiterals;

static QDBusPendingCall call(const QString &method, const QVariantList &arguments)
{
    const QString service = u"org.freedesktop.ScreenSaver"_s;
    QDBusMessage message = QDBusMessage::createMethodCall(service, u"/org/freedesktop/ScreenSaver"_s, service, method);
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message);
}

StayAwake::StayAwake(const QString &reason) : m_inhibition(call(u"Inhibit"_s, {u"3D Domiva Designer"_s, reason})) {}

StayAwake::~StayAwake()
{
    // UnInhibit needs the number from the first reply, so this waits for it; after an error there
    // is nothing to take back.
    m_inhibition.waitForFinished();
    if (m_inhibition.isValid())
        call(u"UnInhibit"_s, {m_inhibition.value()});
}
