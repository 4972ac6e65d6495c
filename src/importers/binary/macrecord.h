#pragma once

#include "core/base/bytes.h"
#include "core/values/dates.h"

#include <map>

// A record in a file from the classic Mac, read by offset: big-endian numbers, dates in seconds since 1904,
// texts in Mac Roman. Anything past the end is 0 or empty.
class MacRecord {
public:
    MacRecord() = default;
    explicit MacRecord(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }

    bool isEmpty() const { return m_bytes.isEmpty(); }
    qsizetype size() const { return m_bytes.size(); }
    // Returns fewer bytes at the end of the record.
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
    // The text comes after a byte with its length.
    QByteArrayView text(qsizetype offset, qsizetype longest = 255) const;

private:
    ByteReader at(qsizetype offset) const;

    QByteArrayView m_bytes;
};

QString macText(QByteArrayView macRoman); // as people see the text
QString macFileName(QByteArrayView macRoman); // as on Linux, where a Mac's "/" is ":"

constexpr quint32 flagIf(bool isSet, quint32 flag)
{
    return isSet ? flag : 0;
}

// The bytes of a database whose records refer to each other by position. Each byte can belong to only one
// record. So reading always ends, and a damaged file can't produce more records than it has room for.
class RecordFile {
public:
    explicit RecordFile(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }

    quint64 size() const { return quint64(m_bytes.size()); }
    MacRecord look(quint64 offset, quint64 length) const; // empty if the record isn't completely in the file
    // Like look(), but also empty if any part was taken before.
    MacRecord take(quint64 offset, quint64 length);

private:
    bool isFresh(quint64 begin, quint64 end);

    QByteArrayView m_bytes;
    std::map<quint64, quint64> m_taken; // ranges of bytes: start and end
};

// Reads consecutive records.
class RecordRun {
public:
    RecordRun(RecordFile &file, quint64 begin, quint64 end)
        : m_file(file)
        , m_end(qMin(end, file.size()))
        , m_at(qMin(begin, m_end))
    {
    }

    quint64 position() const { return m_at; }
    // Empty if the record would reach past the end.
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
