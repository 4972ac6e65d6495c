#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"
#include "catalog/storage/catalog.h"
#include "search/query/findquery.h"
#include "search/query/searchprefs.h"
#include "search/text/textpattern.h"

#include <memory>

// The settings for all conditions of a search.
struct FindSettings {
    bool ignoreDiacritics = false;
    double panoramaFactor = Prefs::panoramaFactor.byDefault();
    QDateTime now; // local time

    LetterRules letters() const { return {true, ignoreDiacritics}; }
    // Leaves out the day that has just begun.
    TMTime beforeRecentDays(qint64 days) const { return convCFDateRefToTamblorTime(now.addDays(-days - 1)); }
};

// The encoding of a catalog's own texts, and of its items' names and comments.
TextEncoding textEncoding(const CatalogContents &catalog);

// Represents a catalog in conditions about items: with the size, dates and label of its volume.
ItemRecord catalogAsItem(const CatalogContents &catalog);

// The item that a search is looking at. All values point into the worker's copy of the catalog, so comparing
// them needs no locks or copies.
class FindItem {
public:
    explicit FindItem(const CatalogContents &catalog);

    // Call this with records in ascending order of their IDs.
    void moveTo(const ItemRecord &record) { m_record = &record; }

    const CatalogContents &catalog() const { return m_catalog; }
    const ItemRecord &record() const { return *m_record; }

    QByteArrayView field(quint32 code) const; // takes an ItemField; null if the item doesn't have it
    QByteArrayView nameOnDisk() const; // shows the kind of a file, unlike the name that people gave it
    // Calls the visitor for each field until it returns true. Returns whether it did.
    template <typename Visitor>
    bool anyField(const Visitor &visitor) const
    {
        for (auto field = fields(); field != m_end && field->id == m_record->id; ++field) {
            if (visitor(*field))
                return true;
        }
        return false;
    }
    // Whether the item has this field and it matches the pattern.
    bool matches(quint32 code, const TextPattern &pattern) const;
    TextEncoding encodingOf(quint32 code) const;
    ItemDetails details() const;
    tmMediaInfo mediaInfo() const; // its type is 0 if the item has none

private:
    const flexDynArray::const_iterator &fields() const; // begins with the item's first field

    const CatalogContents &m_catalog;
    const TextEncoding m_encoding;
    const ItemRecord *m_record = nullptr;
    mutable flexDynArray::const_iterator m_fields; // never moves past the current item
    const flexDynArray::const_iterator m_end;
};

// One condition of a search. All threads share it. Each kind of condition is a small class, and
// makeRowMatcher() creates the right one.
class RowMatcher {
public:
    virtual ~RowMatcher() = default;

    virtual bool matches(const FindItem &item) const = 0;

    // Whether the catalog itself is found. `record` comes from catalogAsItem().
    virtual bool matchesCatalog(const CatalogContents & /*catalog*/, const ItemRecord & /*record*/) const
    {
        return false;
    }
    // For conditions that must know more about a catalog before they can check its items. Returns the matcher
    // to use for that catalog, or null to use this one.
    virtual std::unique_ptr<const RowMatcher> forCatalog(const CatalogContents & /*catalog*/) const
    {
        return {};
    }
};
using RowMatcherRef = std::unique_ptr<const RowMatcher>;

// A condition that only needs the item record. These are the fastest, and also work for catalogs.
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

// A condition that is just a function of an item. Never finds catalogs.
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

// Null if nothing can fulfill the condition.
RowMatcherRef makeRowMatcher(const findQueryRow &row, const FindSettings &settings);
