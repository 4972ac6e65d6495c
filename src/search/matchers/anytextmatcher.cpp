/*
 * Searches the texts of an item or a catalog for one that fits a pattern. A negative comparison is
 * replaced by its positive counterpart, and the result is compared with m_wanted, so it holds only
 * if no text fits. Names go to m_name and other texts to m_pattern, after StoredTexts has unpacked
 * the fields that can hold several.
 */
#include "search/matchers/metadatamatchers.h"

#include "search/text/storedtexts.h"

namespace {
constexpr quint16 detailTexts[] = {ItemDetail::LensName, ItemDetail::AutomaticTags,
    ItemDetail::ContactAddress, ItemDetail::ContactCity, ItemDetail::ContactState,
    ItemDetail::ContactPostalCode, ItemDetail::ContactCountry, ItemDetail::ContactPhone,
    ItemDetail::ContactEmail, ItemDetail::ContactWebsite, ItemDetail::AltText,
    ItemDetail::ExtendedDescription, ItemDetail::Chapters, ItemDetail::SidecarDescription,
    ItemDetail::SidecarSpeakers, ItemDetail::SidecarTags, ItemDetail::SidecarTranscription,
    ItemDetail::SidecarAuthor, ItemDetail::FurtherText1, ItemDetail::FurtherText2, ItemDetail::AlbumArtist};

// These are read as UTF-8, while the comment and the name use the catalog's own encoding.
constexpr quint32 catalogTexts[] = {CatalogField::Location, CatalogField::OwnSerialNumber,
    CatalogField::Extra1, CatalogField::Extra1 + 1, CatalogField::Extra1 + 2, CatalogField::Extra1 + 3,
    CatalogField::Extra1 + 4, CatalogField::MediaCatalogNumber};

// Compares each text separately. "Is not" and "does not contain" must be true for all of them.
class AnyTextMatcher : public RowMatcher {
public:
    AnyTextMatcher(const QString &text, quint16 comparison, LetterRules rules)
        : m_comparison(comparison)
        , m_pattern(text, positiveComparison(comparison), rules)
        , m_name(text, positiveComparison(comparison), rules)
        , m_wanted(positiveComparison(comparison) == comparison)
    {
        // Based on the positive form, so that a negative comparison splits texts exactly as its
        // counterpart does. Otherwise both could be true for the same item.
        const quint16 test = positiveComparison(comparison);
        m_lists =
            test == FindText::Contains || test == FindText::Regex ? StoredTexts::Whole : StoredTexts::ByLine;
    }

    bool matches(const FindItem &item) const override
    {
        // For "is not" with the text Rome, one comment that is Rome makes anyField() true. This
        // differs from m_wanted, which is false, so the item is no hit.
        return item.anyField([&](const flexRecord &field) { return matches(item, field); }) == m_wanted;
    }

    bool matchesCatalog(const CatalogContents &catalog, const ItemRecord &) const override
    {
        if (m_comparison == FindText::DoesntContain) // it would find nearly all catalogs
            return false;
        StoredTexts texts;
        const auto add = [&](quint32 code, TextEncoding encoding) {
            // A field that the catalog lacks is left out, instead of being compared as an empty
            // text.
            if (const auto field = catalog.fields.constFind(code); field != catalog.fields.constEnd())
                texts.add({*field, encoding});
        };
        add(CatalogField::Comment, textEncoding(catalog));
        for (const quint32 code : catalogTexts)
            add(code, TextEncoding::Utf8);
        const bool hasName = m_name.matches(catalog.fields.value(CatalogField::Name), textEncoding(catalog));
        return (hasName || texts.anyMatches(m_pattern)) == m_wanted;
    }

private:
    bool matches(const FindItem &item, const flexRecord &field) const
    {
        StoredTexts texts(m_lists);
        switch (field.field) {
        case ItemField::Name:
            return m_name.matches(field.data, item.encodingOf(field.field));
        // Each of these is compared directly as a single text, so m_lists has no effect on it.
        case ItemField::Comment:
        case ItemField::Version:
        case ItemField::TextExcerpt:
        case ItemField::Isrc:
            return m_pattern.matches(field.data, item.encodingOf(field.field));
        case ItemField::FinderTags:
            texts.addList({field.data});
            break;
        case ItemField::Id3:
            texts.addId3(field.data);
            break;
        case ItemField::Iptc:
            texts.addIptc(field.data);
            break;
        case ItemField::Exif:
            texts.addExif(field.data);
            break;
        case ItemField::Details:
            // Takes the details from the item instead of field.data, and asks for those in
            // detailTexts.
            texts.addDetails(item.details(), detailTexts);
            break;
        }
        return texts.anyMatches(m_pattern);
    }

    quint16 m_comparison;
    TextPattern m_pattern;
    NamePattern m_name;
    bool m_wanted;
    StoredTexts::Lists m_lists;
};
}

RowMatcherRef makeAnyTextMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // An empty text is accepted only for "does not contain". In an AND search, the null result
    // makes FindTest drop all rows, so nothing is found.
    if (row.comparison > FindText::Regex
        || (row.value.isEmpty() && row.comparison != FindText::DoesntContain))
        return nullptr;
    return std::make_unique<AnyTextMatcher>(row.value, row.comparison, settings.letters());
}
