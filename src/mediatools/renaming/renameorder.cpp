#include "mediatools/renaming/renameorder.h"

#include "catalog/items/vextalitem.h"

#include <QHash>
#include <algorithm>
#include <optional>
#include <ranges>

namespace {
using Place = std::pair<pmrToken, QString>; // a folder, and a name in it

// Cards from cameras know no difference in case.
Place placeOf(const pmrToken &folder, const QString &name)
{
    return {folder, name.toCaseFolded()};
}

// Files whose names differ only by their suffix have the same sidecars.
Place sidecarPlaceOf(const pmrToken &folder, const QString &name)
{
    return placeOf(folder, name.first(std::max<qsizetype>(name.lastIndexOf('.'), 0)));
}

// Which item has the name that another one wants.
class Holders {
public:
    explicit Holders(const NewNameList &wanted)
    {
        for (size_t i = 0; i < wanted.size(); ++i) {
            const QString name = wanted[i].item->fileName();
            m_folders.push_back(wanted[i].item->parentToken());
            m_files.insert(placeOf(m_folders[i], name), i);
            m_sidecars.insert(sidecarPlaceOf(m_folders[i], name), i);
        }
    }

    std::optional<size_t> holderOf(const QString &name, size_t wantedBy) const
    {
        const pmrToken &folder = m_folders[wantedBy];
        if (const auto file = m_files.constFind(placeOf(folder, name)); file != m_files.cend())
            return *file;
        const auto sidecar = m_sidecars.constFind(sidecarPlaceOf(folder, name));
        return sidecar == m_sidecars.cend() ? std::nullopt : std::optional(*sidecar);
    }

private:
    std::vector<pmrToken> m_folders;
    QHash<Place, size_t> m_files, m_sidecars;
};
}

NewNameList inPossibleOrder(NewNameList wanted)
{
    const Holders holders(wanted);
    NewNameList ordered;
    std::vector<bool> isPlaced(wanted.size());
    for (size_t i = 0; i < wanted.size(); ++i) {
        std::vector<size_t> chain;
        std::optional<size_t> next = i;
        while (next && !isPlaced[*next]) {
            const size_t at = *next;
            isPlaced[at] = true;
            chain.push_back(at);
            next = holders.holderOf(wanted[at].onDisk, at);
        }
        if (chain.empty())
            continue;
        const bool isCircle = next && *next != chain.back() && std::ranges::find(chain, *next) != chain.end();
        if (isCircle)
            wanted[chain.back()].inTheWay = wanted[*next].item;
        for (const size_t at : std::views::reverse(chain))
            ordered.push_back(wanted[at]);
    }
    return ordered;
}
