#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/items/itemref.h"
#include "catalog/storage/snapshot.h"
#include "core/feedback/progress.h"

#include <QHash>
#include <QStringList>
#include <functional>

// What an export of lists has come to.
struct ListOutcome {
    int result = Result::Ok; // Result::Cancelled after Stop
    QString failed; // path of the file that could not be written
    QStringList unreadCatalogs; // their names
    quint64 leftOut = 0; // items whose catalogue was updated meanwhile, which makes their IDs those of others

    bool isComplete() const { return result == Result::Ok && unreadCatalogs.isEmpty() && leftOut == 0; }
};

// Counts the items of an export, and hears of Stop.
class ListSteps {
public:
    explicit ListSteps(Progress &progress)
        : m_progress(progress)
    {
    }
    bool next(); // false: stop

private:
    static constexpr quint64 betweenReports = 512;

    Progress &m_progress;
    quint64 m_done = 0;
};

// The members of an album, or the found items, as they are now. Made on the main thread, read on any.
class ListMembers {
public:
    explicit ListMembers(const ItemRef &collection);

    const QString &name() const { return m_name; }
    qsizetype count() const { return m_items.size(); }
    // False: stopped by `use`. Needs no ManyItemReads.
    bool forEach(ListOutcome &outcome, const std::function<bool(VextalItem &item)> &use) const;

private:
    const ItemRef m_collection; // of our own: the children that others have loaded may be old
    const QString m_name;
    const ItemList m_items;
    QHash<quint32, UpdateMark> m_marks; // of their catalogues
};

// Items of catalogues are read in one state, whatever is edited meanwhile. Null for one that cannot be read,
// which the outcome then names. Needs a ManyItemReads, and holds while that lives.
const CatalogSnapshot *catalogForList(quint32 catalog, ListOutcome &outcome);
