// A client of the rendering service for the tests, which knows one member.
#include <QString>

using namespace Qt::StringLiterals;

extern "C" {
Q_DECL_EXPORT bool PCTQX_QRLoginEx(QString &login) { return (login += u", known"_s).startsWith(u"member"); }

Q_DECL_EXPORT int PCTQX_QRGetZanPoint(qint64 pixels, QString &, QString &, QString &points)
{
    points = u"%1 pixels"_s.arg(pixels);
    return 1;
}

Q_DECL_EXPORT void PCTQX_Terminate() {}
}
