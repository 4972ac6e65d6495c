#include "catalog/items/itemsorting.h"

#include "catalog/items/itemgetters.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"
#include "core/text/stringutils.h"
#include "platform/system/memory.h"

#include <QtEndian>
#include <algorithm>
#include <bit>
#include <cstring>

static const QString foldersKey = QStringLiteral("isCatItemFolder");

namespace {
// Converts the values by which an item is sorted to bytes, so that comparing these bytes is the same as
// comparing the items. Each value ends with a 0, which doesn't occur in the value. For descending order, its
// bytes are inverted.
class SortKeyWriter {
public:
    explicit SortKeyWriter(const SortDescriptors &order)
    {
        for (const SortDescriptor &descriptor : order)
            m_steps.push_back({descriptor, ItemGetter::named(descriptor.key), {}, {}});
    }

    void append(std::string &keys, const VextalItem &item)
    {
        for (Step &step : m_steps) {
            const auto start = qptrdiff(keys.size());
            appendValue(keys, step, item);
            keys += '\0';
            if (!step.descriptor.ascending)
                std::transform(keys.begin() + start, keys.end(), keys.begin() + start, std::bit_not<char>());
        }
    }

    std::string keyOf(const VextalItem &item)
    {
        std::string key;
        append(key, item);
        return key;
    }

private:
    struct Step {
        SortDescriptor descriptor;
        const ItemGetter *getter;
        QString text; // the last text and its key, because neighbors often have the same text
        QByteArray key;
    };

    static void appendValue(std::string &keys, Step &step, const VextalItem &item)
    {
        const bool isAnnotation = step.descriptor.source == SortDescriptor::Annotation;
        if (!isAnnotation && step.getter && step.getter->isOrderedByNumber()) {
            if (const std::optional<double> number = step.getter->number(item))
                appendNumber(keys, *number);
            return;
        }
        QString text = isAnnotation ? item.customFieldValue(step.descriptor.key)
            : step.getter           ? step.getter->text(item)
                                    : QString();
        if (text != step.text) {
            const bool isLiteral = step.descriptor.source == SortDescriptor::LiteralValue;
            step.key = text.isEmpty() ? QByteArray() : isLiteral ? text.toUtf8() : naturalSortKey(text);
            step.text = std::move(text);
        }
        keys.append(step.key.constData(), size_t(step.key.size()));
    }

    // Writes seven bits per byte and leaves out zeros at the end.
    static void appendNumber(std::string &keys, double number)
    {
        constexpr quint64 sign = quint64(1) << 63;
        const auto bits = std::bit_cast<quint64>(number + 0.0); // -0 becomes 0
        for (quint64 left = bits & sign ? ~bits : bits | sign; left != 0; left <<= 7)
            keys += char(0x80 | left >> 57);
    }

    std::vector<Step> m_steps;
};

// An item while it is being sorted. The first bytes of its key are stored here for fast access, and they are
// enough to compare most items.
struct SortEntry {
    quint64 start;
    const char *rest;
    quint32 restSize;
    quint32 place; // the index before sorting

    SortEntry() = default; // leaves the memory untouched, so that each core gets its own part of it
    SortEntry(const char *key, size_t size, quint32 place)
        : place(place)
    {
        char first[sizeof start] = {};
        const size_t taken = std::min(size, sizeof start);
        std::memcpy(first, key, taken);
        start = qFromBigEndian<quint64>(first);
        rest = key + taken;
        restSize = quint32(size - taken);
    }

    bool operator<(const SortEntry &other) const
    {
        if (start != other.start)
            return start < other.start;
        const int order = std::memcmp(rest, other.rest, std::min(restSize, other.restSize));
        return order != 0 ? order < 0 : place < other.place;
    }
};

using SortEntries = platform::LargeVector<SortEntry>;

// Reads the keys of the items from `begin` to `end`. The entries point to `keys`.
void readKeys(std::string &keys, SortEntries &entries, const ItemList &items, const SortDescriptors &order,
    size_t begin, size_t end)
{
    constexpr size_t usualSize = 48;
    const ManyItemReads reads;
    SortKeyWriter writer(order);
    keys.reserve((end - begin) * usualSize);
    std::vector<size_t> starts;
    starts.reserve(end - begin + 1);
    for (size_t i = begin; i < end; ++i) {
        starts.push_back(keys.size());
        writer.append(keys, *items[qsizetype(i)]);
    }
    starts.push_back(keys.size());
    for (size_t i = begin; i < end; ++i) {
        const size_t start = starts[i - begin];
        entries[i] = SortEntry(keys.data() + start, starts[i - begin + 1] - start, quint32(i));
    }
}

// Returns the borders between parts of about the same size, based on a sample of the entries.
std::vector<SortEntry> bordersBetween(size_t parts, const SortEntries &entries)
{
    constexpr size_t samplesPerPart = 64;
    const size_t count = parts > 1 ? parts * samplesPerPart : 0;
    std::vector<SortEntry> samples, borders;
    for (size_t i = 0; i < count; ++i)
        samples.push_back(entries[entries.size() * i / count]);
    std::ranges::sort(samples, std::less());
    for (size_t i = samplesPerPart; i < count; i += samplesPerPart)
        borders.push_back(samples[i]);
    return borders;
}

// Returns the old indexes of the items in their new order. Every core reads the keys of some items and then
// sorts one part of the result.
std::vector<std::vector<quint32>> sortedPlaces(const ItemList &items, const SortDescriptors &order)
{
    SortEntries entries(size_t(items.size()));
    const size_t parts = parallelParts(entries.size());
    std::vector<std::string> keys(parts);
    runInStretches(entries.size(), [&](size_t part, size_t begin, size_t end) {
        readKeys(keys[part], entries, items, order, begin, end);
    });
    const std::vector<SortEntry> borders = bordersBetween(parts, entries);
    std::vector<std::vector<quint32>> places(parts);
    runInParallel(parts, [&](size_t part) {
        std::vector<SortEntry> own;
        own.reserve(entries.size() / parts * 5 / 4);
        for (const SortEntry &entry : entries) {
            if ((part == 0 || !(entry < borders[part - 1])) && (part + 1 == parts || entry < borders[part]))
                own.push_back(entry);
        }
        std::ranges::sort(own, std::less());
        places[part].reserve(own.size());
        for (const SortEntry &entry : own)
            places[part].push_back(entry.place);
    });
    return places;
}
}

SortDescriptors withFoldersTogether(SortDescriptors order)
{
    const bool isWanted = Prefs::sortFoldersTogether.get();
    if (isWanted && !order.isEmpty() && order.first().key != foldersKey)
        order.prepend({foldersKey, false});
    return order;
}

QString sortSelectorString(const SortDescriptors &order)
{
    return order.value(order.size() > 1 && order.first().key == foldersKey ? 1 : 0).key;
}

void sortItems(ItemList &items, const SortDescriptors &order)
{
    if (order.isEmpty() || items.size() < 2)
        return;
    const std::vector<std::vector<quint32>> parts = sortedPlaces(items, order);
    ItemList sorted = listWithRoom(items.size());
    sorted.resize(items.size());
    std::vector<ItemRef *> targets = {sorted.data()};
    for (const std::vector<quint32> &part : parts)
        targets.push_back(targets.back() + part.size());
    runInParallel(parts.size(), [&](size_t part) {
        ItemRef *target = targets[part];
        for (const quint32 place : parts[part])
            *target++ = items.at(place);
    });
    items = std::move(sorted);
    if (constexpr qsizetype manyKeys = 100'000; items.size() > manyKeys)
        platform::returnFreedMemory();
}

int compareItems(const VextalItem &a, const VextalItem &b, const SortDescriptors &order)
{
    SortKeyWriter keys(order);
    return keys.keyOf(a).compare(keys.keyOf(b));
}

qsizetype sortedPlace(const ItemList &sorted, const VextalItem &item, const SortDescriptors &order)
{
    const ManyItemReads reads;
    SortKeyWriter keys(order);
    const auto staysInFront = [&, key = keys.keyOf(item)](
                                  const ItemRef &other) { return keys.keyOf(*other) <= key; };
    return std::partition_point(sorted.begin(), sorted.end(), staysInFront) - sorted.begin();
}

void mergeItems(ItemList &sorted, ItemList more, const SortDescriptors &order)
{
    // Finding the position of one item takes about as long as sorting this many.
    constexpr qsizetype costOfAPlace = 100;
    if (order.isEmpty() || more.size() * costOfAPlace > sorted.size()) {
        sorted += more;
        sortItems(sorted, order);
        return;
    }
    sortItems(more, order);
    const ManyItemReads reads;
    std::vector<qsizetype> places;
    for (const ItemRef &item : std::as_const(more))
        places.push_back(sortedPlace(sorted, *item, order));
    // Move items from the end, because copying would change the reference count of every item.
    qsizetype end = sorted.size();
    sorted.resize(end + more.size());
    for (qsizetype i = more.size() - 1; i >= 0; end = places[i--]) {
        std::move_backward(sorted.begin() + places[i], sorted.begin() + end, sorted.begin() + end + i + 1);
        sorted[places[i] + i] = std::move(more[i]);
    }
}
