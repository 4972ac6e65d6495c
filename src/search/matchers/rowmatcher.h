#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"
#include "catalog/storage/catalog.h"
#include "search/query/findquery.h"
#include "search/query/searchprefs.h"
#include "search/text/textpattern.h"

#include <memory>

// What all rows of a search are prepared with.
struct FindSettings {
    bool ignoreDiacritics = false;
    double panoramaFactor = Prefs::panoramaFactor.byDefault();
    QDateTime now; // civil time

    LetterRules letters() const { return {true, ignoreDiacritics}; }
    // The day that has just begun is not counted.
    TMTime beforeRecentDays(qint64 days) const { return convCFDateRefToTamblorTime(now.addDays(-days - 1)); }
};

// Of a catalogue's own texts, and of names and comments of its items.
TextEncoding textEncoding(const CatalogContents &catalog);

// What stands for a catalogue where conditions ask about an item: size, dates and label of its volume.
ItemRecord catalogAsItem(const CatalogContents &catalog);

// The item that a search has come to. Everything it answers points into the copy of the catalogue that the
// worker holds, so matching takes no lock and copies nothing.
class FindItem {
public:
    explicit FindItem(const CatalogContents &catalog);

    // The search walks on, in ascending order of IDs.
    void moveTo(const ItemRecord &record) { m_record = &record; }

    const CatalogContents &catalog() const { return m_catalog; }
    const ItemRecord &record() const { return *m_record; }

    QByteArrayView field(quint32 code) const; // ItemField; null when the item has none
    // Calls the visitor with each field until it answers true; whether it did.
    template <typename Visitor>
    bool anyField(const Visitor &visitor) const
    {
        for (auto field = fields(); field != m_end && field->id == m_record->id; ++field) {
            if (visitor(*field))
                return true;
        }
        return false;
    }
    // Whether this field is there and as the pattern wants it.
    bool matches(quint32 code, const TextPattern &pattern) const;
    TextEncoding encodingOf(quint32 code) const;
    ItemDetails details() const;
    tmMediaInfo mediaInfo() const; // of type 0 when the item has none

private:
    const flexDynArray::const_iterator &fields() const; // the item's first one

    const CatalogContents &m_catalog;
    const TextEncoding m_encoding;
    const ItemRecord *m_record = nullptr;
    mutable flexDynArray::const_iterator m_fields; // has moved no farther than to this item
    const flexDynArray::const_iterator m_end;
};

// One condition of a search, prepared once for all threads. Each kind of condition is a small class of its
// own; makeRowMatcher() knows them all.
class RowMatcher {
public:
    virtual ~RowMatcher() = default;

    virtual bool matches(const FindItem &item) const = 0;

    // A catalogue is found as well. `record` is what catalogAsItem() answers.
    virtual bool matchesCatalog(const CatalogContents & /*catalog*/, const ItemRecord & /*record*/) const
    {
        return false;
    }
    // For conditions that need to know more of a catalogue before its items are asked; null for others.
    // What it answers is used for that catalogue instead of this.
    virtual std::unique_ptr<const RowMatcher> forCatalog(const CatalogContents & /*catalog*/) const
    {
        return {};
    }
};
using RowMatcherRef = std::unique_ptr<const RowMatcher>;

// A condition on what the item record alone says: the quickest to test, and true of catalogues too.
class RecordMatcher : public RowMatcher {
public:
    virtual bool matchesRecord(const ItemRecord &record) const = 0;

    bool matches(const FindItem &item) const final { return matchesRecord(item.record()); }
    bool matchesCatalog(const CatalogContents &, const ItemRecord &record) const final
    {
        return matchesRecord(record);
    }
};

RowMatcherRef makeFlagMatcher(quint32 flag, bool wanted); // ItemFlag

// A condition that is no more than a function of an item, and that no catalogue fulfils.
template <typename Test>
RowMatcherRef makeMatcher(Test test)
{
    struct Matcher : RowMatcher {
        explicit Matcher(Test &&own)
            : test(std::move(own))
        {
        }
        bool matches(const FindItem &item) const override { return test(item); }
        Test test;
    };
    return std::make_unique<Matcher>(std::move(test));
}

// Null for a condition that nothing can fulfil.
RowMatcherRef makeRowMatcher(const findQueryRow &row, const FindSettings &settings);
