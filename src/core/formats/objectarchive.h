#pragma once

#include <QDateTime>
#include <optional>
#include <span>
#include <variant>
#include <vector>

class ArchivedObject;

// What the Mac's older archiver writes: a graph of objects, whose values have an order and no names. Objects
// can contain themselves in a damaged file; whoever walks one keeps the `number` of those that were seen.
class ObjectArchive {
public:
    static bool hasItsMagic(QByteArrayView bytes);
    // Empty when they are damaged. Otherwise they have to outlive it.
    static std::optional<ObjectArchive> read(QByteArrayView bytes);

    ArchivedObject root() const;

private:
    friend class ArchivedObject;
    friend class ObjectArchiveReader;

    struct Reference {
        quint32 number = 0;
    };
    // Integers, decimals, texts and other bytes, and objects.
    using Value = std::variant<std::monostate, qint64, double, QByteArrayView, Reference>;

    // Objects, classes and texts are numbered alike.
    struct Entry {
        enum Kind : quint8 { Object, Class, Text } kind = Object;
        QByteArrayView text; // also the name of a class, and of an object's class
        quint32 firstValue = 0;
        quint32 valueCount = 0;
    };

    std::vector<Entry> m_entries;
    std::vector<Value> m_values; // those of an object stand together
    quint32 m_root = 0;
};

// One of its objects. Every question can be put to every object, also to none: what it cannot answer is
// empty or 0.
class ArchivedObject {
public:
    ArchivedObject() = default;
    ArchivedObject(const ObjectArchive &archive, quint32 number)
        : m_archive(&archive)
        , m_number(number)
    {
    }

    bool isNull() const { return !m_archive; }
    quint32 number() const { return m_number; } // of the object within its archive
    QByteArrayView className() const;

    ArchivedObject member(size_t index) const; // that its class wrote at this place

    size_t count() const; // of an array
    ArchivedObject at(size_t index) const;
    ArchivedObject value(QByteArrayView key) const; // of a dictionary

    QString text() const;
    quint64 integer() const; // of a number
    QDateTime date() const; // civil time, as everywhere

private:
    std::span<const ObjectArchive::Value> values() const;
    QByteArrayView bytes() const; // of a text

    const ObjectArchive *m_archive = nullptr;
    quint32 m_number = 0;
};
