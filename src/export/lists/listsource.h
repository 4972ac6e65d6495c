#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/items/itemref.h"
#include "catalog/storage/snapshot.h"
#include "core/feedback/progress.h"

#include <QHash>
#include <QStringList>
#include <functional>

// The result of exporting a list.
struct ListOutcome {
    int result = Result::Ok; // Result::Cancelled if people pressed Stop
    QString failed; // path of the file that couldn't be written
    QStringList unreadCatalogs; // names of catalogs that couldn't be read
    // Items that had gone when their turn came, because people or an update have removed or moved them.
    quint64 leftOut = 0;
};

// Counts exported items, reports progress, and notices when people press Stop.
class ListSteps {
public:
    explicit ListSteps(Progress &progress)
        : m_progress(progress)
    {
    }
    bool next(); // false if the export must stop

private:
    static constexpr quint64 betweenReports = 512;

    Progress &m_progress;
    quint64 m_done = 0;
};

// The members of an album, or the found items, at the time of construction. Construct this on the main
// thread; any thread can read it.
class ListMembers {
public:
    explicit ListMembers(const ItemRef &collection);

    const QString &name() const { return m_name; }
    qsizetype count() const { return m_items.size(); }
    // Returns false if `use` returned false. The caller needs no ManyItemReads.
    bool forEach(ListOutcome &outcome, const std::function<bool(VextalItem &item)> &use) const;

private:
    const QString m_name;
    const ItemList m_items;
    QHash<quint32, UpdateMark> m_marks; // of the items' catalogs
};

// Returns a snapshot of the catalog, so edits during the export don't show in the list. If the catalog can't
// be read, returns null and adds its name to `outcome`. Create a ManyItemReads first; the snapshot is valid
// as long as that exists.
const CatalogSnapshot *catalogForList(quint32 catalog, ListOutcome &outcome);
