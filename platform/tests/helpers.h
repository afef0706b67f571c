#pragma once
#include "platform/filecontent.h"

#include <QFile>
#include <grp.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

/// Does something in a process of its own.
template <typename Function> pid_t inChild(Function function)
{
    const pid_t process = ::fork();
    if (process == 0) {
        function();
        ::_exit(0);
    }
    return process;
}

/// While it lives no file can grow beyond a few bytes.
class FullDisk
{
public:
    FullDisk()
    {
        ::getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit full{10, m_before.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() { ::setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before;
};

/// While it lives the tests, when run by root, have the rights of an ordinary user, who may belong to a second group.
class OrdinaryRights
{
public:
    explicit OrdinaryRights(uid_t user = 65534, gid_t office = 65534) : m_before(::geteuid())
    {
        if (m_before == 0 && (::setgroups(1, &office) != 0 || ::setegid(user) != 0 || ::seteuid(user) != 0))
            ::abort();
    }
    ~OrdinaryRights()
    {
        const gid_t group = ::getgid();
        if (::seteuid(m_before) != 0 || ::setegid(group) != 0 || (m_before == 0 && ::setgroups(1, &group) != 0))
            ::abort();
    }

private:
    uid_t m_before;
};
