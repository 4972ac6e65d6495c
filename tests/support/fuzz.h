#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <chrono>
#include <memory>
#include <random>

// Damages random bytes for the number of seconds in TAVROLIND_FUZZ_SECONDS (default: 1). Allocates exactly as
// much memory as the data needs, so that the address sanitizer catches every read past the end.
class Fuzzer {
public:
    using Clock = std::chrono::steady_clock;

    explicit Fuzzer(quint32 seed = 1)
        : m_random(seed)
        , m_end(Clock::now() + seconds())
    {
    }

    bool goesOn() const { return Clock::now() < m_end; }
    quint32 upTo(quint32 limit) { return quint32(m_random() % limit); }

    QByteArrayView damaged(const QByteArray &sound)
    {
        static const quint8 telling[] = {0, 1, 12, 0x7F, 0x80, 0xFE, 0xFF};
        const qsizetype size = upTo(4) == 0 ? upTo(quint32(sound.size()) + 1) : sound.size();
        m_bytes.reset(new char[size_t(size)]);
        std::copy(sound.begin(), sound.begin() + size, m_bytes.get());
        for (quint32 changes = upTo(6); size > 0 && changes > 0; --changes) {
            const bool any = upTo(2) == 0;
            m_bytes[upTo(quint32(size))] = char(any ? upTo(256) : telling[upTo(sizeof telling)]);
        }
        return {m_bytes.get(), size};
    }

private:
    static std::chrono::seconds seconds()
    {
        bool ok = false;
        const int value = qEnvironmentVariableIntValue("TAVROLIND_FUZZ_SECONDS", &ok);
        return std::chrono::seconds(ok ? value : 1);
    }

    std::mt19937 m_random;
    Clock::time_point m_end;
    std::unique_ptr<char[]> m_bytes;
};
