#include "mediatools/renaming/renameorder.h"

#include "catalog/entries/itemrenaming.h"
#include "catalog/items/fileplaces.h"
#include "catalog/items/realitem.h"
#include "core/text/textformats.h"

#include <QHash>
#include <optional>

namespace {
using Place = std::pair<QString, QString>; // a folder and a name in it

// Memory cards usually ignore case.
Place placeOf(const QString &folder, const QString &name)
{
    return {folder, name.toCaseFolded()};
}

class RenameOrder {
public:
    explicit RenameOrder(NewNameList wanted);
    NewNameList whole();

private:
    // Files that differ only in their extension, such as a raw photo and its JPEG. They share sidecars, so
    // all of them must be renamed before another photo gets their name.
    struct Group {
        std::vector<size_t> members;
        size_t asked = 0; // members whose new names were checked
        enum { Waiting, Begun, Placed } state = Waiting;
    };

    std::optional<size_t> holderOfNameFor(size_t member);
    std::optional<size_t> nextBefore(size_t group);

    NewNameList m_wanted;
    FilePlaces m_places; // several catalogs can list the files of a folder
    std::vector<Group> m_groups;
    QHash<Place, size_t> m_byName, m_bySharedName;
};

RenameOrder::RenameOrder(NewNameList wanted)
    : m_wanted(std::move(wanted))
{
    for (size_t i = 0; i < m_wanted.size(); ++i) {
        const VextalItem &item = *m_wanted[i].item;
        const QString folder = m_places.folderOf(item), name = nameInTheWay(item);
        const Place shared = placeOf(folder, item.isFolder() ? name + '/' : PMRStringStripExtension(name));
        const size_t group = m_bySharedName.value(shared, m_groups.size());
        if (group == m_groups.size()) {
            m_groups.emplace_back();
            m_bySharedName.insert(shared, group);
        }
        m_groups[group].members.push_back(i);
        m_byName.insert(placeOf(folder, name), group);
    }
}

// Returns the group that has the name an item needs, or whose sidecars the item would take over.
std::optional<size_t> RenameOrder::holderOfNameFor(size_t member)
{
    const QString folder = m_places.folderOf(*m_wanted[member].item);
    const QString &name = m_wanted[member].onDisk;
    if (const auto file = m_byName.constFind(placeOf(folder, name)); file != m_byName.cend())
        return *file;
    const auto shared = m_bySharedName.constFind(placeOf(folder, PMRStringStripExtension(name)));
    return shared == m_bySharedName.cend() ? std::nullopt : std::optional(*shared);
}

// Returns the group that must be renamed before the one at index `at`. If groups swap their names, the first
// one gets temporary names.
std::optional<size_t> RenameOrder::nextBefore(size_t at)
{
    Group &group = m_groups[at];
    group.state = Group::Begun;
    while (group.asked < group.members.size()) {
        const size_t member = group.members[group.asked++];
        const std::optional<size_t> holder = holderOfNameFor(member);
        if (!holder || *holder == at || m_groups[*holder].state == Group::Placed)
            continue;
        if (m_groups[*holder].state == Group::Waiting)
            return holder;
        for (const size_t other : m_groups[*holder].members)
            m_wanted[member].inTheWay << m_wanted[other].item;
    }
    return std::nullopt;
}

NewNameList RenameOrder::whole()
{
    NewNameList ordered;
    for (size_t first = 0; first < m_groups.size(); ++first) {
        std::vector<size_t> begun; // each waits for the next one
        if (m_groups[first].state == Group::Waiting)
            begun.push_back(first);
        while (!begun.empty()) {
            const size_t last = begun.back();
            if (const std::optional<size_t> other = nextBefore(last)) {
                begun.push_back(*other);
                continue;
            }
            m_groups[last].state = Group::Placed;
            for (const size_t member : m_groups[last].members)
                ordered.push_back(m_wanted[member]);
            begun.pop_back();
        }
    }
    return ordered;
}
}

QString nameInTheWay(const VextalItem &item)
{
    const RealItem real(item);
    const bool hasOwnFile = real.isItem() && canRenameFileOf(ItemReader(real.catID, real.catItemID));
    return hasOwnFile ? item.fileName() : item.name();
}

NewNameList inPossibleOrder(NewNameList wanted)
{
    return RenameOrder(std::move(wanted)).whole();
}
