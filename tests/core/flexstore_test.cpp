/*
 * Tests a store of records that consist of an ID, a field number and bytes, and that can be
 * written as one chain. chainOf() builds such chains without the store, so expected bytes don't
 * come from the code under test. storeOf() reads a chain into a store and fieldsOf() lists what a
 * store holds, which lets the tests compare plain vectors. The last tests deal with values that
 * lie in the store itself, copies read by other threads, and differences between two stores.
 */
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/stores/flexstore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

namespace {
// Owns its bytes, unlike a flexRecord, whose data may move when its store changes. The defaulted
// comparison lets whole vectors be compared.
struct Field {
    quint32 id;
    quint32 field;
    QByteArray data;

    bool operator==(const Field &) const = default;
};

// GoogleTest finds this function through the namespace of Field, so the two must stay together.
// Long values are cut to 20 bytes to keep messages readable.
void PrintTo(const Field &field, std::ostream *out)
{
    *out << field.id << '/' << field.field << ": " << field.data.left(20).toStdString();
}

QByteArray chainOf(const std::vector<Field> &fields)
{
    // The head has 12 bytes, with the length between ID and field number; the data follows without
    // padding. A value "name" thus takes 16 bytes.
    ByteWriter chain;
    for (const Field &field : fields)
        chain.u32(field.id).u32(quint32(field.data.size())).u32(field.field).bytes(field.data);
    return chain.result();
}

flexDynArray storeOf(const std::vector<Field> &fields)
{
    flexDynArray store;
    EXPECT_EQ(memNewFlexFromChain(store, chainOf(fields)), 0);
    return store;
}

std::vector<Field> fieldsOf(const flexDynArray &store)
{
    std::vector<Field> fields;
    for (const flexRecord &record : store)
        fields.push_back({record.id, record.field, record.data.toByteArray()});
    return fields;
}

int change(flexDynArray &store, quint32 id, quint32 field, const QByteArray &value)
{
    return memChangeFlexData(store, id, field, quint64(value.size()), value.constData());
}
}

TEST(FlexStore, KeepsRecordsInOrder)
{
    flexDynArray store;
    // A store that was merely declared has no storage and refuses values until
    // memNewFlexDynArray() has run.
    EXPECT_EQ(change(store, 1, 1, "no storage yet"), Result::NoStorage);
    memNewFlexDynArray(store, 0);
    // Comes unsorted and sets field 1 of ID 5 twice. The second value replaces the first, so five
    // changes leave four records.
    for (const Field &field :
        std::vector<Field>{{5, 1, "a"}, {3, 1, "b"}, {5, 2, ""}, {4, 7, "d"}, {5, 1, "longer"}})
        ASSERT_EQ(change(store, field.id, field.field, field.data), 0);
    const std::vector<Field> expected = {{3, 1, "b"}, {4, 7, "d"}, {5, 1, "longer"}, {5, 2, ""}};
    EXPECT_EQ(fieldsOf(store), expected);
    // Counts bytes, not records: four heads of 12 bytes and 1 + 1 + 6 + 0 bytes of data make 56.
    EXPECT_EQ(memGetFlexCount(store), 4 * 12 + 8u);
    EXPECT_EQ(memFlexChain(store), chainOf(expected));

    quint64 length = 99;
    char start[3] = "??";
    // At most 2 bytes are copied, so the third element of the array stays zero and ends the
    // string. The length still tells the full size of 6.
    EXPECT_EQ(memGetFlexData(store, 5, 1, start, &length, 2), 0);
    EXPECT_STREQ(start, "lo");
    EXPECT_EQ(length, 6u);
    EXPECT_EQ(memGetFlexDataInfo(store, 5, 2, &length, nullptr), 0);
    EXPECT_EQ(length, 0u);
    // ID 4 exists without a field 1 and ID 6 doesn't exist at all; both give the same result.
    EXPECT_EQ(memGetFlexDataInfo(store, 4, 1, &length, nullptr), Result::NotFound);
    EXPECT_EQ(memGetFlexDataInfo(store, 6, 1, &length, nullptr), Result::NotFound);
}

TEST(FlexStore, WorksOnAllFieldsOfAnID)
{
    const flexDynArray store = storeOf({{1, 1, "a"}, {2, 1, "b"}, {2, 2, "c"}, {3, 1, "d"}});
    EXPECT_EQ(memGetFlexFields(store, 2).size(), 2u);
    EXPECT_EQ(store.from(2)->data, "b");

    flexDynArray part;
    EXPECT_EQ(memExtractFlexItemsForSpecificID(store, 2, part), 0);
    EXPECT_EQ(fieldsOf(part), (std::vector<Field>{{2, 1, "b"}, {2, 2, "c"}}));
    // The failure must leave the earlier extract in place, as the next step still uses it.
    EXPECT_EQ(memExtractFlexItemsForSpecificID(store, 9, part), Result::NotFound);

    flexDynArray target = store;
    // Removes "d" and files both extracted records under ID 3 instead of their former ID 2.
    EXPECT_EQ(memReplaceFlexItemsForSpecificID(part, target, 3), 0);
    EXPECT_EQ(memDeleteAllFlexData(target, 2), 0);
    EXPECT_EQ(memDeleteAllFlexData(target, 2), Result::NotFound);
    EXPECT_EQ(fieldsOf(target), (std::vector<Field>{{1, 1, "a"}, {3, 1, "b"}, {3, 2, "c"}}));

    EXPECT_EQ(memAdjustIDinFlexDynArray(part, 8), 0);
    // Appending moves the records: the source has no storage afterwards.
    EXPECT_EQ(memAppendFlexDynArray(part, target), 0);
    EXPECT_FALSE(memValidFlexDynArray(part));
    EXPECT_EQ(memGetFlexFields(target, 8).size(), 2u);
    // ID 0 comes before the others, so in spite of its name the append has to put this record at
    // the start.
    part = storeOf({{0, 5, "first"}});
    EXPECT_EQ(memAppendFlexDynArray(part, target), 0);
    EXPECT_EQ(target.begin()->data, "first");
    EXPECT_EQ(memGetFlexFields(target, 8).size(), 2u);
}

TEST(FlexStore, ReadsOnlyCompleteChains)
{
    const QByteArray sound = chainOf({{1, 1, "name"}, {2, 1, "other"}});
    QByteArray wrongLength = sound;
    wrongLength[4] = char(0xFF);
    QByteArray hugeLength = sound;
    // The first record takes 16 bytes, so the second length begins at 16 + 4 = 20. In 32 bits this
    // largest length plus a head of 12 would wrap around to 11 and seem to fit.
    hugeLength.replace(20, 4, "\xFF\xFF\xFF\xFF", 4);
    // Up to 11 bytes at the end can't hold a head and are ignored, while a head without its full
    // data spoils the chain. Read in the other byte order, a length of 4 becomes 67,108,864 and
    // points far beyond the end.
    const struct {
        const char *what;
        QByteArray chain;
        int result;
        size_t records;
    } cases[] = {
        {"nothing", {}, 0, 0},
        {"sound", sound, 0, 2},
        {"a rest too short for a head", sound + "12345678901", 0, 2},
        {"cut in the data", sound.chopped(1), Result::BadPosition, 0},
        {"a length beyond the end", wrongLength, Result::BadPosition, 0},
        {"the largest length", hugeLength, Result::BadPosition, 0},
        {"the other byte order", memFlexChain(storeOf({{1, 1, "name"}}), true), Result::BadPosition, 0},
        {"out of order", chainOf({{7, 1, "a"}, {2, 1, "b"}, {7, 2, "c"}}), 0, 3},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // Starts with an old record to show that it is gone in either case: replaced after a
        // success, dropped together with the storage after a failure.
        flexDynArray store = storeOf({{5, 5, "old"}});
        EXPECT_EQ(memNewFlexFromChain(store, c.chain), c.result);
        EXPECT_EQ(fieldsOf(store).size(), c.records);
        EXPECT_EQ(memValidFlexDynArray(store), c.result == 0);
        EXPECT_TRUE(std::is_sorted(store.begin(), store.end(),
            [](const flexRecord &a, const flexRecord &b) { return a.id < b.id; }));
    }
}

TEST(FlexStore, VerifiesAsStrictlyAsRequested)
{
    // The ID keeps its 99 if nothing is wrong. For the empty record the ID before it is reported,
    // 1 and not 2. The same field number under two IDs is no repetition.
    const struct {
        std::vector<Field> fields;
        int strictResult;
        quint32 reported;
    } cases[] = {
        {{{1, 1, "a"}, {1, 2, "b"}, {2, 2, "c"}}, 0, 99},
        {{{1, 1, "a"}, {2, 0, ""}}, Result::EmptyRecord, 1},
        {{{1, 1, "a"}, {1, 2, "b"}, {1, 2, "c"}}, Result::RepeatedField, 1},
    };
    for (const auto &c : cases) {
        quint32 id = 99;
        EXPECT_EQ(memVerifyFlexDynArray(storeOf(c.fields), &id, true), c.strictResult);
        EXPECT_EQ(id, c.reported);
        // Without strictness the empty record and the repeated field are accepted, and the ID may
        // be left out.
        EXPECT_EQ(memVerifyFlexDynArray(storeOf(c.fields), nullptr, false), 0);
    }
}

TEST(FlexStore, CanAddItsOwnValues)
{
    flexDynArray store;
    memNewFlexDynArray(store, 0);
    // With 780 bytes per value the store grows to almost 800,000 bytes, so its storage has to move
    // on the way.
    const QByteArray value = QByteArray("a value that moves when the store grows").repeated(20);
    change(store, 0, 1, value);
    for (quint32 id = 1; id < 1000; ++id) {
        // Points into the very store that is about to grow, so the bytes must be taken over before
        // the old storage goes. Halving the ID leads to a record that already exists.
        const flexRecord source = *store.from(id / 2);
        ASSERT_EQ(memChangeFlexData(store, id, 1, quint64(source.data.size()), source.data.data()), 0);
    }
    for (const flexRecord &record : store)
        ASSERT_EQ(record.data, value);
    // Source and target are the same here, and the records must neither double nor vanish,
    // although an append normally empties its source.
    EXPECT_EQ(memReplaceFlexItemsForSpecificID(store, store, 5), 0);
    EXPECT_EQ(memAppendFlexDynArray(store, store), 0);
    EXPECT_EQ(fieldsOf(store).size(), 1000u);
}

TEST(FlexStore, ACopyNeverChangesWhileItIsRead)
{
    flexDynArray store;
    memNewFlexDynArray(store, 0);
    for (quint32 id = 0; id < 20000; ++id)
        memAddFlexDataAtEnd(store, id, 1, 4, "name");
    std::vector<std::thread> readers;
    for (quint64 round = 0; round < 40; ++round) {
        // The copy is taken on this thread before the change below, so the reader must find the
        // state of its round while the original moves on.
        readers.emplace_back([copy = store, round] {
            quint64 size = 0;
            for (const flexRecord &record : copy)
                size += 12 + quint64(record.data.size());
            // Each earlier round added a head of 12 bytes and the 7 bytes of "comment". Round 2
            // therefore expects 320,000 + 38 bytes.
            EXPECT_EQ(size, 20000 * 16 + round * 19);
        });
        change(store, quint32(round * 400), 2, "comment");
    }
    // A thread that is destroyed without having been joined ends the whole program.
    for (std::thread &reader : readers)
        reader.join();
}

TEST(FlexStore, FindsDifferences)
{
    flexDynArray before;
    memNewFlexDynArray(before, 0);
    // Gives the IDs 0 to 16666 three fields each, except for the last, which gets two.
    for (quint32 id = 0; id < 50000; ++id)
        memAddFlexDataAtEnd(before, id / 3, id % 3, 4, "text");
    flexDynArray after = before;
    change(after, 10, 1, "TEXT");
    // Shifts what follows by 100,000 bytes, so equal records no longer lie at equal positions.
    change(after, 5000, 9, QByteArray(100000, 'x'));
    change(after, 20000, 1, "new");
    memDeleteAllFlexData(after, 7000);
    memDeleteOneFlexDynArrayItem(after, 9000, 2);
    change(after, 12000, 1, "other");
    change(after, 12000, 1, "text"); // back to the old value
    // Walks both ways, since a record missing on one side is an addition seen from the other. ID
    // 7000 exists only before and 20000 only after, yet both must be reported each time, in rising
    // order.
    for (const auto &[a, b] : {std::pair(before, after), std::pair(after, before)}) {
        std::vector<quint32> ids;
        memWalkDifferences(a, b, [&](quint32 id) {
            ids.push_back(id);
            return true;
        });
        EXPECT_THAT(ids, testing::ElementsAre(10, 5000, 7000, 9000, 20000));
    }
}
