#pragma once

#include "core/base/bytes.h"
#include "core/values/dates.h"

#include <map>

// A record in a file of the classic Mac, read at the offsets of its layout: big-endian numbers, dates in
// seconds since 1904, texts in Mac Roman. What lies beyond its end is 0 or empty.
class MacRecord {
public:
    MacRecord() = default;
    explicit MacRecord(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }

    bool isEmpty() const { return m_bytes.isEmpty(); }
    qsizetype size() const { return m_bytes.size(); }
    // Cut where the record ends.
    QByteArrayView bytes(qsizetype offset, qsizetype length) const;
    bool has(qsizetype offset, QByteArrayView expected) const
    {
        return bytes(offset, expected.size()) == expected;
    }

    quint8 u8(qsizetype offset) const { return at(offset).u8(); }
    quint16 u16(qsizetype offset) const { return at(offset).u16(); }
    quint32 u32(qsizetype offset) const { return at(offset).u32(); }
    quint64 u64(qsizetype offset) const { return at(offset).u64(); }
    quint32 code(qsizetype offset) const; // as fileCode()
    TMTime date(qsizetype offset) const { return convMacTime2TamblorTime(u32(offset)); }
    QByteArrayView text(qsizetype offset, qsizetype longest = 255) const; // behind a byte with its length

private:
    ByteReader at(qsizetype offset) const;

    QByteArrayView m_bytes;
};

QString macText(QByteArrayView macRoman); // as people see it
QString macFileName(QByteArrayView macRoman); // as on Linux: there, a Mac's "/" is ":"

constexpr quint32 flagIf(bool isSet, quint32 flag)
{
    return isSet ? flag : 0;
}

// The bytes of a database whose records name the places of others. Each byte belongs to one record only: so
// every walk ends, and makes no more of a damaged file than it holds.
class RecordFile {
public:
    explicit RecordFile(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }

    quint64 size() const { return quint64(m_bytes.size()); }
    MacRecord look(quint64 offset, quint64 length) const; // empty when it does not lie whole in the file
    MacRecord take(quint64 offset, quint64 length); // also when a part of it was taken before

private:
    bool isFresh(quint64 begin, quint64 end);

    QByteArrayView m_bytes;
    std::map<quint64, quint64> m_taken; // stretches: their ends by their beginnings
};

// Records that lie one behind the other.
class RecordRun {
public:
    RecordRun(RecordFile &file, quint64 begin, quint64 end)
        : m_file(file)
        , m_end(qMin(end, file.size()))
        , m_at(qMin(begin, m_end))
    {
    }

    quint64 position() const { return m_at; }
    // Empty when it would reach past the end.
    MacRecord look(quint64 length) const
    {
        return m_end - m_at < length ? MacRecord() : m_file.look(m_at, length);
    }
    MacRecord next(quint64 length)
    {
        const MacRecord record = look(length).isEmpty() ? MacRecord() : m_file.take(m_at, length);
        m_at += quint64(record.size());
        return record;
    }

private:
    RecordFile &m_file;
    quint64 m_end;
    quint64 m_at;
};
