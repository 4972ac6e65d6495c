/*
 * Applies the same random edits to a store and to a standard container, and compares the results
 * of calls during the run and the whole content at its end. Copies of both are kept on the way; if
 * a later edit of the store reached the data it shares with a copy, that copy would no longer
 * equal its container. The seeds are fixed, so a run repeats the same edits, but the clock decides
 * how many of them it gets through.
 */
#include "core/base/results.h"
#include "core/stores/flexstore.h"

#include <chrono>
#include <gtest/gtest.h>
#include <map>
#include <random>

// Compares both stores with standard containers through thousands of random edits. Copies made in between
// must never change.
namespace {
using Clock = std::chrono::steady_clock;
// Each of the two tests runs for this long, so a slow machine makes fewer rounds instead of taking
// longer.
constexpr auto testTime = std::chrono::milliseconds(700);

struct RandomItem {
    quint32 id;
    quint32 value;
    char rest[1016]; // large, so that there are many blocks
};

using Items = std::vector<std::pair<quint32, quint32>>;
using Fields = std::map<std::pair<quint32, quint32>, QByteArray>;

// Keeps the order of the array, because the position of an item is part of what is compared. The
// filler bytes are left out.
Items contentOf(const dynArray &array)
{
    Items items;
    memWalkDynArray(array, [&](quint64, const void *bytes) {
        const auto *item = static_cast<const RandomItem *>(bytes);
        items.emplace_back(item->id, item->value);
        return true;
    });
    return items;
}

// Checks two rules on the way that a map would hide by sorting and merging: IDs must not descend,
// and no pair of ID and field may occur twice.
Fields contentOf(const flexDynArray &store)
{
    Fields fields;
    quint32 lastID = 0;
    for (const flexRecord &record : store) {
        EXPECT_LE(lastID, record.id);
        lastID = record.id;
        EXPECT_TRUE(fields.emplace(std::pair(record.id, record.field), record.data.toByteArray()).second);
    }
    return fields;
}
}

TEST(Stores, ArrayBehavesLikeAVector)
{
    std::mt19937 random(1);
    const auto upTo = [&](quint64 limit) { return quint64(random() % limit); };
    dynArray array;
    ASSERT_EQ(memNewDynArrayOf<RandomItem>(array), 0);
    Items expected;
    std::vector<std::pair<dynArray, Items>> copies;
    const auto end = Clock::now() + testTime;
    for (int round = 0; Clock::now() < end; ++round) {
        // Rounds 0 to 19999 insert in 7 of 10 cases, rounds 20000 to 39999 in 2 of 10, and so on
        // in turn, so that blocks are both filled and emptied.
        const bool shrinking = round / 20000 % 2 == 1;
        // May equal the size, which is right for an insertion at the end. Deleting and replacing
        // need an existing item, so such a round changes nothing there.
        const quint64 at = upTo(expected.size() + 1);
        const RandomItem item = {quint32(random()), quint32(round), {}};
        if (upTo(10) < (shrinking ? 2 : 7)) {
            ASSERT_EQ(memInsertOneItem(array, at, &item), 0);
            expected.insert(expected.begin() + qptrdiff(at), {item.id, item.value});
        } else if (at < expected.size() && upTo(3) > 0) {
            ASSERT_EQ(memDeleteOneItem(array, at), 0);
            expected.erase(expected.begin() + qptrdiff(at));
        } else if (at < expected.size()) {
            ASSERT_EQ(memSetItem(array, at, &item), 0);
            expected[at] = {item.id, item.value};
        }
        ASSERT_EQ(memGetItemCount(array), expected.size());
        const quint64 seen = upTo(expected.size() + 1);
        // The ID is the item's first field. A position beyond the end gives 0xFFFFFFFF instead of
        // an error.
        ASSERT_EQ(memGetItemID(array, seen), seen < expected.size() ? expected[seen].first : 0xFFFFFFFF);
        if (round % 5000 == 0)
            copies.emplace_back(array, expected);
        // The copy from round 0 is compared in round 25000, when the sixth copy has been made, so
        // it has lived through 25000 rounds of edits.
        if (copies.size() > 5) {
            ASSERT_EQ(contentOf(copies.front().first), copies.front().second);
            copies.erase(copies.begin());
        }
    }
    ASSERT_EQ(contentOf(array), expected);
    for (const auto &[copy, content] : copies)
        ASSERT_EQ(contentOf(copy), content);
}

TEST(Stores, FlexibleStoreBehavesLikeAMap)
{
    std::mt19937 random(2);
    const auto upTo = [&](quint64 limit) { return quint32(random() % limit); };
    const QByteArray text(200000, 'x');
    flexDynArray store;
    ASSERT_EQ(memNewFlexDynArray(store, 0), 0);
    Fields expected;
    std::vector<std::pair<flexDynArray, Fields>> copies;
    const auto end = Clock::now() + testTime;
    for (int round = 0; Clock::now() < end; ++round) {
        const bool shrinking = round / 20000 % 2 == 1;
        const quint32 id = upTo(5000);
        const quint32 field = upTo(5);
        const auto known = expected.find({id, field});
        if (upTo(10) < (shrinking ? 2 : 7)) {
            // About one value in 200 can have up to 199999 bytes, the others have at most 59.
            // Empty values occur too and must count as existing fields.
            const QByteArray value = text.first(upTo(200) == 0 ? upTo(text.size()) : upTo(60));
            ASSERT_EQ(memChangeFlexData(store, id, field, quint64(value.size()), value.constData()), 0);
            expected[{id, field}] = value;
        } else if (upTo(4) > 0) {
            ASSERT_EQ(memDeleteOneFlexDynArrayItem(store, id, field),
                known == expected.end() ? Result::NotFound : Result::Ok);
            if (known != expected.end())
                expected.erase(known);
        } else {
            // The map is sorted by ID and then by field, so all fields of an ID lie between these
            // two positions. If they are equal, the ID has none.
            const auto first = expected.lower_bound({id, 0});
            const auto last = expected.lower_bound({id + 1, 0});
            ASSERT_EQ(memDeleteAllFlexData(store, id), first == last ? Result::NotFound : Result::Ok);
            expected.erase(first, last);
        }
        const quint32 other = upTo(5000);
        quint64 length = 0;
        const auto seen = expected.find({other, field});
        ASSERT_EQ(memGetFlexDataInfo(store, other, field, &length, nullptr),
            seen == expected.end() ? Result::NotFound : Result::Ok);
        // A missing field must leave the length at 0.
        ASSERT_EQ(length, seen == expected.end() ? 0 : quint64(seen->second.size()));
        if (round % 5000 == 0)
            copies.emplace_back(store, expected);
    }
    ASSERT_EQ(contentOf(store), expected);
    for (const auto &[copy, content] : copies)
        ASSERT_EQ(contentOf(copy), content);

    // A chain written and read with the same byte order must restore every record.
    flexDynArray again;
    ASSERT_EQ(memNewFlexFromChain(again, memFlexChain(store, true), true), 0);
    EXPECT_EQ(contentOf(again), expected);
}
