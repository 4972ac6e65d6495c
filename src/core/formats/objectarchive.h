#pragma once

#include <QDateTime>
#include <optional>
#include <span>
#include <variant>
#include <vector>

class ArchivedObject;

// Reads the format of the Mac's older archiver (NSArchiver): a graph of objects whose values have an order
// but no names. In a damaged file, an object can contain itself. So code that follows the objects must
// remember each `number` it has seen.
class ObjectArchive {
public:
    static bool hasItsMagic(QByteArrayView bytes);
    // Empty if the data is damaged. `bytes` must outlive the archive.
    static std::optional<ObjectArchive> read(QByteArrayView bytes);

    ArchivedObject root() const;

private:
    friend class ArchivedObject;
    friend class ObjectArchiveReader;

    struct Reference {
        quint32 number = 0;
    };
    // An integer, a decimal, text or other bytes, or an object.
    using Value = std::variant<std::monostate, qint64, double, QByteArrayView, Reference>;

    // Objects, classes and texts share one numbering.
    struct Entry {
        enum Kind : quint8 { Object, Class, Text } kind = Object;
        QByteArrayView text; // the text, or the name of the class
        quint32 firstValue = 0;
        quint32 valueCount = 0;
    };

    std::vector<Entry> m_entries;
    std::vector<Value> m_values; // those of one object are next to each other
    quint32 m_root = 0;
};

// An object of an archive. You can call every function for every object, even a null one. Functions that
// don't fit the object return 0 or something empty.
class ArchivedObject {
public:
    ArchivedObject() = default;
    ArchivedObject(const ObjectArchive &archive, quint32 number)
        : m_archive(&archive)
        , m_number(number)
    {
    }

    bool isNull() const { return !m_archive; }
    quint32 number() const { return m_number; } // its number in the archive
    QByteArrayView className() const;

    ArchivedObject member(size_t index) const; // the value that its class wrote at this position

    size_t count() const; // for an array
    ArchivedObject at(size_t index) const;
    ArchivedObject value(QByteArrayView key) const; // for a dictionary

    QString text() const;
    quint64 integer() const; // for a number
    QDateTime date() const; // civil time, like all our dates

private:
    std::span<const ObjectArchive::Value> values() const;
    QByteArrayView bytes() const; // for a text

    const ObjectArchive *m_archive = nullptr;
    quint32 m_number = 0;
};
