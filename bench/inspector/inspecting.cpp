// How long people wait while the inspector follows their selection.
#include "../screenless.h"
#include "catalog/database/database.h"
#include "catalog/fixtures/standins.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/library/catalogadding.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"
#include "inspector/inspector.h"
#include "inspector/rowview.h"

#include <QElapsedTimer>
#include <cstdio>

static constexpr quint32 photos = 200'000;

// Each photo has its own caption. Everything else is shared, as in photos of one trip.
static NewCatalog journey()
{
    NewCatalog catalog;
    catalog.fields = {{CatalogField::Name, "Journey"}, {CatalogField::VolumeName, "Journey"}};
    memNewDynArrayOf<ItemRecord>(catalog.data.items, photos);
    memNewFlexDynArray(catalog.data.fields, 0);
    iptcFullData iptc{.rating = 3};
    iptc.texts[IptcText::City] = "Oslo";
    iptc.texts[IptcText::CopyrightNotice] = "Ada";
    for (quint32 id = 1; id <= photos; ++id) {
        ItemRecord record;
        record.id = id;
        record.flags = ItemFlag::HasBlocks;
        record.setSize(5'000'000);
        memAppendItem(catalog.data.items, &record);
        iptc.texts[IptcText::Caption] = "Photo " + QString::number(id);
        // There are thirty different days: photos 1, 31 and 61 all have the keyword "Day 1". The
        // other two keywords are the same for all photos.
        iptc.texts[IptcText::Keywords] = "Norway\nJourney\nDay " + QString::number(id % 30);
        // `packed` has to live until the field is added, because the call below gets a pointer
        // into it.
        const QByteArray name = "IMG_" + QByteArray::number(id) + ".jpg", packed = iptc.encode();
        memAddFlexDataAtEnd(catalog.data.fields, id, ItemField::Name, quint64(name.size()), name.constData());
        memAddFlexDataAtEnd(
            catalog.data.fields, id, ItemField::Iptc, quint64(packed.size()), packed.constData());
    }
    return catalog;
}

// Says of every path that it can be written, so the inspector's behavior does not depend on a real
// tool or on files, which these photos do not have.
struct Writable : MetadataTool {
    bool canWrite(const QString &) override { return true; }
};

// Waits until `isDone`. Returns the total time; `longest` is the longest time that the window was blocked.
static double wait(const std::function<void()> &begin, const std::function<bool()> &isDone, double &longest)
{
    QElapsedTimer all, turn;
    all.start();
    longest = 0;
    // The first pass begins without asking `isDone`, which could still be true for what was shown
    // before.
    for (bool isFirst = true; isFirst || !isDone(); isFirst = false) {
        turn.start();
        if (isFirst)
            begin();
        QApplication::processEvents();
        // A turn consists of one round of events, and the first one also includes `begin`. If the
        // turns take 0.02, 0.15 and 0.01 s, the longest is 0.15 s. The time for asking `isDone`
        // counts only in the total.
        longest = qMax(longest, double(turn.nsecsElapsed()) / 1e9);
    }
    return double(all.nsecsElapsed()) / 1e9;
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const QTemporaryDir folder;
    VXCoreDatabase database;
    database.initWithPath(folder.path(), true).logFailure("initWithPath");
    // The catalog is added only after loading has ended. Until then, the run loop gets short
    // turns.
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    quint32 catalog = 0;
    if (lsAddNewCatalog(journey(), &catalog) != 0)
        qFatal("no room for the catalog");
    // Both are declared before the inspector and so destroyed after it. They stay in place as long
    // as it exists.
    const Installed<MediumAt> medium(folder.path());
    const Installed<Writable> tool;

    VXInspector inspector;
    inspector.resize(320, 900);
    inspector.show();
    // Asks for the rows at each call, because they can change between two turns of the event loop.
    const auto shows = [&](VXInspectorFieldTag tag) {
        const auto rows = inspector.rows();
        return std::ranges::any_of(rows, [&](const RowView *row) { return row->row().tag == tag; });
    };
    double longest = 0, sum = 0, worst = 0;
    constexpr int steps = 50;
    // Shows 51 items but counts only 50, the items 2 to 51. This is why the sum is divided by
    // `steps` below.
    for (quint32 id = 1; id <= steps + 1; ++id) {
        const ItemRef item = VextalItem::itemWithCatItem(catalog, id);
        // The names are all different, as in "IMG_7.jpg", so a row that is left from the item
        // before cannot end the wait.
        const auto isShown = [&] {
            const auto rows = inspector.rows();
            return std::ranges::any_of(
                rows, [&](const RowView *row) { return row->row().text == item->name(); });
        };
        const double seconds = wait([&] { inspector.newSelection({item}); }, isShown, longest);
        if (id > 1) { // the first one creates the widgets
            sum += seconds;
            worst = qMax(worst, seconds);
        }
    }
    std::printf(
        "the next item          %.1f ms, at most %.1f ms (target: 50)\n", sum / steps * 1000, worst * 1000);

    ItemList all;
    for (quint32 id = 1; id <= photos; ++id)
        all << VextalItem::itemWithCatItem(catalog, id);
    for (int run = 0; run < 3; ++run) {
        // Empties the inspector first and lets it handle that. Otherwise the headline row of the
        // run before could end the next wait at once.
        inspector.newSelection({});
        QApplication::processEvents();
        const double seconds = wait([&] { inspector.newSelection(all); },
            [&] { return shows(VXInspectorFieldTag::Headline); }, longest);
        std::printf("200,000 compared       %.2f s (target: 1), window held for %.3f s (target: 0.1)\n",
            seconds, longest);
    }
}
