/*
 * Damages two valid catalogs, one per file format, in random places and puts each result through
 * opening, loading and describing, and now and then through editing and saving. A refusal is as
 * good as a successful load; what counts is that the process survives and that a saved file reads
 * back the same.
 */
#include "catalog/fixtures/samplecatalog.h"
#include "support/filecontent.h"

#include <QDeadlineTimer>
#include <gtest/gtest.h>
#include <random>

// A damaged file is either refused or read, but never crashes the program.
TEST(CatalogFuzz, DamagedFilesAreHarmless)
{
    // An unset variable reads as 0, which becomes one second.
    const int seconds = qMax(1, qEnvironmentVariableIntValue("TAVROLIND_FUZZ_SECONDS"));
    SharedFolder shared;
    std::vector<QByteArray> originals;
    for (const QString name : {"a.tavrolind7", "b.tavrolind"}) {
        shared.create(name, sampleItems({{"Folder/one.jpg", 1}, {"Folder/two.jpg", 2}, {"three", 3}}), true);
        originals.push_back(contentOf(shared.path(name)));
    }

    // The seed depends only on the duration, so the same setting repeats the same damage in the
    // same order.
    std::mt19937 random{quint32(seconds)};
    const quint32 values[] = {0, 1, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 36, 0x01000000};
    int loaded = 0, refused = 0;
    constexpr int fewest = 10; // loaded and refused files, even on a slow machine
    // Runs on after the deadline until both counters have reached 11, as 10 still meets the
    // condition.
    for (const QDeadlineTimer end(seconds * 1000); !end.hasExpired() || qMin(loaded, refused) <= fewest;) {
        QByteArray bytes = originals[random() % 2];
        for (int i = 0, count = 1 + random() % 3; i < count; ++i) {
            // The landing area in the middle has only zeros.
            qsizetype offset = random() % 2 ? random() % 500 : bytes.size() - 1 - random() % 900;
            const quint32 value = random() % 2 ? values[random() % std::size(values)] : random();
            // Half of the offsets are rounded down to a multiple of four, such as 203 to 200, to
            // hit whole numbers. The upper bound leaves room for the four bytes copied next.
            offset = qBound(qsizetype(0), random() % 2 ? offset & ~3 : offset, bytes.size() - 4);
            memcpy(bytes.data() + offset, &value, random() % 2 ? 4 : 1);
        }
        if (random() % 8 == 0)
            bytes.truncate(random() % bytes.size());
        writeFile(shared.path("damaged.tavrolind7"), bytes);

        const CatalogRef catalog = shared.open("damaged.tavrolind7");
        ItemData data;
        if (!catalog || catalog->load(&data) != 0) {
            ++refused;
            continue;
        }
        ++loaded;
        // The text isn't needed; building it makes the program go through the damaged contents.
        description(catalog);
        const bool alsoSave = random() % 16 == 0; // not always, because it is slow
        if (alsoSave && setComment(catalog, "three", "edited") == 0 && CatalogStorage::save(*catalog) == 0) {
            EXPECT_EQ(description(shared.open("damaged.tavrolind7")), description(catalog));
        }
    }
    RecordProperty("loaded", loaded);
    RecordProperty("refused", refused);
}
