/*
 * Builds an archive front to back in memory, with callers nesting begin(), types, values and end()
 * in the order in which a reader meets them. Two independent numberings make the back references
 * work: one for objects, classes and the type names of numbers, the other for shared texts. Both
 * advance in writing order, so a value written out of turn shifts the numbers after it.
 */
#pragma once

#include "core/base/bytes.h"

#include <QByteArrayList>
#include <QHash>
#include <bit>

// Writes the archives that ObjectArchive reads, in the format of the Mac: anything written before is only
// referred to.
class ArchiveWriter {
public:
    explicit ArchiveWriter(ByteReader::Order order = ByteReader::LittleEndian)
        : m_out(order)
    {
        const bool isLittle = order == ByteReader::LittleEndian;
        // Octal 13 is 11, the length of either name.
        m_out.bytes("\4\13").bytes(isLittle ? "streamtyped" : "typedstream");
        integer(1000);
        types("@");
    }

    QByteArray result() const { return m_out.result(); }

    // Lists the class first, then those it is derived from. Returns a number for refer().
    int begin(const QByteArrayList &classes)
    {
        // The object takes its number before its classes do: in a new archive, text() makes the
        // string 0, NSString 1 and NSObject 2.
        const int number = m_numbers++;
        m_out.u8(New);
        for (const QByteArray &name : classes) {
            // A known class ends the chain, because its ancestors were written along with it.
            if (m_classes.contains(name)) {
                refer(m_classes[name]);
                return number;
            }
            m_classes[name] = m_numbers++;
            m_out.u8(New);
            shared(name);
            integer(0);
        }
        m_out.u8(Nil);
        return number;
    }
    void end() { m_out.u8(0x86); }
    void nil() { m_out.u8(Nil); }
    void refer(int number) { integer(number - 110); }

    void types(const QByteArray &types) { shared(types); }
    void integer(qint64 value)
    {
        // Single bytes stop at -110, which leaves the lower ones free for markers such as 0x81 to
        // 0x86. So 127 takes one byte, while 128 becomes 0x81 and 16 bits.
        if (value >= -110 && value <= 127)
            m_out.u8(quint8(value));
        else if (value >= -32768 && value <= 32767)
            m_out.u8(0x81).u16(quint16(value));
        else
            m_out.u8(0x82).u32(quint32(value));
    }
    // The argument's type sets the width, 8 bytes here and 4 for a float, so it must match the
    // types written before.
    void decimal(double value) { m_out.u8(0x83).u64(std::bit_cast<quint64>(value)); }
    void decimal(float value) { m_out.u8(0x83).u32(std::bit_cast<quint32>(value)); }
    void plain(QByteArrayView bytes) { m_out.bytes(bytes); }

    void text(const QByteArray &text)
    {
        begin({"NSString", "NSObject"});
        types("+");
        integer(text.size());
        plain(text);
        end();
    }
    void number(char type, qint64 value)
    {
        begin({"NSNumber", "NSValue", "NSObject"});
        types("*");
        if (m_typeNames.contains(type)) {
            refer(m_typeNames[type]);
        } else {
            m_typeNames[type] = m_numbers++;
            m_out.u8(New);
            shared(QByteArray(1, type));
        }
        types(QByteArray(1, type));
        integer(value);
        end();
    }
    void date(double secondsSince2001)
    {
        begin({"NSDate", "NSObject"});
        types("d");
        decimal(secondsSince2001);
        end();
    }
    // Each element must follow the types "@".
    void beginArray(int count) { beginList("NSMutableArray", "NSArray", count); }
    void beginDictionary(int count) { beginList("NSMutableDictionary", "NSDictionary", count); }

private:
    enum : quint8 { New = 0x84, Nil = 0x85 };

    // Leaves the object open: the caller adds the elements, then calls end().
    void beginList(const QByteArray &name, const QByteArray &parent, int count)
    {
        begin({name, parent, "NSObject"});
        types("i");
        integer(count);
    }

    void shared(const QByteArray &text)
    {
        if (m_shared.contains(text))
            return refer(m_shared[text]);
        // The size before inserting is the new number. The constructor's "@" gets 0, so later uses
        // of it shrink to the single byte 0x92, which is -110.
        m_shared.insert(text, int(m_shared.size()));
        m_out.u8(New);
        integer(text.size());
        plain(text);
    }

    ByteWriter m_out;
    int m_numbers = 0; // counts objects, classes and texts
    QHash<QByteArray, int> m_classes, m_shared;
    QHash<char, int> m_typeNames;
};
