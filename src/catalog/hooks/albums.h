#pragma once

#include "core/base/hook.h"
#include "core/base/results.h"

#include <QByteArray>
#include <QMap>
#include <QMultiHash>
#include <QSet>
#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class VextalItem;

// The albums in which people collect items. Main thread.
class Albums : public Hook<Albums> {
public:
    struct Sort {
        QString key; // empty if people have arranged the items themselves
        bool backwards = false;
    };

    virtual quint32 findAlbumByName(const QString & /*name*/) { return 0; } // see FileTree::findFile()
    // Finds the album with this name that isn't in any group, ignoring case. Creates it if necessary.
    virtual Result albumAtTop(const QString & /*name*/, quint32 * /*album*/) { return Result::Failed; }
    virtual Result addToAlbum(quint32 /*album*/, quint32 /*catalog*/, const std::vector<quint32> & /*items*/)
    {
        return Result::Failed;
    }
    // Call this before items are renamed, moved or deleted, so that albums can still find them.
    virtual void itemsWillChange(quint32 /*catalog*/) { }
    // The references in album files, as text, and the IDs of the items they mean. They are kept with the
    // edits of a catalog that can't be saved, because album files may have newer or older names than its
    // file.
    using References = QHash<QByteArray, quint32>;
    // Returns everything that album files may call these items and the contents of these folders. Also
    // returns what albums that couldn't be saved still call other items.
    virtual References referencesTo(quint32 /*catalog*/, const QSet<quint32> & /*items*/) { return {}; }
    // Returns the catalogs whose items were renamed, moved or deleted, but whose albums couldn't be saved
    // then.
    virtual QSet<quint32> catalogsToFollow() { return {}; }
    // Call this before kept edits are merged, with what was kept and the IDs that the items have now. 0
    // stands for deleted items.
    virtual void itemsWillMerge(quint32 /*catalog*/, const References & /*references*/) { }
    // Call this after the merge, which may bring new items that albums refer to already.
    virtual void itemsHaveMerged(quint32 /*catalog*/) { }
    // For LostAndFound. Albums keep the places of files that are gone until it finds them again, perhaps in
    // another catalog. `references` are those that ItemReference::asLost() returned for them.
    virtual void filesAreGone(quint32 /*catalog*/, const QSet<quint32> & /*items*/) { }
    virtual void filesAreBack(
        quint32 /*formerCatalog*/, quint32 /*catalog*/, const References & /*references*/)
    {
    }
    // Call this before items are deleted. If the items are restored later, call the returned function to put
    // them back in their old places in their albums.
    virtual std::function<void()> placesOf(quint32 /*catalog*/, const std::vector<quint32> & /*items*/)
    {
        return [] {};
    }
    // Returns the albums that contain items of this catalog, by the ID of the item.
    virtual QMultiHash<quint32, QString> albumsByItem(quint32 /*catalog*/) { return {}; }
    // Called after a catalog was made or updated, for each file that contains names of albums.
    virtual void addToAlbumGroups(quint32 /*catalog*/, quint32 /*item*/, const QStringList & /*groups*/) { }
    // Adds items to albums, which are created if necessary. The keys are paths such as "Travel|Italy". People
    // can undo it.
    virtual void addToAlbums(const QMap<QString, QList<std::shared_ptr<VextalItem>>> & /*items*/) { }
    // Albums can find renamed and moved items again if their own files are newer than the catalog's, but not
    // if they are older. So call this before catalogs are saved, and once the server answers.
    virtual void saveNow() { }
    virtual Sort storedSort(quint32 /*album*/) { return {}; }
    virtual void storeSort(quint32 /*album*/, const Sort &) { }

protected:
    Albums() = default;
};
