/*
 * Loads and saves two proxies under one settings key, where the prefix "Sec" sets the names of the
 * secure one apart. readProxy and writeProxy have to agree on names and on which values are
 * scrambled.
 */
#include "platform/proxy.h"

#include "platform/secrets.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

namespace
{
constexpr const char *Key = "Proxy";

Proxy readProxy(const QString &prefix)
{
    // The values follow the order of Proxy's members; a missing port becomes 0.
    return {storedText(Key, prefix + u"ProxyServer"_s), storedNumber(Key, prefix + u"Port"_s).value_or(0),
            UnscrambleText(storedText(Key, prefix + u"PxKey"_s)), UnscrambleText(storedText(Key, prefix + u"PxPwd"_s))};
}

void writeProxy(const QString &prefix, const Proxy &proxy)
{
    setSetting(Key, prefix + u"ProxyServer"_s, proxy.host);
    setSetting(Key, prefix + u"Port"_s, proxy.port);
    setSetting(Key, prefix + u"PxKey"_s, ScrambleText(proxy.user));
    setSetting(Key, prefix + u"PxPwd"_s, ScrambleText(proxy.password));
}
} // namespace

// A port without a host gives an empty text.
QString Proxy::server() const { return port == 0 || host.isEmpty() ? host : host + u':' + QString::number(port); }

ProxySettings ProxySettings::Load()
{
    // With nothing stored, the proxy is off and the secure channel uses the http one.
    return {storedNumber(Key, "UsedProxy") == 1, storedNumber(Key, "SecProxyMode").value_or(1) == 1, readProxy({}),
            readProxy(u"Sec"_s)};
}

void ProxySettings::save() const
{
    const SettingsTogether together;
    setSetting(Key, "UsedProxy", used);
    setSetting(Key, "SecProxyMode", secureIsHttp);
    writeProxy({}, http);
    writeProxy(u"Sec"_s, secure);
}
