#pragma once

#include <QByteArray>
#include <ctime>

// Changes the computer's time zone while it exists.
class TimeZone {
public:
    explicit TimeZone(const char *rule)
    {
        qputenv("TZ", rule);
        ::tzset();
    }
    ~TimeZone()
    {
        m_before.isNull() ? qunsetenv("TZ") : qputenv("TZ", m_before);
        ::tzset();
    }
    TimeZone(const TimeZone &) = delete;

private:
    const QByteArray m_before = qgetenv("TZ");
};
