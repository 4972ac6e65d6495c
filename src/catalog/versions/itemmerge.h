#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/records/valuemerge.h"
#include "catalog/versions/lostedits.h"

#include <QHash>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class MovedItems;

// Applies the changes between `base` and `mine` to `theirs`; see mergeCatalogs().
class ItemMerge {
public:
    // If `theirs` comes from an update, `moved` finds the items of `base` in it. Otherwise, it's null.
    ItemMerge(const ItemData &base, const ItemData &mine, const ItemData &theirs,
        const std::shared_ptr<MovedItems> &moved, LostEdits *lost, const NewerByItem &newer = mineIsNewer);

    ItemData run();

private:
    struct Change {
        quint32 before = 0; // ID in `base`, or 0 for a new item
        quint32 now = 0; // ID in `mine`
    };
    void findChanges();
    void findChangedFields();
    quint32 origin(quint32 item) const;

    void add(quint32 item);
    void changeValues(const Change &change);
    quint32 findEdited(quint32 item);
    void annotate(quint32 place, quint32 before);
    void changeFolder(const Change &change);
    void changeRecord(const Change &change, quint32 place);
    void changeFields(const Change &change, quint32 place);
    quint32 move(quint32 place, quint32 folder);
    quint32 renumber(quint32 place, quint32 folder);
    void removeAll();
    bool isUntouched(quint32 item, quint32 place) const;
    bool staysWhereTheyMovedIt(quint32 item) const;

    std::optional<quint32> folderFor(quint32 item); // finds a folder of `mine` in the result
    void addToFolders(quint32 folder, qint64 size, int children);
    bool liesIn(quint32 folder, quint32 item) const;
    void lose(const ItemData &data, quint32 item);
    void loseComment(const Change &change);

    const ItemData m_base;
    const ItemData m_mine;
    const ItemData m_theirs;
    ItemData m_result;
    const std::shared_ptr<MovedItems> m_moved;
    const std::function<quint32(quint32)> m_find; // finds an item of `base` in `theirs`, or 0
    std::shared_ptr<MovedItems> m_edited; // from `mine` to `theirs`; null until it's needed
    LostEdits *m_lost;
    const NewerByItem m_newer;

    std::vector<Change> m_changes; // sorted by `now`
    std::vector<quint32> m_removed;
    QHash<quint32, quint32> m_places; // IDs of changed items in the result, by their IDs in `mine`
};
