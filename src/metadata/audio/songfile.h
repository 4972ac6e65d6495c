#pragma once

#include <QIODevice>
#include <memory>
#include <optional>

// The bytes of a song, wherever its parser asks for them. No length that a file states can make it take more
// memory than the file has bytes, nor more than a large cover needs.
class SongFile {
public:
    static constexpr quint64 longestRead = 64 << 20;

    explicit SongFile(const QString &path); // without bytes when it cannot be opened
    explicit SongFile(const QByteArray &content);

    const QString &path() const { return m_path; }
    QIODevice &device() { return *m_device; }
    quint64 size() const { return m_size; }
    quint64 left(quint64 position) const { return position < size() ? size() - position : 0; }

    QByteArray read(quint64 position, quint64 length); // empty unless all of them are there
    QByteArray readUpTo(quint64 position, quint64 length)
    {
        return read(position, qMin(length, left(position)));
    }

    // The first position from that one on at which four bytes, as a big-endian number, pass the test.
    template <typename Test>
    std::optional<quint64> findWord(quint64 position, Test fits)
    {
        quint32 word = 0;
        for (const quint64 first = position;;) {
            const QByteArray bytes = readUpTo(position, searchStep);
            if (bytes.isEmpty())
                return {};
            for (const char byte : bytes) {
                word = word << 8 | quint8(byte);
                if (++position - first >= sizeof word && fits(word))
                    return position - sizeof word;
            }
        }
    }

private:
    static constexpr quint64 searchStep = 8 << 10;

    const QString m_path;
    const std::unique_ptr<QIODevice> m_device;
    const quint64 m_size;
};
