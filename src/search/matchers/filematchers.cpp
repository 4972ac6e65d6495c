/*
 * Builds the matchers for an item's name, comment, text content, size, label and checksum. Name
 * and comment share FieldMatcher, which can also test the catalog's own texts; flags, size and
 * label need nothing but the item record; content and checksum read a field of the item. Patterns
 * and numbers are prepared once in the factory and kept in the matcher, which then runs for each
 * item. Most factories return null for a comparison or value they can't use, so the result has to
 * be checked.
 */
#include "search/matchers/filematchers.h"

namespace {
// Compares a text that the item has as a field of its own, not inside a record.
template <class Pattern>
class FieldMatcher : public RowMatcher {
public:
    // The same kind of text has one code in items and another in catalogs, hence two codes for one
    // pattern.
    FieldMatcher(quint32 field, quint32 catalogField, Pattern pattern)
        : m_field(field)
        , m_catalogField(catalogField)
        , m_pattern(std::move(pattern))
    {
    }

    bool matches(const FindItem &item) const override
    {
        // The encoding is asked for by field, since older texts follow the catalog's encoding and
        // newer ones don't.
        return m_pattern.matches(item.field(m_field), item.encodingOf(m_field));
    }
    bool matchesCatalog(const CatalogContents &catalog, const ItemRecord &) const override
    {
        return m_pattern.matches(catalog.fields.value(m_catalogField), textEncoding(catalog));
    }

private:
    quint32 m_field;
    quint32 m_catalogField;
    Pattern m_pattern;
};

class HasFlag : public RecordMatcher {
public:
    HasFlag(quint32 flag, bool wanted)
        : m_flag(flag)
        , m_wanted(wanted)
    {
    }
    bool matchesRecord(const ItemRecord &record) const override
    {
        // The cast to bool is needed: a set flag of 4 would otherwise be compared as 4 == 1 and
        // fail. If m_flag has several bits, one of them is enough.
        return bool(record.flags & m_flag) == m_wanted;
    }

private:
    quint32 m_flag;
    bool m_wanted;
};

class SizeMatcher : public RecordMatcher {
public:
    SizeMatcher(quint16 comparison, quint64 size)
        : m_comparison(comparison)
        , m_size(size)
    {
    }
    bool matchesRecord(const ItemRecord &record) const override
    {
        if (m_comparison == FindAmount::Same)
            return record.size() == m_size;
        // Whatever is neither Same nor Less is taken as More. Both limits are exclusive: a size of
        // 1000 is neither less nor more than 1000.
        return m_comparison == FindAmount::Less ? record.size() < m_size : record.size() > m_size;
    }

private:
    quint16 m_comparison;
    quint64 m_size;
};

class LabelMatcher : public RecordMatcher {
public:
    LabelMatcher(bool wanted, qint64 label)
        : m_wanted(wanted)
        , m_label(label)
    {
    }
    bool matchesRecord(const ItemRecord &record) const override
    {
        // Cuts out the label bits and moves them down to a plain number before comparing. An item
        // without label bits has the number 0.
        return ((record.flags & ItemFlag::Label) >> ItemFlag::LabelShift == m_label) == m_wanted;
    }

private:
    bool m_wanted;
    qint64 m_label;
};

template <class Pattern>
RowMatcherRef makeTextMatcher(
    quint32 field, quint32 catalogField, const findQueryRow &row, const FindSettings &settings)
{
    // Relies on Regex being the highest comparison that a pattern understands.
    if (row.comparison > FindText::Regex)
        return nullptr;
    Pattern pattern(row.value, row.comparison, settings.letters());
    return std::make_unique<FieldMatcher<Pattern>>(field, catalogField, std::move(pattern));
}
}

RowMatcherRef makeFlagMatcher(quint32 flag, bool wanted)
{
    return std::make_unique<HasFlag>(flag, wanted);
}

RowMatcherRef makeNameMatcher(const findQueryRow &row, const FindSettings &settings)
{
    return makeTextMatcher<NamePattern>(ItemField::Name, CatalogField::Name, row, settings);
}

RowMatcherRef makeCommentMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // Answered from the record's flag, without reading the comment. catalogAsItem sets the same
    // flag for a catalog that has a comment.
    if (row.comparison == FindText::HasComment || row.comparison == FindText::HasNoComment)
        return makeFlagMatcher(ItemFlag::HasComment, row.comparison == FindText::HasComment);
    return makeTextMatcher<TextPattern>(ItemField::Comment, CatalogField::Comment, row, settings);
}

RowMatcherRef makeContentMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // A condition can only match if the file's text was read.
    const auto compare = [&](quint16 comparison) {
        return makeMatcher(
            [pattern = TextPattern(row.value, comparison, settings.letters())](const FindItem &item) {
                // Without the check for an empty excerpt, DoesntContain would find every file
                // whose text is missing.
                return !item.field(ItemField::TextExcerpt).isEmpty()
                    && item.matches(ItemField::TextExcerpt, pattern);
            });
    };
    switch (row.comparison) {
    case FindContent::Contains:
        return compare(FindText::Contains);
    case FindContent::DoesntContain:
        return compare(FindText::DoesntContain);
    case FindContent::Regex:
        return compare(FindText::Regex);
    case FindContent::HasContent:
        return makeMatcher(
            [](const FindItem &item) { return !item.field(ItemField::TextExcerpt).isEmpty(); });
    default:
        return nullptr;
    }
}

RowMatcherRef makeSizeMatcher(const findQueryRow &row, const FindSettings &)
{
    // Higher values have to be stopped here, because SizeMatcher would treat them as More.
    return row.comparison > FindAmount::More
        ? nullptr
        : std::make_unique<SizeMatcher>(row.comparison, quint64(row.number));
}

RowMatcherRef makeLabelMatcher(const findQueryRow &row, const FindSettings &)
{
    return std::make_unique<LabelMatcher>(row.comparison == FindChoice::Is, row.number);
}

RowMatcherRef makeChecksumMatcher(const findQueryRow &row, const FindSettings &)
{
    constexpr qsizetype digestSize = 16;
    const QByteArray digest = QByteArray::fromHex(row.value.toLatin1());
    // fromHex skips characters that aren't hexadecimal, so the digest is converted back and
    // compared with the input. 32 digits with a space among them would still give 16 bytes, but
    // not the same text. Case is ignored because toHex writes small letters.
    const bool isDigest = row.value.compare(QLatin1String(digest.toHex()), Qt::CaseInsensitive) == 0;
    // An empty value passes the comparison above and is rejected by its size.
    if (!isDigest || digest.size() != digestSize)
        return nullptr;
    // An item without a checksum has an empty field, which can't equal 16 bytes.
    return makeMatcher([digest](const FindItem &item) { return item.field(ItemField::Checksum) == digest; });
}
