// Searches a million items in 20 catalogs: first items with just a name, then photos with 400 bytes of text
// each. Each figure is the best of a few runs.
#include "../timing.h"
#include "catalog/database/database.h"
#include "catalog/library/catalogadding.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "platform/system/childprocess.h"
#include "search/findengine.h"
#include "search/found/founditems.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <cstdio>
#include <random>

namespace {
// Together 20 × 50,000 = 1,000,000 items. Ids count from 1 in each catalog, so an item is known
// only by its catalog and id together.
constexpr quint32 catalogs = 20, itemsEach = 50'000;

// The number of hits is read here, not passed in, so the search that `time` belongs to must be the
// last one that ran. Callers get this by measuring inside the argument list, which is evaluated
// before the body.
void report(const char *what, const Time &time, const QString &target)
{
    std::printf("  %-32s %7.1f ms (%6.1f ms of processor) %7llu hits  %s\n", what, time.seconds * 1e3,
        time.processor * 1e3, dbFoundItemsGetAmount(), qPrintable(target));
}

// Two in five names begin with "IMG_", one in a thousand with "Sunset".
QByteArray nameOf(quint32 item, std::mt19937 &random)
{
    // Drawn before any branch, so each name uses up exactly one random number whatever its form.
    const QByteArray number = QByteArray::number(quint32(random() % 1'000'000));
    if (item % 5 < 2)
        return "IMG_" + number + ".jpg";
    // These get past the test above because 2 % 5 is 2. Ids 2, 1002 and so on to 49,002 make 50 in
    // each catalog and 1,000 in all.
    if (item % 1000 == 2)
        return "Sunset " + number + ".jpg";
    // The two escaped bytes are the UTF-8 form of one letter, so one name in 25 isn't plain ASCII.
    return item % 25 == 3 ? "Ferien in K\xC3\xB6ln " + number + ".tif"
                          : "Minutes of the meeting " + number + ".png";
}

// Adds random words until the text is long enough, then cuts it to exactly `length` UTF-16 units,
// often inside a word. With length 10, "harbour " and "evening " give "harbour ev".
QString sentence(int length, std::mt19937 &random)
{
    static const QStringList words =
        QString("harbour evening family garden mountain river market station bridge "
                "winter portrait street the of with near old small")
            .split(' ');
    QString text;
    while (text.size() < length)
        text += (random() % 200 == 0 ? "Zürich" : words[qsizetype(random() % size_t(words.size()))]) + ' ';
    return text.first(length);
}

// 400 bytes of text including the name. One in ten has a letter that isn't ASCII.
QMap<quint32, QByteArray> metadata(std::mt19937 &random)
{
    // Ratings are 0 to 5, each about equally often, which decides how many hits the rating
    // searches get.
    iptcFullData iptc = {.rating = int(random() % 6), .persons = sentence(20, random)};
    iptc.texts[IptcText::Caption] = sentence(200, random);
    // Puts each word on a line of its own, so "harbour evening" becomes two keywords.
    iptc.texts[IptcText::Keywords] = sentence(80, random).replace(' ', '\n');
    iptc.texts[IptcText::City] = sentence(10, random);
    iptc.texts[IptcText::CopyrightNotice] = sentence(25, random);
    // % binds before <<, so the last value is 100 shifted by 0 to 5: 100, 200, 400, 800, 1600 or
    // 3200, which all fit in 16 bits.
    exifDataRecord exif = {1, false, TMTime(30'000'000 + random() % 5'000'000), quint16(100 << random() % 6)};
    exif.exifStrings = {"", "Maker of cameras", "Model 7", "Darkroom 12.0 beta"};
    return {{ItemField::MediaInfo, tmMediaInfo{MediaType::Jpeg, 24, 6000 << 16 | 4000}.encode()},
        {ItemField::Iptc, iptc.encode()}, {ItemField::Exif, exif.encode()}};
}

// Seeded with the catalog's number, so every run of the program gets the same items. The names
// also go to a text file, where ripgrep can search the same data.
void addCatalog(quint32 number, bool withMetadata, QFile &names)
{
    std::mt19937 random(number);
    NewCatalog catalog;
    catalog.fields = {{CatalogField::Name, "Disk " + QByteArray::number(number)}};
    catalog.block.mNumberOfFiles = itemsEach;
    memNewDynArrayOf<ItemRecord>(catalog.data.items, itemsEach);
    memNewFlexDynArray(catalog.data.fields, 0);
    for (quint32 id = 1; id <= itemsEach; ++id) {
        const ItemRecord record = {.id = id};
        memAppendItem(catalog.data.items, &record);
        QMap<quint32, QByteArray> fields = withMetadata ? metadata(random) : QMap<quint32, QByteArray>();
        // insert() returns the place of the new value, so the name is stored and written in one
        // step. With one name on each line, a count of lines is a count of items.
        names.write(*fields.insert(ItemField::Name, nameOf(id, random)) + '\n');
        // QMap goes through its keys in ascending order, so the fields are appended sorted by item
        // id and then by field.
        for (auto field = fields.cbegin(); field != fields.cend(); ++field)
            memAddFlexDataAtEnd(
                catalog.data.fields, id, field.key(), quint64(field->size()), field->constData());
    }
    quint32 id = 0;
    if (lsAddNewCatalog(std::move(catalog), &id) != 0)
        qFatal("no room for the catalogs");
}

// Makes a query with one condition. Callers can add more to the result, as measureMetadata() does.
findQueryRecord textQuery(quint16 kind, const QString &text, quint16 comparison = FindText::Contains)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddStringParamToQuery(query, kind, comparison, text);
    return query;
}

// The old hits are deleted before each run, outside the measured time. Nothing deletes them after
// the last run, so report() can count the hits of a single run.
Time timeOf(const findQueryRecord &query)
{
    return bestTime(dbFoundItemsDeleteAll, [&] { findByQuery(query, false); });
}

// Makes the goal for a name search: twice the time of rg, which counts the matching lines
// regardless of case. The factor 2e3 doubles and turns seconds into milliseconds, so 0.02 s gives
// 40.0 ms. Starting the process is part of that time.
QString twiceRipgrep(const QString &text, const QString &namesPath)
{
    const QString ripgrep = platform::findProgram("rg");
    if (ripgrep.isEmpty())
        return "(rg is not installed)";
    const Time time = bestTime([] {}, [&] { platform::runChild(ripgrep, {"-ic", text, namesPath}, 60'000); });
    return QString("(at most %1 ms: twice rg -ic)").arg(2e3 * time.seconds, 0, 'f', 1);
}

void measurePhotos()
{
    findQueryRecord photos = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddKindParamToQuery(photos, FindKind::Kind, FindChoice::Is, FindFileKind::Photo);
    findAddIntegerParamToQuery(photos, FindKind::Rating, FindRating::Is, 0);
    report("photos without stars", timeOf(photos), "");
}

// The texts go from no hits to many: "zebra" is in no name, "sunset" in 1,000 and "img_" in
// 400,000, apart from case.
void measureNames(const QString &namesPath)
{
    for (const char *text : {"zebra", "sunset", "img_"}) {
        const Time time = timeOf(textQuery(FindKind::Name, text));
        report(qPrintable(QString("name contains \"%1\"").arg(text)), time, twiceRipgrep(text, namesPath));
    }
}

void measureMetadata()
{
    // "zebra" is never among the words, "zürich" replaces about one word in 200 and needs letters
    // beyond ASCII compared, and "garden" is one of the 18 usual words.
    for (const char *text : {"zebra", "zürich", "garden"}) {
        report(qPrintable(QString("any text contains \"%1\"").arg(text)),
            timeOf(textQuery(FindKind::AnyText, text)), "(at most 200 ms)");
    }
    // The three conditions look at different fields. The limits 400 and 3 lie inside the generated
    // ranges, so neither condition is trivial.
    findQueryRecord three = textQuery(FindKind::Tags, "harbour", FindTags::OneIs);
    findAddIntegerParamToQuery(three, FindKind::Exif, FindExif::IsoHigher, 400);
    findAddIntegerParamToQuery(three, FindKind::Rating, FindRating::More, 3);
    report("keyword, ISO and rating", timeOf(three), "(at most 300 ms)");
}

// Uses a search that takes several seconds.
void measureNotifications()
{
    QObject observer;
    QElapsedTimer timer;
    Notifications::center().observe(
        Notify::NewFounds, &observer, [&] { std::printf(" %lld", timer.elapsed()); });
    std::printf("  new hits are told after");
    dbFoundItemsDeleteAll();
    timer.start();
    // Matches a word that comes three times in a row, such as "old old old ". The back references
    // make this slow enough to watch hits arrive.
    findByQuery(textQuery(FindKind::AnyText, "(\\w+) \\1 \\1 ", FindText::Regex), false);
    std::printf(" ms of %lld (first within 50, then each 1000)\n", timer.elapsed());
}

// Returns only when loading is done, so no later measurement includes it. Running the event loop
// in steps of 5 ms lets pending events be handled meanwhile.
std::unique_ptr<VXCoreDatabase> openDatabase(const QString &path)
{
    auto database = std::make_unique<VXCoreDatabase>();
    database->initWithPath(path, true).logFailure("initWithPath");
    while (!database->doneLoading())
        RunLoop::runFor(0.005);
    return database;
}

void measure(bool withMetadata)
{
    std::printf(withMetadata ? "Photos with metadata\n" : "Names only\n");
    // Declared before the database and thus destroyed after it, so the folder is still there while
    // the database closes.
    const QTemporaryDir folder, elsewhere;
    std::unique_ptr<VXCoreDatabase> database = openDatabase(folder.path());
    QFile names(elsewhere.filePath("names.txt"));
    names.open(QIODevice::WriteOnly);
    for (quint32 number = 0; number < catalogs; ++number)
        addCatalog(number, withMetadata, names);
    // Writes out what is still buffered, since rg reads this file from another process.
    names.close();

    // The explicit reset() matters: a plain assignment would create the new database while the old
    // one still exists.
    const auto restart = [&] {
        dbFoundItemsDeleteAll();
        database.reset();
        CatalogList::singleton().clear();
        database = openDatabase(folder.path());
    };
    // Only once, because a second time would use memory that this process already has.
    report("first search after a start",
        bestTime(
            restart, [] { findByQuery(textQuery(FindKind::Name, "sunset"), false); }, 1),
        "(at most 1000 ms)");
    measureNames(names.fileName());
    measurePhotos();
    if (withMetadata) {
        measureMetadata();
        measureNotifications();
    }
}
}

int main(int argc, char **argv)
{
    // The variables must be set before the application and the engines exist, so that settings and
    // caches go to a temporary folder instead of the real home.
    const QTemporaryDir home;
    for (const char *variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, home.path().toUtf8());
    const QCoreApplication application(argc, argv);
    initFoundItemsEngine();
    initFindEngine();
    measure(false);
    measure(true);
    disposeFindEngine();
    disposeFoundItemsEngine();
}
