#include "metadata/containers/atom.h"

#include "core/base/bytes.h"

Atom Atom::wholeFile(QIODevice &file)
{
    Atom atom;
    atom.m_file = &file;
    atom.m_size = file.size();
    return atom;
}

QByteArray Atom::bytes(qint64 limit) const
{
    return m_file && m_file->seek(m_start) ? m_file->read(std::min(m_size, limit)) : QByteArray();
}

Atom Atom::after(qint64 count) const
{
    Atom rest = *this;
    count = std::clamp<qint64>(count, 0, m_size);
    rest.m_start += count;
    rest.m_size -= count;
    return rest;
}

void Atom::walk(const std::function<bool(const Atom &)> &goesOn) const
{
    constexpr int longestHead = 16, mostChildren = 100'000;
    const QByteArray version(4, '\0');
    Atom rest = m_type == "meta" && bytes(version.size()) == version ? after(version.size()) : *this;
    for (int count = 0; count < mostChildren; ++count) {
        const QByteArray head = rest.bytes(longestHead);
        ByteReader reader(head, ByteReader::BigEndian);
        quint64 size = reader.u32();
        const QByteArrayView type = reader.take(4);
        if (size == 1)
            size = reader.u64();
        else if (size == 0 && m_type.isEmpty())
            size = quint64(rest.m_size);
        if (!reader.ok() || size < quint64(reader.position()) || size > quint64(rest.m_size))
            return;
        Atom child = rest.after(reader.position());
        child.m_type = type.toByteArray();
        child.m_size = qint64(size) - reader.position();
        if (!goesOn(child))
            return;
        rest = rest.after(qint64(size));
    }
}

QList<Atom> Atom::children() const
{
    QList<Atom> children;
    walk([&](const Atom &child) {
        children.append(child);
        return true;
    });
    return children;
}

Atom Atom::child(QByteArrayView path) const
{
    constexpr qsizetype typeSize = 4;
    Atom found;
    walk([&](const Atom &child) {
        if (path.startsWith(child.m_type))
            found = child;
        return !found;
    });
    return path.size() > typeSize ? found.child(path.sliced(typeSize + 1)) : found;
}

std::optional<AtomValue> AtomValue::of(const Atom &item, qint64 limit)
{
    constexpr int headSize = 8;
    const Atom data = item.child("data");
    if (data.size() < headSize)
        return {};
    const QByteArray head = data.bytes(headSize);
    return AtomValue{ByteReader(head, ByteReader::BigEndian).u32(), data.after(headSize).bytes(limit)};
}

std::optional<AtomTimes> AtomTimes::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes, ByteReader::BigEndian);
    const bool isLong = reader.u8() == 1;
    const auto number = [&] { return isLong ? reader.u64() : reader.u32(); };
    reader.skip(3);
    AtomTimes times;
    times.made = number();
    number();
    const quint32 ticksPerSecond = reader.u32();
    const quint64 ticks = number();
    if (!reader.ok())
        return {};
    if (ticksPerSecond != 0 && ticks != (isLong ? ~quint64(0) : ~quint32(0)))
        times.duration = double(ticks) / ticksPerSecond;
    return times;
}
