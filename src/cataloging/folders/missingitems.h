#pragma once

#include "catalog/contents/catalogcontents.h"
#include "core/base/results.h"

#include <QHash>
#include <QSet>
#include <vector>

class Progress;

// The items whose files were not found when a folder was updated, or had another content. People may have
// edited some of these files and also renamed or moved them. So first add all new files to the catalog and
// read them. Then findHeirs() recognizes the missing files among them, by the same rules as an update of the
// whole catalog. Finally, settle() gives each of these files its old item back, with its label, comment,
// albums and ID. It removes the items that were added for them, and the other missing items.
class MissingItems {
public:
    MissingItems(quint32 catalog, const ItemData &before)
        : m_catalog(catalog)
        , m_before(before)
    {
    }

    // All IDs are the current ones, unless they are said to be `former`.
    std::vector<quint32> missing; // findHeirs() adds everything in them
    std::vector<quint32> left; // other folders, which keep those that aren't among the new files
    std::vector<quint32> added;
    std::vector<quint32> elsewhere; // those of `added` that the catalog gets only if they are a missing file
    // Items whose files have kept their names, but not their content, with those that were added for them.
    // What they were may be in a folder that wasn't compared. So without an heir, such an item stays as it is
    // until the whole catalog is updated, and no other item takes its file.
    QHash<quint32, quint32> changed;
    QHash<quint32, quint32> newIDs; // of items that were moved since, by their former ones
    QHash<quint32, quint64> thumbnailSizes; // of the files that were read

    void findHeirs(); // takes a moment, so call it on another thread
    bool hasHeir(quint32 item) const { return m_heirs.contains(item); }
    Result settle(); // main thread

    // Undoes what was added, except for folders that hold other items now. The missing items stay.
    Result takeBack();

private:
    Result giveFindings(quint32 item, quint32 heir) const;
    Result copyAnnotations(quint32 item, quint32 copy) const;
    Result followHeirs();
    void keepUncertain();
    Result remove(const QSet<quint32> &items) const;

    const quint32 m_catalog;
    const ItemData m_before;
    QHash<quint32, quint32> m_heirs; // the added item that each missing one has become
    QSet<quint32> m_kept; // although they are missing
    std::vector<std::pair<quint32, quint32>> m_copies; // missing items with the backups of their files
};
