#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/metadatachange.h"
#include "core/base/notificationnames.h"
#include "core/base/results.h"
#include "core/feedback/panelprogress.h"
#include "core/text/textid.h"

#include <functional>

class VextalItem;

// What people change about an item: its metadata, and what lies beside that.
struct ItemChange : MetadataChange {
    ListChange tags = {}; // attributes of the file
    std::optional<QString> comment = {};
    std::optional<int> labelIndex = {};

    bool isEmpty() const;
    bool operator==(const ItemChange &) const = default;
};

enum class ChangeWhere {
    FileAndCatalog, // the file first; the catalog only what the file took
    CatalogOnly,
    FileOnly,
};

// Changes one item and announces it; shows no failure. It waits for the file, without handling events: what
// may take long is a job, also for one item. Undo gives back what it replaces, in the file and the catalog.
// Refused are locked catalogs, files that people may not change, and values that the item cannot take.
// A change that changes nothing writes nothing. Main thread.
Result changeItem(
    VextalItem &item, const ItemChange &change, ChangeWhere where = ChangeWhere::FileAndCatalog);

// The same for many: several files are written at once behind a panel with Stop, each file once however many
// hits lead to it, and people hear of all failures in one message. `changeFor` is called on the main thread
// just before an item is written; an empty change passes it over. True when every item was done.
struct ItemChangeJob {
    TextID title; // of the panel
    TextID operation; // "Could not <operation>."
    ChangeWhere where = ChangeWhere::FileAndCatalog;
    double secondsUntilPanel = PanelProgress::usualDelay; // people can go on working until then
    NotificationName notification = Notify::MetadataChanged; // of which many become one
    qsizetype *changedSince = nullptr; // counts what Undo leaves alone, as somebody else has changed it
};
bool changeItems(const ItemList &items, const ItemChangeJob &job,
    const std::function<ItemChange(VextalItem &)> &changeFor);

// A preset is a text that holds values by their elements (MetadataField::preset).
enum class PresetFor {
    KeepingAsPreset, // what many files may share
    Copying, // also tags, comment, label, capture date and position
};
ItemChange changeOfPreset(const QString &preset); // what the preset lacks stays
QString presetOfItem(const VextalItem &item, PresetFor use = PresetFor::Copying); // null without any value
