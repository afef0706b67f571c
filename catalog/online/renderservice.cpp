/*
 * Loads the rendering service's client library on demand and passes questions on to it.
 * m_terminate carries the state: it is set only while the library is loaded and its three
 * functions were found, so it is tested before the others are called. A login has to succeed
 * before points can be asked, and release ends the client's use after a failed login, after
 * QRGetZanPoint or with the object.
 */
#include "catalog/online/renderservice.h"

#include "catalog/settings.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

QString renderServiceFolder() { return catalogue::text(u"Rendering Service\\QiRender\\Updater"_s, u"InstallPath"_s); }

bool RenderService::load()
{
    const QString folder = renderServiceFolder();
    if (folder.isEmpty())
        return false;
    m_client.setFileName(folder + u"/libPct_Lib.so"_s);
    m_client.setLoadHints(QLibrary::PreventUnloadHint); // the texts that it hands out may lie in it
    m_login = reinterpret_cast<decltype(m_login)>(m_client.resolve("PCTQX_QRLoginEx"));
    m_points = reinterpret_cast<decltype(m_points)>(m_client.resolve("PCTQX_QRGetZanPoint"));
    // Resolved last and only if the others are there, so a client that lacks one is not used.
    m_terminate = m_login && m_points ? m_client.resolve("PCTQX_Terminate") : nullptr;
    return m_terminate != nullptr;
}

void RenderService::release()
{
    if (m_terminate) {
        // Cleared before the call, so that a later release, as by the destructor, does not end the
        // client twice.
        std::exchange(m_terminate, nullptr)();
        m_client.unload();
    }
}

bool RenderService::QRLoginEx(QWidget *owner, QString &login)
{
    if (!m_terminate && !load()) {
        QMessageBox::warning(owner, u"エラー"_s,
                             u"連携している「レンダリングサービス」のバージョンが古いようです。\n"
                             "レンダリングサービスのオンラインアップデートを実行してください。"_s);
        return false;
    }
    return logIn(login);
}

bool RenderService::logIn(QString &login)
{
    const bool loggedIn = (m_terminate || load()) && m_login(login);
    if (!loggedIn)
        release();
    return loggedIn;
}

std::optional<QString> RenderService::points(qint64 pixels) const
{
    QString first, second, points;
    return m_terminate && m_points(pixels, first, second, points) == 1 ? std::optional(points) : std::nullopt;
}

int RenderService::QRGetZanPoint(qint64 pixels, QString &text1, QString &text2, QString &points)
{
    const int result = m_terminate ? m_points(pixels, text1, text2, points) : 0;
    release();
    return result;
}
