#pragma once

#include <QIODevice>
#include <bit>
#include <memory>
#include <optional>

// Gives song parsers random access to a file. However long a damaged file claims one of its parts to be, no
// read takes more memory than the file has bytes, or more than `longestRead`.
class SongFile {
public:
    static constexpr quint64 longestRead = 64 << 20;

    explicit SongFile(const QString &path); // has size 0 if the file cannot be opened
    explicit SongFile(const QByteArray &content);

    const QString &path() const { return m_path; }
    QIODevice &device() { return *m_device; }
    quint64 size() const { return m_size; }
    quint64 left(quint64 position) const { return position < size() ? size() - position : 0; }

    QByteArray read(quint64 position, quint64 length); // empty unless all `length` bytes exist
    QByteArray readUpTo(quint64 position, quint64 length)
    {
        return read(position, qMin(length, left(position)));
    }

    // Returns a part of the compressed sound that begins at `position`, which is enough to tell songs apart.
    // Many begin with silence, so this skips the first second or so, but less in files below 128 KB. There,
    // new tags at the end can make a difference, but hardly ever do.
    static constexpr quint64 enoughSound = 8 << 10;
    QByteArray soundFrom(quint64 position)
    {
        constexpr quint64 mostSkipped = 64 << 10;
        const quint64 half = std::bit_floor(left(position)) / 2;
        return read(position + qMin(half, mostSkipped), qMin(half, enoughSound));
    }

    // Returns the first position, starting at `position`, where the next four bytes, as a big-endian number,
    // pass the test.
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
