#pragma once
// How the programs of the suite reach the internet: as the desktop does, or through the proxies that the user names.

#include <QString>

struct Proxy {
    QString host;
    int port = 0; // 0: none given
    QString user, password;

    /// "host" or "host:port".
    QString server() const;
};

/// The settings key "Proxy"; names and passwords are stored scrambled.
struct ProxySettings {
    bool used = false;
    bool secureIsHttp = true; // `secure` does not count then
    Proxy http, secure;

    static ProxySettings Load();
    void save() const;

    const Proxy &forChannel(bool isSecure) const { return isSecure && !secureIsHttp ? secure : http; }
    /// Switched on, and at least one host is named.
    bool inUse() const { return used && !(forChannel(false).host.isEmpty() && forChannel(true).host.isEmpty()); }
};
