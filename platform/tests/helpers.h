#pragma once
#include "platform/filecontent.h"

#include <QFile>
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

/// While it lives the tests, when run by root, have the rights of an ordinary user.
class OrdinaryRights
{
public:
    OrdinaryRights() : m_before(::geteuid())
    {
        if (m_before == 0 && ::seteuid(65534) != 0)
            ::abort();
    }
    ~OrdinaryRights()
    {
        if (::seteuid(m_before) != 0)
            ::abort();
    }

private:
    uid_t m_before;
};
