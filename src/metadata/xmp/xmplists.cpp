/*
 * Reads lists of keywords, people, albums and annotations that several schemas store in parallel,
 * and merges them. DistinctTexts collects most of them: it drops empty and repeated texts and
 * tells the caller when a record's field is full. The order in which sources are added matters,
 * because the first spelling of a text is the one that stays. Albums and keywords can share one
 * list, so albums are what remains after comparing it with all keyword lists.
 */
#include "metadata/xmp/xmplists.h"

#include <QSet>

namespace {
// Keeps texts in the order of their arrival. With Qt::CaseInsensitive, "Ann" and "ann" are one
// text, and the first spelling is kept.
class DistinctTexts {
public:
    explicit DistinctTexts(Qt::CaseSensitivity sensitivity, XmpListSize size = XmpListSize::OfRecord)
        : m_sensitivity(sensitivity)
        , m_size(size)
    {
    }

    // Returns false if the list is long enough.
    bool add(const QString &text)
    {
        constexpr qsizetype longestField = 65535; // in bytes, so there are never more characters
        const QString key = m_sensitivity == Qt::CaseSensitive ? text : text.toCaseFolded();
        // Skipped texts return true, since they use no space and the caller should go on.
        if (text.isEmpty() || m_known.contains(key))
            return true;
        m_known.insert(key);
        m_texts.append(text);
        // The extra 1 is for the separator between entries.
        m_length += text.size() + 1;
        // The text that exceeds the limit is already in the list, so the result can be slightly
        // longer than the limit.
        return m_size == XmpListSize::Whole || m_length <= longestField;
    }
    void addItems(const XmpMeta &meta, const char *schema, const char *name)
    {
        meta.forEachItem(schema, name, [this](const QString &item) { return add(item); });
    }
    bool hasBeginning(const QString &beginning) const
    {
        return std::any_of(m_texts.begin(), m_texts.end(),
            [&](const QString &text) { return text.startsWith(beginning, Qt::CaseInsensitive); });
    }
    QStringList texts() const { return m_texts; }

private:
    const Qt::CaseSensitivity m_sensitivity;
    const XmpListSize m_size;
    QSet<QString> m_known;
    QStringList m_texts;
    qsizetype m_length = 0;
};

void addXinetFields(const XmpMeta &meta, DistinctTexts &fields)
{
    static constexpr struct {
        const char *property;
        const char *name;
    } table[] = {
        {"usage_end_date", "End Date="},
        {"usage_start_date", "Begin Date="},
        {"Supplier_Name", "Supplier Name="},
        {"Region", "Region="},
        {"FILEID", "FILEID="},
        {"URGENT", "URGENT="},
    };
    const QByteArray schema = xmpSchemaForPrefix("xwnv");
    for (const auto &row : table) {
        const std::optional<QString> value =
            schema.isEmpty() ? std::nullopt : meta.property(schema, row.property);
        // Annotations that people have entered come first, so an existing "region=North" keeps
        // this table from adding another Region.
        if (value && !fields.hasBeginning(row.name))
            fields.add(row.name + *value);
    }
}

QString eventOf(const XmpMeta &meta)
{
    for (const char *schema : {XmpSchema::expressionMedia, XmpSchema::mediaPro}) {
        // An event that exists ends the search even if it is empty; the IPTC event is used only if
        // neither schema has the property.
        if (const std::optional<QString> event = meta.property(schema, "Event"))
            return *event;
    }
    return meta.localizedText(XmpSchema::iptcExtension, "Event").value_or(QString());
}
}

QStringList xmpGetPersonsList(const XmpMeta &meta, XmpListSize size)
{
    DistinctTexts persons(Qt::CaseInsensitive, size);
    persons.addItems(meta, XmpSchema::iptcExtension, "PersonInImage");
    persons.addItems(meta, XmpSchema::expressionMedia, "People");
    persons.addItems(meta, XmpSchema::mediaPro, "People");
    const QByteArray faces = "mwg-rs:Regions/mwg-rs:RegionList";
    const int count = meta.itemCount(XmpSchema::regions, faces);
    for (int face = 1; face <= count; ++face) {
        const QByteArray region = faces + '[' + QByteArray::number(face) + ']';
        // A region without a type counts as a face, so its name isn't lost.
        const QString type = meta.property(XmpSchema::regions, region + "/mwg-rs:Type").value_or("Face");
        // Other regions are pets, barcodes and focus areas.
        const bool isPerson = type.compare("Face", Qt::CaseInsensitive) == 0;
        const auto name = meta.property(XmpSchema::regions, region + "/mwg-rs:Name");
        if (isPerson && name && !persons.add(*name))
            break;
    }
    return persons.texts();
}

QStringList xmpGetCustomFieldsList(const XmpMeta &meta)
{
    DistinctTexts fields(Qt::CaseInsensitive);
    for (const char *schema : {XmpSchema::expressionMedia, XmpSchema::mediaPro}) {
        // Entries without "=" are no annotations. They return true so that the loop continues with
        // the next one.
        meta.forEachItem(schema, "UserFields",
            [&](const QString &field) { return !field.contains('=') || fields.add(field); });
    }
    addXinetFields(meta, fields);
    const QString event = eventOf(meta);
    if (!event.isEmpty())
        fields.add("Event=" + event);
    return fields.texts();
}

void xmpAddCatalogSet(QStringList &sets, const QString &set)
{
    if (sets.contains(set, Qt::CaseInsensitive))
        return;
    // A longer path replaces its known beginning: "Trips" followed by "Trips|Rome" leaves only
    // "Trips|Rome". The added "|" keeps "Trip" from matching as a beginning of "Trips|Rome".
    const auto parent = std::find_if(sets.begin(), sets.end(),
        [&](const QString &known) { return set.startsWith(known + '|', Qt::CaseInsensitive); });
    if (parent == sets.end())
        sets.append(set);
    else
        *parent = set;
}

// Lists that separate levels with "/" store a "/" in a keyword as "\\".
static QString pathOfEntry(QString entry, QChar levelMark)
{
    // The order matters: "A/B\\C" first becomes "A|B\\C" and then "A|B/C". The other way round,
    // the slash inside the keyword would turn into a level.
    return levelMark == u'/' ? entry.replace(u'/', u'|').replace(u'\\', u'/') : entry;
}

QStringList XmpKeywordCopy::entriesFor(const QStringList &keywords) const
{
    QStringList entries = keywords;
    // Reverses pathOfEntry(), again in a fixed order: "A|B/C" becomes "A|B\\C" and then "A/B\\C".
    // Slashes inside keywords must be replaced before new ones appear as level marks.
    if (levelMark == u'/')
        entries.replaceInStrings("/", "\\").replaceInStrings("|", "/");
    return entries;
}

static XmpKeywordCopy keywordCopy(const XmpMeta &meta, const char *schema, const char *name, QChar levelMark)
{
    XmpKeywordCopy copy = {schema, name, levelMark};
    for (const QString &entry : meta.items(schema, name))
        copy.paths.append(pathOfEntry(entry, levelMark));
    return copy;
}

static std::vector<XmpKeywordCopy> copiesOfKeywordsAlone(const XmpMeta &meta)
{
    return {keywordCopy(meta, XmpSchema::digiKam, "TagsList", '/'),
        keywordCopy(meta, XmpSchema::microsoftPhoto, "LastKeywordXMP", '/')};
}

// In this list, Media Pro stores albums, but digiKam stores keywords.
static QStringList setsThatAreNoKeywords(const XmpMeta &meta, QStringList sets)
{
    // Compares with plain keywords, hierarchical ones and the copies in other lists. The match is
    // exact, so a set that differs from a keyword only in case stays a set.
    QStringList keywords =
        meta.items(XmpSchema::dc, "subject") + meta.items(XmpSchema::lightroom, "hierarchicalSubject");
    for (const XmpKeywordCopy &copy : copiesOfKeywordsAlone(meta))
        keywords += copy.paths;
    sets.removeIf([&](const QString &set) { return keywords.contains(set); });
    return sets;
}

std::vector<XmpKeywordCopy> xmpKeywordCopies(const XmpMeta &meta)
{
    std::vector<XmpKeywordCopy> copies = copiesOfKeywordsAlone(meta);
    XmpKeywordCopy sets = keywordCopy(meta, XmpSchema::mediaPro, "CatalogSets", '|');
    // Needs the complete list, so it runs before the next line removes these sets from the paths.
    // Afterwards each entry is either in paths, as a keyword, or in others.
    sets.others = setsThatAreNoKeywords(meta, sets.paths);
    sets.paths.removeIf([&](const QString &set) { return sets.others.contains(set); });
    copies.push_back(sets);
    return copies;
}

QStringList xmpGetCatalogSetList(const XmpMeta &meta, XmpListSize size)
{
    QStringList sets;
    // The second schema is read only if the first yields no sets, so the two lists are never
    // mixed.
    for (const char *schema : {XmpSchema::expressionMedia, XmpSchema::mediaPro}) {
        DistinctTexts items(Qt::CaseInsensitive, size);
        items.addItems(meta, schema, "CatalogSets");
        const bool mayBeKeywords = schema == XmpSchema::mediaPro && !items.texts().isEmpty();
        // Only the Media Pro list is compared with the keywords; if it is empty, reading them is
        // skipped.
        for (const QString &item : mayBeKeywords ? setsThatAreNoKeywords(meta, items.texts()) : items.texts())
            xmpAddCatalogSet(sets, item);
        if (!sets.isEmpty())
            break;
    }
    return sets;
}

QStringList xmpGetKeywords(const XmpMeta &meta, XmpListSize size)
{
    // Unlike people, keywords that differ only in case are kept apart.
    DistinctTexts keywords(Qt::CaseSensitive, size);
    keywords.addItems(meta, XmpSchema::dc, "subject");
    return keywords.texts();
}

// Programs that know only plain keywords leave this list as it was. So what people have removed or corrected
// there isn't a keyword any more.
QStringList xmpGetHierarchicalKeywords(const XmpMeta &meta, XmpListSize size)
{
    const QStringList subject = meta.items(XmpSchema::dc, "subject");
    const QSet<QString> plain(subject.begin(), subject.end());
    // Without any plain keywords there is nothing to compare with, so then every path is accepted.
    const bool canBeOutdated = meta.has(XmpSchema::dc, "subject");
    DistinctTexts keywords(Qt::CaseSensitive, size);
    meta.forEachItem(XmpSchema::lightroom, "hierarchicalSubject", [&](const QString &path) {
        // "Places|Rome" stays if the plain keywords contain either the whole path or just "Rome".
        const bool isThere = plain.contains(path) || plain.contains(path.section(u'|', -1));
        // An outdated path returns true without being added, so the paths after it are still read.
        return (canBeOutdated && !isThere) || keywords.add(path);
    });
    return keywords.texts();
}
