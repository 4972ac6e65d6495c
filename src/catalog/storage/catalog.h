#pragma once

#include "catalog/contents/catalogcontents.h"
#include "core/base/results.h"
#include "platform/files/files.h"

#include <functional>
#include <memory>
#include <mutex>

class ChildrenIndex;

// One catalog of the database. Its mutex is locked only while a copy is taken or an edit is made, so readers
// never see half an edit, and nobody waits for a save.
class Catalog {
public:
    explicit Catalog(const dbmemCatBlock &block, const CatalogFields &fields);
    ~Catalog();
    Catalog(const Catalog &) = delete;

    quint32 id() const { return m_id; }
    dbmemCatBlock block() const;
    CatalogFields fields() const;
    QByteArray field(quint32 code) const; // null if missing
    QString name() const;
    bool usesUtf8() const;
    CatalogContents contents() const; // without loading the items

    // The current items. Loads them from the file if they aren't in memory. Any thread.
    int load(ItemData *data);
    bool isLoaded() const;
    // The children of every folder. This index is built when it's first needed after a load, or after an edit
    // that moved items. If a damaged file has items whose folder can't be reached, they are children of the
    // top. Never null.
    std::shared_ptr<const ChildrenIndex> children(const ItemData &data); // from load()
    // Everything as it is at one moment, loaded if necessary. `children` becomes null if the index hasn't
    // been built yet.
    int load(CatalogContents *contents, std::shared_ptr<const ChildrenIndex> *children);

    // Runs `change` under the mutex, with the items loaded. `change` must not call this catalog or the list
    // of catalogs. If it returns anything but 0, all its changes are undone. Returns Result::WritePermission
    // for locked catalogs and for those of a newer version.
    struct Edit {
        dbmemCatBlock &block;
        CatalogFields &fields;
        ItemData &data;
        bool treeChanged = false; // set this if you add, remove or move items
    };
    Result edit(const std::function<int(Edit &)> &change);
    // Changes only the catalog's own values and doesn't load the items.
    Result editFields(const std::function<int(dbmemCatBlock &, CatalogFields &)> &change);

    bool needsSave() const;

    // The file's state when it was last read or saved; empty if there is no file yet.
    platform::FileId file() const;
    QString path() const; // null if its folder is unknown
    // Call this after the file was renamed or moved. It isn't an edit, so it works for locked catalogs, too.
    // Pass `fullPath` only if `fileName` is an alias of the file.
    void setPlace(quint32 folder, const QString &fileName, const QString &fullPath = {});

    struct Private;

private:
    friend class CatalogStorage; // it loads, saves and unloads the items
    int ensureLoaded();

    const quint32 m_id;
    std::unique_ptr<Private> d;
};
using CatalogRef = std::shared_ptr<Catalog>;
