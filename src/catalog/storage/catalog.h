#pragma once

#include "catalog/contents/catalogcontents.h"
#include "core/base/results.h"
#include "platform/files.h"

#include <functional>
#include <memory>
#include <mutex>

class ChildrenIndex;

// One catalog of the database. Its mutex is held while a copy is taken and while an edit is made, never
// longer: no reader sees half an edit, and nobody waits for a save.
class Catalog {
public:
    explicit Catalog(const dbmemCatBlock &block, const CatalogFields &fields);
    ~Catalog();
    Catalog(const Catalog &) = delete;

    quint32 id() const { return m_id; }
    dbmemCatBlock block() const;
    CatalogFields fields() const;
    QByteArray field(quint32 code) const; // null when absent
    QString name() const;
    bool usesUtf8() const;
    CatalogContents contents() const; // loads nothing

    // The items as they are now, loaded from the file when they are not in memory. Any thread.
    int load(ItemData *data);
    bool isLoaded() const;
    // The children of every folder, built from the top at the first question after a load or an edit that
    // moved items. What a damaged file leaves unreachable stands at the top. Never null.
    std::shared_ptr<const ChildrenIndex> children();
    std::shared_ptr<const ChildrenIndex> children(const ItemData &data); // of a copy taken earlier
    // All of one moment, loaded as by load(). The index is null while nobody has asked for it.
    int load(CatalogContents *contents, std::shared_ptr<const ChildrenIndex> *children);

    // An edit: runs under the mutex with the data loaded. It must not ask the catalog or the list anything.
    // What it changed is unsaved from now on; a result other than 0 takes all of it back. A locked or newer
    // catalog refuses (Result::WritePermission).
    struct Edit {
        dbmemCatBlock &block;
        CatalogFields &fields;
        ItemData &data;
        bool treeChanged = false; // items came, went or moved
    };
    Result edit(const std::function<int(Edit &)> &change);
    // The same for the catalog's own values; loads nothing.
    Result editFields(const std::function<int(dbmemCatBlock &, CatalogFields &)> &change);

    bool needsSave() const;

    // The file as it was last read or saved; empty while there is none.
    platform::FileId file() const;
    QString path() const; // null when its folder is unknown
    // After the file was renamed or moved: no edit, so a locked catalog takes it too. `fullPath` is given
    // for a file that was reached through an alias called `fileName`.
    void setPlace(quint32 folder, const QString &fileName, const QString &fullPath = {});

    struct Private;

private:
    friend class CatalogStorage; // loading, saving, unloading
    int ensureLoaded();

    const quint32 m_id;
    std::unique_ptr<Private> d;
};
using CatalogRef = std::shared_ptr<Catalog>;
