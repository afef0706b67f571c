#include "platform/proxy.h"

#include "platform/secrets.h"
#include "platform/settings.h"

using namespace Qt::StringLiterals;

namespace
{
Proxy readProxy(const RegKey &key, const QString &prefix)
{
    Proxy proxy;
    Qmi_RegGetValueString(key, prefix + u"ProxyServer"_s, proxy.host);
    Qmi_RegGetValueLong(key, prefix + u"Port"_s, proxy.port);
    Qmi_RegGetValueString(key, prefix + u"PxKey"_s, proxy.user);
    Qmi_RegGetValueString(key, prefix + u"PxPwd"_s, proxy.password);
    proxy.user = UnscrambleText(proxy.user);
    proxy.password = UnscrambleText(proxy.password);
    return proxy;
}

void writeProxy(const RegKey &key, const QString &prefix, const Proxy &proxy)
{
    Qmi_RegSetValueString(key, prefix + u"ProxyServer"_s, proxy.host);
    Qmi_RegSetValueLong(key, prefix + u"Port"_s, proxy.port);
    Qmi_RegSetValueString(key, prefix + u"PxKey"_s, ScrambleText(proxy.user));
    Qmi_RegSetValueString(key, prefix + u"PxPwd"_s, ScrambleText(proxy.password));
}
} // namespace

QString Proxy::server() const { return port == 0 || host.isEmpty() ? host : host + u':' + QString::number(port); }

ProxySettings ProxySettings::Load()
{
    if (!Qmi_RegCheckKey(u"Proxy"_s))
        return {};
    const RegKey key = Qmi_RegOpenKey(u"Proxy"_s);
    int used = 0, mode = 1;
    Qmi_RegGetValueLong(key, u"UsedProxy"_s, used);
    Qmi_RegGetValueLong(key, u"SecProxyMode"_s, mode);
    return {used == 1, mode == 1, readProxy(key, {}), readProxy(key, u"Sec"_s)};
}

void ProxySettings::save() const
{
    const RegKey key = Qmi_RegOpenKey(u"Proxy"_s);
    Qmi_RegSetValueLong(key, u"UsedProxy"_s, used);
    Qmi_RegSetValueLong(key, u"SecProxyMode"_s, secureIsHttp);
    writeProxy(key, {}, http);
    writeProxy(key, u"Sec"_s, secure);
}
