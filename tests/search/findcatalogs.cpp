/*
 * Builds catalogs from short item lists, runs queries on them and compares the names found.
 * Catalogs added here are saved in a temporary folder and registered in the global catalog list,
 * where the find engine searches them; the hits then land in a global list of found items.
 * matchesAt takes a shorter way and asks a single row matcher directly, with a time of its own
 * choosing. The functions at the end build the items, rows and dates that tests pass in.
 */
#include "findcatalogs.h"

#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "search/matchers/rowmatcher.h"
#include "search/query/findvocabulary.h"

#include <gtest/gtest.h>

FindCatalogs::FindCatalogs()
{
    initFoundItemsEngine();
    initFindEngine();
}

FindCatalogs::~FindCatalogs()
{
    // Shuts down in reverse order of the constructor, then empties the global list so that the
    // next test starts without these catalogs.
    disposeFindEngine();
    disposeFoundItemsEngine();
    CatalogList::singleton().clear();
}

CatalogRef FindCatalogs::add(const QString &name, const std::vector<FindableItem> &items)
{
    return add(name, findableItems(items));
}

CatalogRef FindCatalogs::add(const QString &name, const ItemData &items)
{
    const CatalogRef catalog = m_folder.create(name + ".tavrolind7", items, false);
    EXPECT_EQ(catalog->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
        block.mNumberOfFiles = items.count();
        fields.insert(CatalogField::Name, name.toUtf8());
        return 0;
    }),
        0);
    EXPECT_EQ(CatalogStorage::save(*catalog), 0);
    CatalogList::singleton().add(catalog);
    return catalog;
}

static QStringList foundNames(bool withCatalogs)
{
    QStringList names;
    for (const ItemRef &hit : fdFoundItemsVextalItemList()) {
        // Hits can also be whole catalogs. Searches by a single row leave them out, searches by a
        // full query keep them.
        if (withCatalogs || hit->isFoundCatalogItem())
            names.append(hit->name());
    }
    return names;
}

QStringList FindCatalogs::find(const findQueryRow &row) const
{
    // The list of found items is global, so hits of an earlier search are removed first.
    dbFoundItemsDeleteAll();
    findByQuery(queryOf({row}), false);
    return foundNames(false);
}

QStringList FindCatalogs::find(const findQueryRecord &query) const
{
    dbFoundItemsDeleteAll();
    findByQuery(query, false);
    return foundNames(true);
}

void FindCatalogs::check(const std::vector<FindCase> &cases) const
{
    for (const FindCase &test : cases) {
        // The names are compared as one string, so their order matters too.
        EXPECT_EQ(find(test.row).join(' ').toStdString(), test.found.toStdString())
            << "kind " << test.row.kind << ", comparison " << test.row.comparison << ", value "
            << test.row.value.toStdString() << ' ' << test.row.number;
    }
}

void FindCatalogs::checkEveryComparison(
    const std::vector<FindCase> &cases, const QList<quint16> &testedElsewhere) const
{
    // An upper limit for the loop below; comparisons numbered 64 or higher would go unnoticed.
    constexpr quint16 moreThanAnyKindHas = 64;
    check(cases);
    QMap<quint16, QList<quint16>> tested;
    for (const FindCase &test : cases) {
        // A case that expects nothing doesn't count as a test of its comparison, since a
        // comparison that never matches would pass it.
        if (!test.found.isEmpty())
            tested[test.row.kind] << test.row.comparison << testedElsewhere;
    }
    for (const quint16 kind : tested.keys()) {
        for (quint16 comparison = 0; comparison < moreThanAnyKindHas; ++comparison) {
            const QString name = findQueryGetStringFromComparison(kind, comparison);
            // A null name means that the kind has no such comparison.
            EXPECT_TRUE(name.isNull() || tested[kind].contains(comparison))
                << "no test case for " << name.toStdString() << " of kind " << kind;
        }
    }
}

std::string matchesAt(const QDateTime &now, const findQueryRow &row, const std::vector<FindableItem> &items)
{
    const CatalogContents catalog = {.data = findableItems(items)};
    const RowMatcherRef matcher = makeRowMatcher(row, {.now = now});
    FindItem item(catalog);
    QStringList names;
    // Without a matcher the result is empty. Record i belongs to items[i], because findableItems
    // appends one record per item in the same order.
    for (size_t i = 0; matcher && i < items.size(); ++i) {
        item.moveTo(*catalog.data.recordAt(i));
        if (matcher->matches(item))
            names.append(items[i].path);
    }
    return names.join(' ').toStdString();
}

ItemData findableItems(const std::vector<FindableItem> &items)
{
    ItemData data;
    memNewDynArrayOf<ItemRecord>(data.items);
    memNewFlexDynArray(data.fields, 0);
    // Maps the path of each folder to its ID; the empty path is the top level with ID 0.
    QMap<QString, quint32> folders = {{"", 0}};
    for (const FindableItem &item : items) {
        const bool isFolder = item.path.endsWith('/');
        const QString path = isFolder ? item.path.chopped(1) : item.path;
        const qsizetype slash = path.lastIndexOf('/');
        ItemRecord record;
        record.id = data.nextItemID();
        // For "Photos/2020/beach" this looks up "Photos/2020". Without a slash the path is empty,
        // which gives 0. A folder not listed before its contents also gives 0, so they would
        // silently end up at the top level.
        record.parent = folders.value(path.first(qMax<qsizetype>(0, slash)));
        record.setSize(item.size);
        record.flags = item.flags | (isFolder ? quint32(ItemFlag::Folder) : 0);
        record.created = convCFDateRefToTamblorTime(item.created);
        record.modified = convCFDateRefToTamblorTime(item.modified);
        record.type = item.type;
        record.creator = item.creator;
        if (isFolder)
            folders.insert(path, record.id);
        memAppendItem(data.items, &record);
        QMap<quint32, QByteArray> fields = item.fields;
        // Without a slash lastIndexOf returned -1, so this takes the whole path. The map is
        // sorted, so the fields of a record are added in ascending order of their keys.
        fields.insert(ItemField::Name, path.sliced(slash + 1).toUtf8());
        for (auto field = fields.begin(); field != fields.end(); ++field)
            memAddFlexDataAtEnd(
                data.fields, record.id, field.key(), quint64(field->size()), field->constData());
    }
    return data;
}

findQueryRecord queryOf(const std::vector<findQueryRow> &rows, bool isAND)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, isAND);
    query.rows = rows;
    return query;
}

findQueryRow textRow(quint16 kind, quint16 comparison, const QString &text)
{
    return {.kind = kind, .comparison = comparison, .valueClass = FindValue::String, .value = text};
}

findQueryRow numberRow(quint16 kind, quint16 comparison, qint64 number)
{
    return {.kind = kind, .comparison = comparison, .valueClass = FindValue::Number, .number = number};
}

findQueryRow dateRow(quint16 kind, quint16 comparison, const QDateTime &date)
{
    // Lets the query code itself encode the date, so that the row looks like one from a real
    // query.
    findQueryRecord query;
    findAddDateParamToQuery(query, kind, comparison, date);
    return query.rows.front();
}

QDateTime civil(int year, int month, int day, int hour, int minute)
{
    // UTC keeps the results independent of the time zone of the computer.
    return QDateTime(QDate(year, month, day), QTime(hour, minute), Qt::UTC);
}
