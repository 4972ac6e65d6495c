#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QtEndian>

// Reads numbers from the bytes of a file or pipe. Reading past the end returns 0 (or an empty view) and makes
// ok() false for good. It never touches memory outside the bytes.
class ByteReader {
public:
    enum Order { LittleEndian, BigEndian };

    explicit ByteReader(QByteArrayView bytes, Order order = LittleEndian)
        : m_bytes(bytes)
        , m_order(order)
    {
    }

    bool ok() const { return m_ok; }
    qsizetype position() const { return m_position; }
    qsizetype left() const { return m_bytes.size() - m_position; }
    bool atEnd() const { return left() == 0; }

    void seek(qsizetype position)
    {
        if (position < 0 || position > m_bytes.size())
            m_ok = false;
        else
            m_position = position;
    }
    void skip(qsizetype count) { take(count); }

    quint8 u8() { return number<quint8>(); }
    quint16 u16() { return number<quint16>(); }
    quint32 u32() { return number<quint32>(); }
    quint64 u64() { return number<quint64>(); }
    qint16 i16() { return qint16(u16()); }
    qint32 i32() { return qint32(u32()); }
    qint64 i64() { return qint64(u64()); }

    // The next bytes, unchanged. This is a view into the bytes that the reader was given.
    QByteArrayView take(quint64 count)
    {
        if (!m_ok || count > quint64(left())) {
            m_ok = false;
            return {};
        }
        const QByteArrayView part = m_bytes.sliced(m_position, qsizetype(count));
        m_position += qsizetype(count);
        return part;
    }

private:
    template <typename T>
    T number()
    {
        const QByteArrayView part = take(sizeof(T));
        if (part.isEmpty())
            return 0;
        return m_order == BigEndian ? qFromBigEndian<T>(part.data()) : qFromLittleEndian<T>(part.data());
    }

    QByteArrayView m_bytes;
    qsizetype m_position = 0;
    Order m_order;
    bool m_ok = true;
};

// Builds the bytes of a file record or a message, number by number.
class ByteWriter {
public:
    explicit ByteWriter(ByteReader::Order order = ByteReader::LittleEndian)
        : m_order(order)
    {
    }

    ByteWriter &u8(quint8 value) { return number(value); }
    ByteWriter &u16(quint16 value) { return number(value); }
    ByteWriter &u32(quint32 value) { return number(value); }
    ByteWriter &u64(quint64 value) { return number(value); }

    ByteWriter &bytes(QByteArrayView data)
    {
        m_bytes.append(data);
        return *this;
    }
    // Writes exactly `size` bytes: longer data is cut, shorter data is padded with zeros.
    ByteWriter &field(QByteArrayView data, qsizetype size)
    {
        m_bytes.append(data.first(qMin(data.size(), size)));
        return zeros(size - qMin(data.size(), size));
    }
    ByteWriter &zeros(qsizetype count)
    {
        m_bytes.append(count, '\0');
        return *this;
    }

    qsizetype size() const { return m_bytes.size(); }
    QByteArray result() const { return m_bytes; }

private:
    template <typename T>
    ByteWriter &number(T value)
    {
        value = m_order == ByteReader::BigEndian ? qToBigEndian(value) : qToLittleEndian(value);
        m_bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
        return *this;
    }

    QByteArray m_bytes;
    ByteReader::Order m_order;
};
