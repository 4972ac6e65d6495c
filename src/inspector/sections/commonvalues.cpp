/*
 * Compares the selected items on several threads and reports what they share. commonValues()
 * splits the list into stretches, and a separate Comparison reads the items of a stretch in order,
 * so the threads share no results. The finished values go into the slot of their part, and merge()
 * then folds the slots into the first one. The rules in merge() mirror those in Comparison, such
 * as the case sensitivity of a text, so both have to change together.
 */
#include "inspector/sections/commonvalues.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "catalog/records/metadatafields.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"
#include "core/text/stringutils.h"
#include "inspector/sections/editability.h"

#include <QElapsedTimer>
#include <QSet>

using Tag = VXInspectorFieldTag;

void CommonText::add(const QString &next, Qt::CaseSensitivity sensitivity)
{
    // The first text is kept and later ones are compared with it. Without case sensitivity,
    // "Rome", "rome" and "Oslo" give the text "Rome", which turns mixed at the third one and then
    // stays mixed.
    if (!std::exchange(isKnown, true))
        text = next;
    else if (!isMixed)
        isMixed = text.compare(next, sensitivity) != 0;
}

void CommonText::add(const CommonText &next, Qt::CaseSensitivity sensitivity)
{
    // A part that read no items has an empty text, which would make the others look mixed.
    if (!next.isKnown)
        return;
    add(next.text, sensitivity);
    // Equal first texts aren't enough: a part with "a" and "b" still starts with "a", so its own
    // mixture has to be carried over.
    isMixed = isMixed || next.isMixed;
}

namespace {
constexpr qsizetype mostAnnotationValues = 51;
constexpr qint64 longestForKeywords = 2000; // milliseconds; keywords of further items are left out

// Collects words without repetitions, in the order they occur.
class WordCollector {
public:
    void add(const QStringList &next)
    {
        for (const QString &word : next) {
            if (!word.isEmpty() && !m_known.contains(word)) {
                m_known.insert(word);
                words << word;
            }
        }
    }
    QStringList words;

private:
    QSet<QString> m_known;
};

// Reads the items one after the other. Values that are the same as those of the previous item, as is common
// in a series of photos, aren't unpacked again.
class Comparison {
public:
    explicit Comparison(const QStringList &annotationNames)
        : m_annotationNames(annotationNames)
    {
        for (const std::span<const InspectorField> fields : {xmpFields(), contactFields()}) {
            for (const InspectorField &field : fields) {
                // Results are stored by tag, so fields without one can't be reported. Keywords and
                // people are collected as lists of words instead.
                if (field.tag != Tag::None && field.tag != Tag::Keywords && field.tag != Tag::People)
                    m_texts.push_back({&field, {}});
            }
        }
    }

    void add(const VextalItem &item)
    {
        values.size += item.size().value_or(0);
        values.duration += qMax<qint64>(0, item.numberForType(NumberType::Duration));
        // Label 3 sets bit 3, which is the value 8. Indexes outside 0 to 15 have no bit in the
        // 16-bit mask and are skipped.
        if (const int label = item.currentLabelIndex(); label >= 0 && label < 16)
            values.labels |= quint16(1 << label);
        values.comment.add(item.comment(), Qt::CaseSensitive);
        addTags(item);
        addCatalogTexts(item);
        addRights(item);
        addXmp(item, item.getXMPDataPtr(), item.details());
    }

    CommonValues finished()
    {
        for (const auto &[field, text] : m_texts)
            values.texts.insert(field->tag, text);
        values.tags = m_tags.words;
        values.keywords = m_keywords.words;
        values.people = m_people.words;
        return values;
    }

private:
    void addTags(const VextalItem &item)
    {
        if (item.hasKeywordsOrTags() || item.isLooseFile())
            m_tags.add(item.finderTags());
    }

    void addCatalogTexts(const VextalItem &item)
    {
        if (!item.isCatalog())
            return;
        // Counting through the tags needs CatalogLocation to Extra5 to be consecutive, and their
        // numbers to equal the codes in StringType.
        for (Tag tag = Tag::CatalogLocation; tag <= Tag::Extra5; tag = Tag(int(tag) + 1))
            values.texts[tag].add(item.stringForType(StringType::Code(tag)), Qt::CaseInsensitive);
    }

    void addRights(const VextalItem &item)
    {
        const pmrToken real = item.realToken();
        const bool isFile = real.theClass == ItemClass::Item;
        // Files of the same catalog in a row share these two answers. Other items are asked
        // individually, and the 0 they leave behind keeps the next file with a nonzero catalog ID
        // from taking over their answers.
        if (!isFile || real.catID != m_catalog) {
            m_catalog = isFile ? real.catID : 0;
            m_isEditable = item.isEditable();
            m_isOnline = isFile && item.isOnlineNow();
        }
        values.allAreEditable = values.allAreEditable && m_isEditable;
        values.someAreEditable = values.someAreEditable || m_isEditable;
        if (m_isOnline && !(values.someAreOnline && values.someTakeXmp) && !item.fileIsInsideArchive()) {
            values.someAreOnline = true;
            values.someTakeXmp = values.someTakeXmp || item.canXMP();
        }
    }

    void addXmp(const VextalItem &item, const QByteArray &record, const ItemDetails &details)
    {
        // The stored record and details are empty at first. Without this flag, a first item whose
        // data are empty too would pass for a repetition, and its texts would stay unknown.
        const bool isFirst = !std::exchange(m_isStarted, true);
        const bool hasSameRecord = !isFirst && record == m_record;
        const bool hasSameDetails = !isFirst && details.encode() == m_details;
        if (hasSameRecord && hasSameDetails)
            return;
        for (auto &[field, common] : m_texts) {
            const auto *code = std::get_if<IptcText::Code>(&field->source);
            // Fields with an IptcText code depend on the record, the others on the details. If the
            // matching source is unchanged, so is the text, and a mixed text can't change any
            // more.
            if (common.isMixed || (code ? hasSameRecord : hasSameDetails))
                continue;
            QString text;
            if (code)
                iptcGetText(record, *code, &text);
            else
                text = textOfDetail(*field, details);
            // Empty texts are added as well, so an item without a caption makes the caption mixed
            // if another one has it.
            common.add(text, Qt::CaseInsensitive);
        }
        m_record = record;
        m_details = details.encode();
        if (hasSameRecord)
            return;
        addWords(record);
        addAnnotations(item);
    }

    void addWords(const QByteArray &record)
    {
        if (record.isEmpty())
            return;
        // The time runs from the construction of this Comparison, so each part has its own limit.
        // People are still collected afterwards.
        if (m_time.elapsed() < longestForKeywords)
            m_keywords.add(iptcGetMixedKeywordsArrayForDisplay(record));
        QString people;
        if (iptcGetText(record, IptcText::Persons, &people) == 0)
            m_people.add(componentLines(people));
    }

    void addAnnotations(const VextalItem &item)
    {
        QStringList texts;
        const QStringList names = m_annotationNames.isEmpty() ? QStringList() : item.xmpCustomFields(&texts);
        for (const QString &name : m_annotationNames) {
            const QString text = texts.value(names.indexOf(name));
            values.annotations[name].add(text, Qt::CaseInsensitive);
            QStringList &known = values.annotationValues[name];
            // Suggestions distinguish case although the comparison doesn't: "red" and "Red" aren't
            // mixed, but both are listed.
            if (!text.isEmpty() && known.size() < mostAnnotationValues && !known.contains(text))
                known << text;
        }
    }

    static QString textOfDetail(const InspectorField &field, const ItemDetails &details)
    {
        const MetadataField *written = metadataField(codeOfField(field));
        return written && written->detail ? details.text(*written->detail) : QString();
    }

    CommonValues values;
    const QStringList m_annotationNames;
    std::vector<std::pair<const InspectorField *, CommonText>> m_texts;
    WordCollector m_tags, m_keywords, m_people;
    quint32 m_catalog = 0; // catalog of the previous item, with values that are the same for all its files
    bool m_isEditable = false, m_isOnline = false;
    bool m_isStarted = false;
    QByteArray m_record, m_details;
    QElapsedTimer m_time = startedTimer();

    static QElapsedTimer startedTimer()
    {
        QElapsedTimer timer;
        timer.start();
        return timer;
    }
};

void merge(QStringList &words, const QStringList &next)
{
    WordCollector all;
    all.add(words);
    all.add(next);
    words = all.words;
}

void merge(CommonValues &values, const CommonValues &next)
{
    // The defaults of a part without items are neutral here: allAreEditable starts as true, the
    // other flags as false and the sums as 0.
    values.size += next.size;
    values.duration += next.duration;
    values.labels |= next.labels;
    values.allAreEditable = values.allAreEditable && next.allAreEditable;
    values.someAreEditable = values.someAreEditable || next.someAreEditable;
    values.someAreOnline = values.someAreOnline || next.someAreOnline;
    values.someTakeXmp = values.someTakeXmp || next.someTakeXmp;
    values.comment.add(next.comment, Qt::CaseSensitive);
    for (const auto &[tag, text] : next.texts.asKeyValueRange())
        values.texts[tag].add(text, Qt::CaseInsensitive);
    for (const auto &[name, text] : next.annotations.asKeyValueRange())
        values.annotations[name].add(text, Qt::CaseInsensitive);
    for (const auto &[name, texts] : next.annotationValues.asKeyValueRange()) {
        merge(values.annotationValues[name], texts);
        // Both lists keep to the limit, but together they can exceed it: 40 and 30 different
        // values make 70, which are cut to 51.
        values.annotationValues[name].resize(
            qMin(mostAnnotationValues, values.annotationValues[name].size()));
    }
    merge(values.tags, next.tags);
    merge(values.keywords, next.keywords);
    merge(values.people, next.people);
}
}

CommonValues commonValues(
    const ItemList &items, const QStringList &annotationNames, const std::function<bool()> &isWanted)
{
    std::vector<CommonValues> ofParts(parallelParts(size_t(items.size())));
    runInStretches(size_t(items.size()), [&](size_t part, size_t begin, size_t end) {
        const ManyItemReads reads;
        Comparison comparison(annotationNames);
        // isWanted() is asked before each item, possibly by several threads at once. After an
        // interruption, the values read so far are still stored.
        for (size_t i = begin; i < end && isWanted(); ++i)
            comparison.add(*items[qsizetype(i)]);
        ofParts[part] = comparison.finished();
    });
    CommonValues values = std::move(ofParts.front());
    for (size_t part = 1; part < ofParts.size(); ++part)
        merge(values, ofParts[part]);
    return values;
}
