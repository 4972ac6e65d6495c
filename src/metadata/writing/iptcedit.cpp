/*
 * Splits an IPTC block into data sets, edits them in memory and joins them again, so that
 * untouched ones keep their exact bytes. The constructor fills m_dataSets and m_rest, the edits
 * change m_dataSets, and block() returns the outcome. New texts must first pass makeRoomFor(),
 * which checks their size and settles the encoding of the block. Removals are also collected as
 * exiftool options, for photos with several blocks, where the block can't simply be replaced.
 * After writing, isIn() tells whether the file has the expected values.
 */
#include "metadata/writing/iptcedit.h"

#include "core/base/ascii.h"
#include "core/base/bytes.h"
#include "core/text/strings.h"
#include "metadata/tags/exiftool.h"
#include "metadata/tags/phototags.h"

#include <QCryptographicHash>
#include <algorithm>

// An IPTC block is a sequence of data sets:
//
//   1 byte   0x1C
//   1 byte   record; texts are in record 2
//   1 byte   data set
//   2 bytes  length, big-endian. If above 0x7FFF, the lower 15 bits are the size of the length that follows.
//   the value

namespace {
constexpr quint8 marker = 0x1C;
constexpr quint16 longValue = 0x8000;
// Record and data set are combined into one number, so record 1 with data set 90 is 256 + 90 =
// 346. Sorting by it sorts by record first.
constexpr int encodingNumber = 1 << 8 | 90;
constexpr int versionNumber = 2 << 8;
// The sequence ESC % G, which announces UTF-8 as the encoding.
constexpr char utf8Mark[] = "\x1B%G";

struct TagPlace {
    const char *tag;
    int number;
    qsizetype room; // maximum size in bytes
};

TagPlace placeOf(const QString &tag)
{
    static constexpr int texts = 2 << 8;
    static constexpr TagPlace table[] = {
        {"IPTC:ObjectName", texts | 5, 64},
        {"IPTC:Keywords", texts | 25, 64},
        {"IPTC:SpecialInstructions", texts | 40, 256},
        {"IPTC:DateCreated", texts | 55, 8},
        {"IPTC:TimeCreated", texts | 60, 11},
        {"IPTC:By-line", texts | 80, 32},
        {"IPTC:By-lineTitle", texts | 85, 32},
        {"IPTC:City", texts | 90, 32},
        {"IPTC:Sub-location", texts | 92, 32},
        {"IPTC:Province-State", texts | 95, 32},
        {"IPTC:Country-PrimaryLocationName", texts | 101, 64},
        {"IPTC:OriginalTransmissionReference", texts | 103, 32},
        {"IPTC:Headline", texts | 105, 256},
        {"IPTC:Credit", texts | 110, 32},
        {"IPTC:Source", texts | 115, 32},
        {"IPTC:CopyrightNotice", texts | 116, 128},
        {"IPTC:Contact", texts | 118, 128},
        {"IPTC:Caption-Abstract", texts | 120, 2000},
        {"IPTC:Writer-Editor", texts | 122, 32},
    };
    const auto row = std::ranges::find_if(table, [&](const TagPlace &row) { return tag == row.tag; });
    // An unknown tag gets number 0, which no tag in the table has.
    return row == std::end(table) ? TagPlace{} : *row;
}

// Catalogs store spaces and line breaks differently, and join multiple values as lines.
bool isSameText(const QStringList &a, const QStringList &b)
{
    const auto lines = [](const QStringList &texts) {
        // Texts are joined first, so a single text with two lines equals two texts of one line
        // each. "\r\n" must be replaced before "\r", or it would become two line breaks.
        return texts.join('\n').replace("\r\n", "\n").replace('\r', '\n').trimmed();
    };
    return lines(a) == lines(b);
}
}

QString IptcEdit::DataSet::text() const
{
    return trimmedText(value());
}

IptcEdit::IptcEdit(const QByteArray &block, int unit, bool hasOthers)
    : m_original(block)
    , m_unit(unit)
    , m_hasOthers(hasOthers)
{
    ByteReader reader(block, ByteReader::BigEndian);
    // The end of the last complete data set. Everything behind it goes into m_rest and is written
    // back unchanged, apart from padding.
    qsizetype end = 0;
    while (reader.u8() == marker) {
        const int record = reader.u8(), number = reader.u8();
        quint64 length = reader.u16();
        // A length of 0x8004 followed by the bytes 00 01 00 00 means a value of 65536 bytes. If
        // there are more than 8 such bytes, only the last 8 count, because `length` can't hold
        // more.
        if (length & longValue) {
            const QByteArrayView digits = reader.take(length & ~longValue);
            length = 0;
            for (const char digit : digits.last(qMin(digits.size(), qsizetype(sizeof length))))
                length = length << 8 | quint8(digit);
        }
        // Relative to the start of this data set: 5 with a short length, 9 in the example above.
        const qsizetype valueStart = reader.position() - end;
        reader.take(length);
        // A value that would reach beyond the block ends the parsing, and its data set stays in
        // m_rest.
        if (!reader.ok())
            break;
        m_dataSets.push_back({record << 8 | number, block.sliced(end, reader.position() - end), valueStart});
        end = reader.position();
    }
    m_rest = block.sliced(end);
}

QByteArray IptcEdit::allDataSets() const
{
    QByteArray bytes;
    for (const DataSet &set : m_dataSets)
        bytes += set.bytes;
    return bytes;
}

bool IptcEdit::isEmpty() const
{
    // Compares bytes instead of noting edits, so an edit that leads back to the same bytes doesn't
    // count as a change.
    return allDataSets() + m_rest == m_original;
}

QByteArray IptcEdit::block() const
{
    const QByteArray dataSets = allDataSets(), block = dataSets + m_rest;
    const bool endsWithZeros = std::ranges::all_of(m_rest, [](char byte) { return byte == 0; });
    // An edited block is padded anew only if its size doesn't fit the unit and nothing but zeros,
    // or nothing at all, follows the data sets. With a unit of 1, every size fits.
    if (isEmpty() || block.size() % m_unit == 0 || !endsWithZeros)
        return block;
    // The old zeros are dropped, because they fitted the old size. With a unit of 4, data sets of
    // 21 bytes get 3 zeros.
    return dataSets + QByteArray(m_unit - dataSets.size() % m_unit, '\0');
}

bool IptcEdit::isIn(const QByteArray &written) const
{
    if (!m_hasOthers)
        return written == block();
    // When exiftool removes values, it adds a version if that is missing, and deletes blocks without any
    // other values.
    const auto values = [](const IptcEdit &edit) {
        QByteArray bytes;
        for (const DataSet &set : edit.m_dataSets)
            bytes += set.number == versionNumber ? QByteArray() : set.bytes;
        return bytes;
    };
    const QByteArray left = values(*this);
    // If no values are left, exiftool may have deleted the block, and `written` is then another
    // block or empty. So it only has to differ from the original.
    return left.isEmpty() ? written != m_original : values(IptcEdit(written)) == left;
}

QString IptcEdit::digestOf(const QByteArray &block)
{
    return QString::fromLatin1(QCryptographicHash::hash(block, QCryptographicHash::Md5).toHex());
}

IptcEdit::DataSet IptcEdit::dataSet(int number, const QByteArray &value)
{
    ByteWriter writer(ByteReader::BigEndian);
    // The size can't reach the flag for long values, because makeRoomFor() limits texts to the
    // room of their tag, at most 2000 bytes. The value therefore starts at 5.
    writer.u8(marker).u8(quint8(number >> 8)).u8(quint8(number)).u16(quint16(value.size()));
    return {number, writer.result() + value, writer.size()};
}

// Declares UTF-8 if one of the texts needs it.
bool IptcEdit::makeRoomFor(const QStringList &texts, qsizetype room)
{
    const QByteArray all = texts.join(QString()).toUtf8();
    const auto fits = [=](const QString &text) { return text.toUtf8().size() <= room; };
    // Removing a value needs no room, so this works even if there are other blocks.
    if (all.isEmpty())
        return true;
    if (m_hasOthers || !std::ranges::all_of(texts, fits))
        return false;
    const DataSet inUtf8 = dataSet(encodingNumber, utf8Mark);
    const auto declared = std::ranges::find(m_dataSets, encodingNumber, &DataSet::number);
    const bool isDeclared = declared != m_dataSets.end();
    // An ASCII text needs no declaration, so the block keeps whatever it declares.
    if (isAscii(all) || (isDeclared && declared->bytes == inUtf8.bytes))
        return true;
    // The declaration applies to the whole block, so one old value in another encoding rules it
    // out. A Latin-1 "é" before a plain letter, for example, isn't valid UTF-8.
    if (!std::ranges::all_of(m_dataSets, isValidUtf8, &DataSet::value))
        return false;
    // Keeps the numbers ascending: 346 goes before the sets of record 2, which start at 512.
    const auto isBehind = [](const DataSet &set) { return set.number > encodingNumber; };
    if (isDeclared)
        *declared = inUtf8;
    else
        m_dataSets.insert(std::ranges::find_if(m_dataSets, isBehind), inUtf8);
    return true;
}

QStringList IptcEdit::values(const QString &tag) const
{
    QStringList values;
    for (const DataSet &set : m_dataSets) {
        if (set.number == placeOf(tag).number)
            values.append(set.text());
    }
    return values;
}

void IptcEdit::removeAll(const QString &tag)
{
    // For exiftool, a tag with nothing after "=" is deleted.
    m_removals.append('-' + tag + '=');
    std::erase_if(
        m_dataSets, [number = placeOf(tag).number](const DataSet &set) { return set.number == number; });
}

// Other programs shorten texts that are too long.
static QStringList truncatedTexts(const QStringList &texts, qsizetype room)
{
    QStringList truncated;
    for (const QString &text : texts)
        truncated.append(QString::fromUtf8(cutUtf8(text.toUtf8(), room)));
    return truncated;
}

bool IptcEdit::replaceTexts(const QString &tag, const QStringList &former, const QStringList &texts)
{
    const QStringList replaced = former + truncatedTexts(former, placeOf(tag).room);
    // The new texts come first, followed by those that aren't replaced. If the block has Anna and
    // Ben, replacing Anna by Eva gives Eva, Ben.
    return setTexts(tag, changedList(texts + changedList(values(tag), {.remove = replaced}), {}));
}

bool IptcEdit::setTexts(const QString &tag, const QStringList &texts)
{
    const TagPlace place = placeOf(tag);
    const QStringList truncated = truncatedTexts(texts, place.room);
    const QStringList old = values(tag);
    // A shortened copy counts as the same text and stays as it is, so its bytes don't change
    // without need.
    if (old.isEmpty() || isSameText(old, texts) || isSameText(old, truncated))
        return true;
    const bool fits = makeRoomFor(texts, place.room);
    // The position must be taken after makeRoomFor(), which may insert the declaration and shift
    // all later sets, and before removeAll(), which deletes the set that marks it.
    const auto first = std::ranges::find(m_dataSets, place.number, &DataSet::number) - m_dataSets.begin();
    removeAll(tag);
    // Each text is inserted at the same position, so going backwards leaves them in the right
    // order. If they don't fit, none is inserted and the tag stays removed.
    for (qsizetype i = texts.size(); fits && i-- > 0;) {
        if (!texts[i].isEmpty())
            m_dataSets.insert(m_dataSets.begin() + first, dataSet(place.number, texts[i].toUtf8()));
    }
    return fits;
}

bool IptcEdit::changeList(const QString &tag, const ListChange &change)
{
    if (!has(tag) && !change.bringsListBack())
        return true;
    const TagPlace place = placeOf(tag);
    // Only entries that the block doesn't have yet need room.
    if (!makeRoomFor(changedList(change.add, {.remove = values(tag)}), place.room)) {
        removeAll(tag);
        return false;
    }
    const QStringList truncated = truncatedTexts(change.remove, place.room);
    // Returns the index in change.remove, or -1 if the entry stays, as those in change.former do.
    // The shortened texts have the same indexes as the full ones, so either match leads to the new
    // name in change.add.
    const auto placeAmongRemoved = [&](const QString &entry) {
        if (change.former.contains(entry))
            return qsizetype(-1);
        const qsizetype old = change.remove.indexOf(entry);
        return old < 0 ? truncated.indexOf(entry) : old;
    };
    const auto isBehind = [&](const DataSet &set) { return set.number > place.number; };
    // The position after the last entry.
    qsizetype end = std::ranges::find_if(m_dataSets, isBehind) - m_dataSets.begin();
    for (qsizetype i = 0; i < std::ssize(m_dataSets); ++i) {
        DataSet &set = m_dataSets[size_t(i)];
        if (set.number != place.number)
            continue;
        if (const qsizetype old = placeAmongRemoved(set.text()); old >= 0) {
            // Must come before the data set is overwritten or erased, since exiftool has to be
            // told the old text.
            m_removals.append('-' + tag + "-=" + exifToolEntities(set.text()));
            const QString name = change.renames ? change.add.value(old) : QString();
            // A renamed entry keeps its place in the list. If the new name is already there, the
            // old entry is erased instead, so no duplicate arises.
            if (!name.isEmpty() && !values(tag).contains(name))
                set = dataSet(place.number, name.toUtf8());
            else
                m_dataSets.erase(m_dataSets.begin() + i--);
        }
        // If the entry at 5 was erased, `i` is 4 here, so `end` is 5, the gap it left, and the
        // loop goes on with the set that moved up.
        end = i + 1;
    }
    if (m_hasOthers && !has(tag)) // otherwise, readers would show those of the next block
        m_removals.append('-' + tag + '=');
    for (const QString &entry : change.add) {
        // Renamed entries are found by values() by now, so they aren't added twice. Advancing
        // `end` keeps the order of change.add.
        if (!values(tag).contains(entry))
            m_dataSets.insert(m_dataSets.begin() + end++, dataSet(place.number, entry.toUtf8()));
    }
    // While nothing has changed, the entries aren't sorted either, so the block keeps its original
    // bytes even if their order differs.
    if (!isEmpty() && !m_hasOthers)
        sortEntries(place.number, change.former);
    return !m_hasOthers; // otherwise, readers could add keywords from the other blocks
}

void IptcEdit::sortEntries(int number, const QStringList &order)
{
    std::vector<DataSet *> places;
    for (DataSet &set : m_dataSets) {
        // Only the entries listed in `order` trade places, and all other data sets stay where they
        // are. With the order a, b, the sets b, X, a become a, X, b.
        if (set.number == number && order.contains(set.text()))
            places.push_back(&set);
    }
    // The sets are copied first, because writing through the pointers would overwrite some that
    // are still needed.
    std::vector<DataSet> sorted;
    for (const DataSet *set : places)
        sorted.push_back(*set);
    std::ranges::stable_sort(sorted, {}, [&](const DataSet &set) { return order.indexOf(set.text()); });
    for (size_t i = 0; i < places.size(); ++i)
        *places[i] = std::move(sorted[i]);
}
