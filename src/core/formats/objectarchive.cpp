#include "core/formats/objectarchive.h"

#include "core/base/bytes.h"
#include "core/formats/since2001.h"

#include <bit>

// The archive begins with
//    0   u8  4
//    1   u8  11, the length of
//    2       "streamtyped" (little-endian) or "typedstream" (big-endian)
//   13       an integer: the version of the system
// followed by one object. An object consists of its classes and then groups of values. Each group begins with
// the types of its values.
//
// An integer is a single byte, or one of these heads followed by its bytes. For values that can be missing or
// new, there are other heads. A reference to an earlier value is a signed integer, counted from
// FirstReference.
namespace {
enum Head : qint8 {
    TwoBytes = -127,
    FourBytes = -126,
    Decimal = -125, // 4 or 8 bytes, depending on the type
    New = -124,
    Nil = -123,
    EndOfObject = -122,
    FirstReference = -110
};

constexpr QByteArrayView littleEndian = "\4\13streamtyped";
constexpr QByteArrayView bigEndian = "\4\13typedstream";
}

class ObjectArchiveReader {
public:
    explicit ObjectArchiveReader(QByteArrayView bytes)
        : m_reader(bytes, bytes.startsWith(bigEndian) ? ByteReader::BigEndian : ByteReader::LittleEndian)
    {
    }

    // Objects can be nested to any depth, so this uses its own stack of open objects instead of recursion.
    std::optional<ObjectArchive> read()
    {
        m_reader.skip(littleEndian.size());
        integer(head(), true);
        if (sharedText() != "@")
            return {};
        readValue('@');
        while (m_reader.ok() && !m_open.empty())
            goOn(m_open.back());
        const Reference *root = m_reader.ok() ? std::get_if<Reference>(&m_values.front()) : nullptr;
        if (!root)
            return {};
        m_archive.m_root = root->number;
        return std::move(m_archive);
    }

private:
    using Entry = ObjectArchive::Entry;
    using Reference = ObjectArchive::Reference;

    struct OpenObject {
        quint32 number = 0;
        size_t firstValue = 0;
        QByteArrayView types; // the types in this group that haven't been read yet
        char repeated = 0; // the type of a list's elements, and how many are left
        quint32 repetitions = 0;
    };

    void fail() { m_reader.seek(-1); }
    qint8 head() { return qint8(m_reader.u8()); }

    qint64 integer(qint8 head, bool isSigned)
    {
        if (head == TwoBytes)
            return isSigned ? m_reader.i16() : m_reader.u16();
        if (head == FourBytes)
            return isSigned ? m_reader.i32() : m_reader.u32();
        if (head < FirstReference)
            fail();
        return isSigned ? head : quint8(head);
    }

    double decimal(bool isLong)
    {
        const qint8 first = head();
        if (first != Decimal)
            return double(integer(first, true));
        return isLong ? std::bit_cast<double>(m_reader.u64()) : double(std::bit_cast<float>(m_reader.u32()));
    }

    QByteArrayView bytes() { return m_reader.take(quint64(integer(head(), false))); }

    // For types and the names of classes.
    QByteArrayView sharedText()
    {
        const qint8 first = head();
        if (first == New)
            return m_sharedTexts.emplace_back(bytes());
        if (first == Nil)
            return {};
        const qint64 number = integer(first, true) - FirstReference;
        if (number >= 0 && number < qint64(m_sharedTexts.size()))
            return m_sharedTexts[size_t(number)];
        fail();
        return {};
    }

    quint32 add(Entry::Kind kind, QByteArrayView text)
    {
        m_archive.m_entries.push_back({kind, text});
        return quint32(m_archive.m_entries.size() - 1);
    }

    quint32 referred(qint8 head, Entry::Kind kind)
    {
        const qint64 number = integer(head, true) - FirstReference;
        const std::vector<Entry> &entries = m_archive.m_entries;
        if (number >= 0 && number < qint64(entries.size()) && entries[size_t(number)].kind == kind)
            return quint32(number);
        fail();
        return 0;
    }

    // Reads a class and its base classes. Returns the name of the class.
    QByteArrayView classes()
    {
        QByteArrayView name;
        for (;;) {
            const qint8 first = head();
            if (first != New) {
                const quint32 known = first == Nil ? 0 : referred(first, Entry::Class);
                return name.isNull() && first != Nil && m_reader.ok() ? m_archive.m_entries[known].text
                                                                      : name;
            }
            const QByteArrayView text = sharedText();
            integer(head(), true); // the version of the class
            add(Entry::Class, text);
            if (name.isNull())
                name = text;
        }
    }

    QByteArrayView text()
    {
        const qint8 first = head();
        if (first == Nil)
            return {};
        const quint32 number = first == New ? add(Entry::Text, sharedText()) : referred(first, Entry::Text);
        return m_reader.ok() ? m_archive.m_entries[number].text : QByteArrayView();
    }

    void readObject()
    {
        const qint8 first = head();
        if (first == Nil) {
            m_values.emplace_back();
        } else if (first != New) {
            m_values.push_back(Reference{referred(first, Entry::Object)});
        } else {
            const quint32 number = add(Entry::Object, {});
            m_archive.m_entries[number].text = classes();
            m_values.push_back(Reference{number});
            m_open.push_back({number, m_values.size()});
        }
    }

    void readValue(char type)
    {
        switch (type) {
        case 'c':
            m_values.push_back(qint64(head()));
            break;
        case 'C':
        case 'B':
            m_values.push_back(qint64(m_reader.u8()));
            break;
        case 's':
        case 'i':
        case 'l':
        case 'q':
            m_values.push_back(integer(head(), true));
            break;
        case 'S':
        case 'I':
        case 'L':
        case 'Q':
            m_values.push_back(integer(head(), false));
            break;
        case 'f':
        case 'd':
            m_values.push_back(decimal(type == 'd'));
            break;
        case '+':
            m_values.push_back(bytes());
            break;
        case '*':
            m_values.push_back(text());
            break;
        case '%':
        case ':':
            m_values.push_back(sharedText());
            break;
        case '#':
            m_values.push_back(classes());
            break;
        case '@':
            readObject();
            break;
        default:
            fail();
        }
    }

    // Reads the object's next value, or its end.
    void goOn(OpenObject &object)
    {
        constexpr qsizetype longestTypes = 255;
        if (const char type = nextType(object))
            return readValue(type);
        if (ByteReader(m_reader).u8() == quint8(EndOfObject)) {
            m_reader.skip(1);
            return close(object);
        }
        object.types = sharedText();
        if (object.types.size() > longestTypes)
            fail();
    }

    // Returns 0 at the end of the group. For "{point=ff}", returns the type of each member. For "[12c]",
    // returns the same type twelve times.
    char nextType(OpenObject &object)
    {
        while (object.repetitions == 0 && !object.types.isEmpty()) {
            const char type = object.types.front();
            object.types = object.types.sliced(1);
            if (type == '[')
                beginList(object);
            else if (type == '{')
                object.types = object.types.sliced(lengthOfName(object.types));
            else if (type != '}')
                return type;
        }
        if (object.repetitions == 0)
            return 0;
        --object.repetitions;
        return object.repeated;
    }

    static qsizetype lengthOfName(QByteArrayView members)
    {
        const auto end = std::ranges::find_first_of(members, QByteArrayView("={}["));
        return end != members.end() && *end == '=' ? end - members.begin() + 1 : 0;
    }

    void beginList(OpenObject &object)
    {
        const auto end = std::ranges::find_if_not(object.types, [](char c) { return c >= '0' && c <= '9'; });
        const qsizetype digits = end - object.types.begin();
        const quint32 count = object.types.first(digits).toUInt();
        const QByteArrayView element = object.types.sliced(digits);
        if (element.size() < 2 || element[1] != ']')
            return fail();
        object.types = element.sliced(2);
        if (count == 0) // it takes no space in the file, so a small file could have any number of these
            return;
        if (element[0] == 'c' || element[0] == 'C') {
            m_values.push_back(m_reader.take(count));
        } else {
            object.repeated = element[0];
            object.repetitions = count;
        }
    }

    void close(const OpenObject &object)
    {
        Entry &entry = m_archive.m_entries[object.number];
        std::vector<ObjectArchive::Value> &all = m_archive.m_values;
        entry.firstValue = quint32(all.size());
        entry.valueCount = quint32(m_values.size() - object.firstValue);
        all.insert(all.end(), m_values.begin() + qsizetype(object.firstValue), m_values.end());
        m_values.resize(object.firstValue);
        m_open.pop_back();
    }

    ByteReader m_reader;
    ObjectArchive m_archive;
    std::vector<QByteArrayView> m_sharedTexts;
    std::vector<OpenObject> m_open;
    std::vector<ObjectArchive::Value> m_values; // of all open objects
};

bool ObjectArchive::hasItsMagic(QByteArrayView bytes)
{
    return bytes.startsWith(littleEndian) || bytes.startsWith(bigEndian);
}

std::optional<ObjectArchive> ObjectArchive::read(QByteArrayView bytes)
{
    return hasItsMagic(bytes) ? ObjectArchiveReader(bytes).read() : std::nullopt;
}

ArchivedObject ObjectArchive::root() const
{
    return {*this, m_root};
}

std::span<const ObjectArchive::Value> ArchivedObject::values() const
{
    if (!m_archive)
        return {};
    const ObjectArchive::Entry &entry = m_archive->m_entries[m_number];
    return std::span(m_archive->m_values).subspan(entry.firstValue, entry.valueCount);
}

QByteArrayView ArchivedObject::className() const
{
    return m_archive ? m_archive->m_entries[m_number].text : QByteArrayView();
}

ArchivedObject ArchivedObject::member(size_t index) const
{
    const auto all = values();
    const auto *object = index < all.size() ? std::get_if<ObjectArchive::Reference>(&all[index]) : nullptr;
    return object ? ArchivedObject(*m_archive, object->number) : ArchivedObject();
}

// Arrays and dictionaries begin with the number of their elements.
size_t ArchivedObject::count() const
{
    const size_t all = values().size();
    return all > 0 ? all - 1 : 0;
}

ArchivedObject ArchivedObject::at(size_t index) const
{
    return member(index + 1);
}

ArchivedObject ArchivedObject::value(QByteArrayView key) const
{
    for (size_t place = 0; place + 1 < count(); place += 2) {
        if (at(place).bytes() == key)
            return at(place + 1);
    }
    return {};
}

QByteArrayView ArchivedObject::bytes() const
{
    const auto all = values();
    const auto *text = all.empty() ? nullptr : std::get_if<QByteArrayView>(&all.front());
    return text ? *text : QByteArrayView();
}

QString ArchivedObject::text() const
{
    return QString::fromUtf8(bytes());
}

// The first value of a number is its type.
quint64 ArchivedObject::integer() const
{
    const auto all = values();
    const auto *number = all.size() < 2 ? nullptr : std::get_if<qint64>(&all[1]);
    return number ? quint64(*number) : 0;
}

QDateTime ArchivedObject::date() const
{
    const auto all = values();
    const auto *seconds = all.empty() ? nullptr : std::get_if<double>(&all.front());
    return seconds ? dateSince2001(*seconds) : QDateTime();
}
