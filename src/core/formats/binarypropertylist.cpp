#include "core/base/bytes.h"
#include "core/formats/propertylistreaders.h"
#include "core/formats/since2001.h"

#include <QHash>
#include <optional>

namespace {

// After the magic bytes come the values, then the offset of each value, and then 32 bytes. Everything is
// big-endian.
//    6  u8   bytes of an offset
//    7  u8   bytes of a reference to a value
//    8  u64  number of values
//   16  u64  number of the value that is the list itself
//   24  u64  where the offsets begin
// A value begins with a byte: its type in the high half, and its size in the low half. Arrays and
// dictionaries consist of references to other values. In damaged lists, a container can contain itself.
class BinaryListReader {
public:
    BinaryListReader(QByteArrayView bytes, qint64 mostValues)
        : m_bytes(bytes)
        , m_elementsLeft(qMin(qint64(bytes.size()), mostValues))
        , m_textBytesLeft(bytes.size())
    {
    }

    QVariant read()
    {
        static constexpr qsizetype trailerSize = 32;
        if (m_bytes.size() < trailerSize)
            return {};
        ByteReader trailer(m_bytes.last(trailerSize), ByteReader::BigEndian);
        trailer.skip(6);
        m_offsetSize = trailer.u8();
        m_referenceSize = trailer.u8();
        m_count = trailer.u64();
        const quint64 root = trailer.u64();
        m_offsets = trailer.u64();
        return value(root, 0).value_or(QVariant());
    }

private:
    enum Kind { Simple, Whole, Real, Date, Data, Ascii, Utf16, Uid = 8, Array = 10, Set = 12, Dictionary };

    static quint64 number(ByteReader &reader, quint64 size)
    {
        quint64 result = 0;
        for (const char byte : reader.take(size))
            result = result << 8 | quint8(byte);
        return result;
    }

    ByteReader readerAt(quint64 offset) const
    {
        ByteReader reader(m_bytes, ByteReader::BigEndian);
        reader.skip(qsizetype(qMin(offset, quint64(m_bytes.size()) + 1)));
        return reader;
    }

    std::optional<QVariant> value(quint64 index, int depth)
    {
        if (index >= m_count || index > quint64(m_bytes.size()) || depth > maxPropertyListDepth)
            return {};
        const auto known = m_texts.constFind(index);
        if (known != m_texts.constEnd())
            return *known;
        ByteReader entry = readerAt(m_offsets);
        entry.skip(qsizetype(index) * m_offsetSize);
        ByteReader reader = readerAt(number(entry, m_offsetSize));
        const quint8 head = reader.u8();
        const int kind = head >> 4;
        if (!entry.ok() || !reader.ok())
            return {};
        if (kind < Data || kind == Uid)
            return scalar(reader, kind, head & 0xF);

        quint64 size = head & 0xF;
        if (size == 0xF)
            size = number(reader, quint64(1) << (reader.u8() & 0x3));
        if (kind == Array || kind == Set)
            return array(reader, size, depth);
        if (kind == Dictionary)
            return dictionary(reader, size, depth);
        const std::optional<QVariant> result = text(reader, kind, size);
        if (result)
            m_texts.insert(index, *result);
        return result;
    }

    static std::optional<QVariant> scalar(ByteReader &reader, int kind, int size)
    {
        static constexpr int isFalse = 8, isTrue = 9;
        std::optional<QVariant> result;
        if (kind == Simple)
            result = size == isFalse || size == isTrue ? QVariant(size == isTrue) : QVariant();
        else if (kind == Uid)
            result = QVariantMap{{propertyListUid, qint64(number(reader, size + 1))}};
        else if (kind == Whole && size <= 4)
            result = qint64(number(reader, quint64(1) << size)); // uses the lower half of 16 bytes
        else if (kind == Real && size == 2)
            result = double(std::bit_cast<float>(reader.u32()));
        else if (kind == Real && size == 3)
            result = std::bit_cast<double>(reader.u64());
        else if (kind == Date && size == 3)
            result = dateSince2001(std::bit_cast<double>(reader.u64()));
        return reader.ok() ? result : std::nullopt;
    }

    std::optional<QVariant> text(ByteReader &reader, int kind, quint64 size)
    {
        if (size > quint64(reader.left()))
            return {};
        const QByteArrayView bytes = reader.take(kind == Utf16 ? size * 2 : size);
        m_textBytesLeft -= bytes.size(); // in damaged lists, texts can overlap
        if (!reader.ok() || m_textBytesLeft < 0)
            return {};
        if (kind == Data)
            return bytes.toByteArray();
        if (kind == Ascii)
            return QString::fromLatin1(bytes);
        if (kind != Utf16)
            return {};
        QString result(qsizetype(size), Qt::Uninitialized);
        qFromBigEndian<char16_t>(bytes.data(), qsizetype(size), result.data());
        return result;
    }

    // A valid list refers to each container only once, so it has fewer elements than bytes.
    std::optional<QVariant> element(ByteReader &references, int depth)
    {
        const quint64 index = number(references, m_referenceSize);
        if (!references.ok() || --m_elementsLeft < 0)
            return {};
        return value(index, depth + 1);
    }

    std::optional<QVariant> array(ByteReader &references, quint64 size, int depth)
    {
        QVariantList result;
        for (quint64 i = 0; i < size; ++i) {
            const std::optional<QVariant> item = element(references, depth);
            if (!item)
                return {};
            result.append(*item);
        }
        return result;
    }

    std::optional<QVariant> dictionary(ByteReader &keys, quint64 size, int depth)
    {
        QVariantMap result;
        ByteReader values = keys;
        if (size > quint64(keys.left()))
            return {};
        values.skip(qsizetype(size) * m_referenceSize);
        for (quint64 i = 0; i < size; ++i) {
            const std::optional<QVariant> key = element(keys, depth), item = element(values, depth);
            if (!key || !item || key->typeId() != QMetaType::QString)
                return {};
            result.insert(key->toString(), *item);
        }
        return result;
    }

    QByteArrayView m_bytes;
    qint64 m_elementsLeft;
    qint64 m_textBytesLeft;
    quint8 m_offsetSize = 0;
    quint8 m_referenceSize = 0;
    quint64 m_count = 0;
    quint64 m_offsets = 0;
    QHash<quint64, QVariant> m_texts; // lists reuse equal texts, and malicious lists reuse very long ones
};

}

QVariant readBinaryPropertyList(QByteArrayView bytes, qint64 mostValues)
{
    return BinaryListReader(bytes, mostValues).read();
}
