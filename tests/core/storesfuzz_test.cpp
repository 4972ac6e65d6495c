/*
 * Feeds damaged copies of sound data to the readers of both stores. A damaged chain is either
 * refused, leaving no valid store, or gives a store whose records are in ascending ID order, whose
 * sizes add up and which can still be edited. A damaged small buffer must not hand out a pointer
 * outside its own bytes, and it must still take and return a new item.
 */
#include "core/stores/flexstore.h"
#include "core/stores/miniflexstore.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

// Chains and small buffers come from files and from the pipe.

TEST(StoresFuzz, DamagedChainsAreRefusedOrComplete)
{
    flexDynArray sound;
    memNewFlexDynArray(sound, 0);
    // Up to three fields share an ID: 3, 4 and 5 become fields 0, 1 and 2 of ID 1. The data grows
    // from 1 to 29 bytes.
    for (quint32 id = 1; id < 30; ++id)
        memAddFlexDataAtEnd(sound, id / 3, id % 3, id, QByteArray(int(id), 'x').constData());
    quint64 accepted = 0;
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const bool bigEndian = fuzzer.upTo(2) == 1;
        const QByteArrayView chain = fuzzer.damaged(memFlexChain(sound, bigEndian));
        flexDynArray store;
        if (memNewFlexFromChain(store, chain, bigEndian) != 0) {
            ASSERT_FALSE(memValidFlexDynArray(store));
            continue;
        }
        ++accepted;
        ASSERT_LE(memGetFlexCount(store), quint64(chain.size()));
        // A record counts 12 bytes besides its data, so a tail of up to 11 bytes can't be another
        // record.
        ASSERT_LT(quint64(chain.size()) - memGetFlexCount(store), 12u);
        quint64 size = 0;
        quint32 lastID = 0;
        for (const flexRecord &record : store) {
            ASSERT_LE(lastID, record.id);
            lastID = record.id;
            size += 12 + quint64(record.data.size());
        }
        ASSERT_EQ(size, memGetFlexCount(store));
        const quint32 id = fuzzer.upTo(10);
        ASSERT_EQ(memChangeFlexData(store, id, 7, 5, "value"), 0);
        quint64 length = 0;
        ASSERT_EQ(memGetFlexDataInfo(store, id, 7, &length, nullptr), 0);
        ASSERT_EQ(length, 5u);
    }
    // Without this, a loader that refuses every chain would pass.
    EXPECT_GT(accepted, 0u);
}

TEST(StoresFuzz, DamagedSmallBuffersAreNeverReadBeyondTheirEnd)
{
    miniFlexDynArray sound;
    for (quint16 tag = 1; tag < 8; ++tag)
        memAppendMiniFDAData(sound, tag, tag * 3u, "a text that is long enough");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QByteArrayView bytes = fuzzer.damaged(sound.bytes);
        // The array refers to the fuzzer's bytes without copying them, so returned pointers can be
        // compared with their limits.
        miniFlexDynArray buffer = {QByteArray::fromRawData(bytes.data(), bytes.size())};
        quint32 length = 0;
        const char *data = nullptr;
        for (quint16 tag = 0; tag < 9; ++tag) {
            if (memGetMiniFDAInfo(buffer, tag, &length, &data) != 0)
                continue;
            ASSERT_GE(data, bytes.data());
            ASSERT_LE(data + length, bytes.data() + bytes.size());
        }
        memDeleteOneMiniFDAItem(buffer, quint16(fuzzer.upTo(9)));
        while (memDeleteOneMiniFDAItem(buffer, 500) == 0) { } // the damage may have created some
        ASSERT_EQ(memAppendMiniFDAData(buffer, 500, 3, "new"), 0);
        ASSERT_EQ(memGetMiniFDAInfo(buffer, 500, &length, &data), 0);
        ASSERT_EQ(QByteArray(data, length), "new");
    }
}
