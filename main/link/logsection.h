#pragma once

#include "platform/log.h"

/// Beginning and end of an operation in the run log: one that has no end there has brought the program down.
class LogSection
{
public:
    explicit LogSection(const QString &name) : m_name(name)
    {
        DBG_UTIL::PutLogSection(m_name + QStringLiteral("の開始"));
    }
    ~LogSection() { DBG_UTIL::PutLog(m_name + QStringLiteral("の終了")); }
    Q_DISABLE_COPY_MOVE(LogSection)

private:
    const QString m_name;
};
