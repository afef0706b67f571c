#pragma once
// The bridge to the rendering service's own client library, "libPct_Lib.so", which is installed apart from the suite.
// It exports, with C linkage:
//
//     bool PCTQX_QRLoginEx(QString &login);
//     int PCTQX_QRGetZanPoint(qint64 pixels, QString &text1, QString &text2, QString &points);
//     void PCTQX_Terminate();

#include <QLibrary>
#include <optional>

class QWidget;

/// Where the service's programs are installed; empty when they are not.
QString renderServiceFolder();

/// The client is loaded from a successful login until the end of this object.
class RenderService
{
public:
    ~RenderService() { release(); }
    /// False also without a client.
    bool logIn(QString &login);
    /// The service's own words on the points that remain and that so many pixels need.
    std::optional<QString> points(qint64 pixels) const;

    /// For one question: these tell of a missing client, and end its use with the answer.
    bool QRLoginEx(QWidget *owner, QString &login);
    int QRGetZanPoint(qint64 pixels, QString &text1, QString &text2, QString &points);

private:
    bool load();
    void release();

    QLibrary m_client;
    bool (*m_login)(QString &) = nullptr;
    int (*m_points)(qint64, QString &, QString &, QString &) = nullptr;
    void (*m_terminate)() = nullptr; // set while the client is in use
};
