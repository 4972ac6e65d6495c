/*
 * Finds folders by their names or their depth in the catalog, together with the items directly in
 * them. A folder's result can depend on its parent's, so PathMatcher finds nothing by itself:
 * forCatalog() must be called first. It walks through the catalog once and returns a FolderSet,
 * which then only has to look up two IDs for each item.
 */
#include "search/matchers/filematchers.h"

#include <QHash>

namespace {
// The folders of a catalog that match the condition. Finds these folders and everything directly in them.
class FolderSet : public RowMatcher {
public:
    bool matches(const FindItem &item) const override
    {
        // The second test finds a wanted folder itself, even if its parent isn't wanted.
        return contains(item.record().parent) || contains(item.record().id);
    }

    // The list only reaches up to the highest ID that was added, so higher IDs are valid here and
    // just not wanted.
    bool contains(quint32 folder) const { return folder < m_folders.size() && m_folders[folder]; }
    void add(quint32 folder)
    {
        if (folder >= m_folders.size())
            m_folders.resize(size_t(folder) + 1); // a damaged file can have the highest possible ID
        m_folders[folder] = true;
    }

private:
    std::vector<bool> m_folders; // by ID
};

class PathMatcher : public RowMatcher {
public:
    PathMatcher(quint16 comparison, qint64 depth, NamePattern name)
        : m_comparison(comparison)
        , m_depth(depth)
        , m_name(std::move(name))
    {
    }

    bool matches(const FindItem &) const override { return false; } // see forCatalog()
    RowMatcherRef forCatalog(const CatalogContents &catalog) const override;

private:
    bool isWanted(const FindItem &folder, const FolderSet &wanted, qint64 depth) const;

    quint16 m_comparison;
    qint64 m_depth;
    NamePattern m_name;
};

// Folders come after their parents, so one pass is enough for the whole tree.
RowMatcherRef PathMatcher::forCatalog(const CatalogContents &catalog) const
{
    auto wanted = std::make_unique<FolderSet>();
    // 0 is the parent of the top folders. DoesntContain needs a wanted parent, so without this
    // start no folder could ever be added.
    if (m_comparison == FindPath::DoesntContain)
        wanted->add(0);
    // With -1 for the parent 0, top folders have depth 0 and the folders in them 1. A folder whose
    // parent is unknown also gets 0.
    QHash<quint32, qint64> depths = {{0, -1}};
    FindItem folder(catalog);
    memWalkDynArray(catalog.data.items, [&](quint64, const void *item) {
        const ItemRecord &record = *static_cast<const ItemRecord *>(item);
        if (!record.isFolder())
            return true;
        folder.moveTo(record);
        const qint64 depth = depths.value(record.parent, -1) + 1;
        depths.insert(record.id, depth);
        // The set already has the result for the parent, which isWanted() may ask for.
        if (isWanted(folder, *wanted, depth))
            wanted->add(record.id);
        return true;
    });
    return wanted;
}

bool PathMatcher::isWanted(const FindItem &folder, const FolderSet &wanted, qint64 depth) const
{
    const auto hasName = [&] {
        return m_name.matches(folder.field(ItemField::Name), folder.encodingOf(ItemField::Name));
    };
    switch (m_comparison) {
    case FindPath::DepthIs:
        return depth == m_depth;
    case FindPath::DepthIsLess:
        return depth < m_depth;
    case FindPath::DepthIsMore:
        return depth > m_depth;
    case FindPath::Contains:
        // A match is passed down: if "Photos" is wanted, so is "Photos/2020/May", whatever the
        // lower folders are called.
        return wanted.contains(folder.record().parent) || hasName();
    case FindPath::DoesntContain:
        // The pattern is already negated, so hasName() means that the name lacks the text. One bad
        // folder rules out all below it: without "old", "Old/2020" isn't found, although "2020"
        // alone would be.
        return wanted.contains(folder.record().parent) && hasName();
    default:
        return hasName();
    }
}
}

RowMatcherRef makePathMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // The matcher gets two comparisons: the row's own decides how results pass through the tree,
    // and the one given here how a single name is compared.
    const auto compare = [&](quint16 comparison, bool ignoreCase) {
        const LetterRules letters = {ignoreCase, settings.ignoreDiacritics};
        return std::make_unique<PathMatcher>(
            row.comparison, row.number, NamePattern(row.value, comparison, letters));
    };
    switch (row.comparison) {
    case FindPath::Contains:
        return compare(FindText::Contains, true);
    case FindPath::DoesntContain:
        return compare(FindText::DoesntContain, true);
    case FindPath::FolderIs:
        return compare(FindText::Is, false);
    case FindPath::FolderBeginsWith:
        return compare(FindText::BeginsWith, false);
    case FindPath::FolderEndsWith:
        return compare(FindText::EndsWith, false);
    case FindPath::Regex:
        return compare(FindText::Regex, true);
    case FindPath::DepthIs:
    case FindPath::DepthIsLess:
    case FindPath::DepthIsMore:
        // isWanted() never looks at names for these, so an empty pattern will do.
        return std::make_unique<PathMatcher>(row.comparison, row.number, NamePattern());
    default:
        return nullptr;
    }
}
