#pragma once

#include "catalog/changes/itemjob.h"
#include "catalog/items/itemref.h"
#include "catalog/records/metadatachange.h"
#include "core/base/notificationnames.h"
#include "core/base/results.h"
#include "core/text/textid.h"

#include <functional>

class VextalItem;

// What people change about an item: its metadata, and values that aren't part of it.
struct ItemChange : MetadataChange {
    ListChange tags = {}; // these are attributes of the file
    std::optional<QString> comment = {};
    std::optional<int> labelIndex = {};

    bool isEmpty() const;
    bool operator==(const ItemChange &) const = default;
};

enum class ChangeWhere {
    FileAndCatalog, // changes the file first, then stores in the catalog what the file accepted
    CatalogOnly,
    FileOnly,
};

namespace Notify {
// Another program had written these texts into files, and the catalog didn't show them yet. Now people have
// replaced them, so they should be told. Each text follows the name of its item.
inline constexpr Notification<QString> UnseenTextsReplaced{"unseenTextsReplaced"};
}

// For text that people typed long ago. While this object exists, new changes of these items fail with
// Result::ChangedMeanwhile if another program has changed the file since it was cataloged. Main thread.
class OnlyKnownFiles {
public:
    explicit OnlyKnownFiles(const ItemList &items);
    ~OnlyKnownFiles();
    OnlyKnownFiles(const OnlyKnownFiles &) = delete;
    static bool areWantedFor(const VextalItem &item);

private:
    const ItemList m_items;
    OnlyKnownFiles *const m_outer;
    static inline OnlyKnownFiles *latest = nullptr;
};

// Changes one item and posts notifications, but doesn't show failures. This waits for the file without
// handling events, so if that may take long, use changeItems() even for one item. The change can be undone,
// both in the file and in the catalog. It fails for locked catalogs, for files that people may not change,
// and for values that the item doesn't support. If nothing would change, nothing is written. Main thread.
Result changeItem(
    VextalItem &item, const ItemChange &change, ChangeWhere where = ChangeWhere::FileAndCatalog);

// Changes many items and writes several files at once, behind a panel with a Stop button. Each file is
// written only once, even if several hits belong to it. All failures are shown in one message. `changeFor` is
// called on the main thread just before an item is written; an empty change skips the item. Returns true if
// every item was changed.
struct ItemChangeJob {
    TextID title; // of the panel
    TextID operation; // "Could not <operation>."
    ChangeWhere where = ChangeWhere::FileAndCatalog;
    // Posted once instead of for each item if there are many.
    NotificationName notification = Notify::MetadataChanged;
    ItemUse use = ItemUse::Changes;
    // The number of items that weren't undone or renamed because somebody else has changed them since.
    qsizetype *changedSince = nullptr;
    TellFailures tellFailures = ioErrorNameRef; // tellingText() if people have typed a text
    std::function<void(const VextalItem &item)> failedForNow = {}; // see ItemJob
};
bool changeItems(const ItemList &items, const ItemChangeJob &job,
    const std::function<ItemChange(VextalItem &)> &changeFor);
// A message for people after a keyword, person or place was renamed in so many items.
QString renamedInItemsText(const QString &from, const QString &to, qsizetype items);

// A preset is a text that contains values by their elements (MetadataField::preset).
enum class PresetFor {
    KeepingAsPreset, // only values that make sense for many files
    Copying, // also tags, comment, label, capture date and position
};
ItemChange changeOfPreset(const QString &preset); // values that aren't in the preset stay as they are
// Null if the item has no values.
QString presetOfItem(const VextalItem &item, PresetFor use = PresetFor::Copying);
// Changes the file of an item to what the catalog knows. The file keeps all other values.
ItemChange valuesForFile(const VextalItem &item);
