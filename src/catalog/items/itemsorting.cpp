#include "catalog/items/itemsorting.h"

#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"
#include "core/text/stringutils.h"
#include "platform/memory.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {
const QString foldersKey = QStringLiteral("isCatItemFolder");

template <typename T>
int compareValues(const T &a, const T &b)
{
    return int(b < a) - int(a < b);
}

// What one descriptor reads of an item.
class SortValue {
public:
    explicit SortValue(const SortDescriptor &descriptor)
        : m_descriptor(descriptor)
        , m_getter(
              descriptor.source == SortDescriptor::Annotation ? nullptr : ItemGetter::named(descriptor.key))
    {
    }

    bool isNumber() const { return m_getter && m_getter->isOrderedByNumber(); }
    bool isLiteral() const { return m_descriptor.source == SortDescriptor::LiteralValue; }
    int direction() const { return m_descriptor.ascending ? 1 : -1; }

    double number(const VextalItem &item) const { return m_getter->number(item).value_or(-INFINITY); }
    QString text(const VextalItem &item) const
    {
        if (m_descriptor.source == SortDescriptor::Annotation)
            return item.customFieldValue(m_descriptor.key);
        return m_getter ? m_getter->text(item) : QString();
    }

    int compare(const VextalItem &a, const VextalItem &b) const
    {
        if (isNumber())
            return direction() * compareValues(number(a), number(b));
        const QString first = text(a), second = text(b);
        const bool isPlain = isLiteral() || first.isEmpty() || second.isEmpty();
        return direction() * (isPlain ? compareValues(first, second) : compareNaturalOrder(first, second));
    }

private:
    const SortDescriptor &m_descriptor;
    const ItemGetter *m_getter;
};

// The same values of all items of a list, in a form that is quick to compare.
class SortKeys {
public:
    SortKeys(const SortValue &value, size_t count)
        : m_value(value)
    {
        if (value.isNumber())
            m_numbers.resize(count);
        else if (value.isLiteral())
            m_literals.resize(count);
        else
            m_naturals.resize(count);
    }

    void read(const ItemList &items, size_t begin, size_t end)
    {
        QString previous;
        for (size_t i = begin; i < end; ++i) {
            const VextalItem &item = *items[qsizetype(i)];
            if (!m_numbers.empty()) {
                m_numbers[i] = m_value.number(item);
                continue;
            }
            // Neighbours often say the same, and then share one key.
            const QString text = m_value.text(item);
            const bool isRepeated = text == previous;
            if (!isRepeated)
                previous = text;
            if (!m_literals.empty())
                m_literals[i] = previous;
            else if (!text.isEmpty())
                m_naturals[i] = isRepeated ? m_naturals[i - 1] : naturalSortKey(text);
        }
    }

    int compare(size_t a, size_t b) const { return m_value.direction() * compareAscending(a, b); }

private:
    int compareAscending(size_t a, size_t b) const
    {
        if (!m_numbers.empty())
            return compareValues(m_numbers[a], m_numbers[b]);
        if (!m_literals.empty())
            return m_literals[a].compare(m_literals[b]);
        const auto &first = m_naturals[a], &second = m_naturals[b];
        return first && second ? first->compare(*second) : compareValues(bool(first), bool(second));
    }

    SortValue m_value;
    // One of these is in use.
    std::vector<double> m_numbers;
    std::vector<QString> m_literals;
    std::vector<std::optional<QCollatorSortKey>> m_naturals;
};

std::vector<SortKeys> readKeys(const ItemList &items, const SortDescriptors &order)
{
    std::vector<SortKeys> keys;
    for (const SortDescriptor &descriptor : order)
        keys.emplace_back(SortValue(descriptor), size_t(items.size()));
    runInStretches(size_t(items.size()), [&](size_t, size_t begin, size_t end) {
        const ManyItemReads reads;
        for (SortKeys &step : keys)
            step.read(items, begin, end);
    });
    return keys;
}

// The places of the items in their new order: every core sorts a run, and neighbouring runs are merged.
std::vector<quint32> sortedPlaces(const ItemList &items, const SortDescriptors &order)
{
    const std::vector<SortKeys> keys = readKeys(items, order);
    const auto isBefore = [&keys](quint32 a, quint32 b) {
        for (const SortKeys &step : keys) {
            if (const int result = step.compare(a, b))
                return result < 0;
        }
        return false;
    };
    std::vector<quint32> places(size_t(items.size()));
    std::iota(places.begin(), places.end(), 0);
    const size_t runs = parallelParts(places.size());
    const auto start = [&](size_t run) { return places.data() + places.size() * std::min(run, runs) / runs; };
    runInParallel(runs, [&](size_t run) { std::stable_sort(start(run), start(run + 1), isBefore); });
    for (size_t width = 1; width < runs; width *= 2) {
        runInParallel((runs + width - 1) / (2 * width), [&](size_t pair) {
            const size_t run = pair * 2 * width;
            std::inplace_merge(start(run), start(run + width), start(run + 2 * width), isBefore);
        });
    }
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
    const std::vector<quint32> places = sortedPlaces(items, order);
    ItemList sorted(items.size());
    ItemRef *target = sorted.data();
    runInStretches(places.size(), [&](size_t, size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            target[i] = items.at(places[i]);
    });
    items = std::move(sorted);
    if (constexpr qsizetype manyKeys = 100'000; items.size() > manyKeys)
        platform::returnFreedMemory();
}

int compareItems(const VextalItem &a, const VextalItem &b, const SortDescriptors &order)
{
    for (const SortDescriptor &descriptor : order) {
        if (const int result = SortValue(descriptor).compare(a, b))
            return result;
    }
    return 0;
}

qsizetype sortedPlace(const ItemList &sorted, const VextalItem &item, const SortDescriptors &order)
{
    const ManyItemReads reads;
    const auto staysInFront = [&](const ItemRef &other) { return compareItems(*other, item, order) <= 0; };
    return std::partition_point(sorted.begin(), sorted.end(), staysInFront) - sorted.begin();
}

void mergeItems(ItemList &sorted, ItemList more, const SortDescriptors &order)
{
    // Looking up the place of one item costs about as much as sorting this many.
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
    // From the back and by moving: a copy would touch every item, to count the reference.
    qsizetype end = sorted.size();
    sorted.resize(end + more.size());
    for (qsizetype i = more.size() - 1; i >= 0; end = places[i--]) {
        std::move_backward(sorted.begin() + places[i], sorted.begin() + end, sorted.begin() + end + i + 1);
        sorted[places[i] + i] = std::move(more[i]);
    }
}
