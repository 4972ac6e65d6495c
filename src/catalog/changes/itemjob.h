#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"
#include "core/base/notification.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "core/text/textid.h"

#include <functional>

// Shows one message about all failures. `names` says which items failed.
using TellFailures = std::function<void(TextID operation, int error, const QString &names)>;

// How a command handles many items.
struct ItemJob {
    enum class Files {
        Untouched, // changes only the catalog, so no medium is needed
        Read,
        Changed, // asks people if it may be the wrong volume, and fails for files inside archives
    };
    enum class Thread {
        Worker,
        Main, // for work that changes the catalog or asks people
    };

    TextID title; // of the panel
    TextID operation; // "Could not <operation>."
    Files files = Files::Read;
    Thread thread = Thread::Worker;
    NotificationName notification = {}; // posted for each item; if there are many, they become one BulkChange
    ItemUse use = ItemUse::Changes;
    qsizetype mostOneByOne = 5; // more than this are "many"
    double secondsUntilPanel = PanelProgress::usualDelay;
    bool givesInputBack = false; // see PanelProgress
    bool keepsOrder = false; // doesn't go disk by disk
    int stepsOfItem = 1; // the number of steps per item that SteppedWork reports, for work that takes long
    std::function<void()> stopped = {}; // called if people have pressed Stop
    TellFailures tellFailures = ioErrorNameRef;
    // Called for each item that has failed for a reason that may pass (see mayWorkLater()).
    std::function<void(const VextalItem &item)> failedForNow = {};
};

// Returns a result code and doesn't show messages. For Files::Untouched, the path is null. Otherwise the file
// may still be missing. Result::Cancelled ends the job without a message.
using ItemWork = std::function<int(VextalItem &item, const QString &path)>;

// Does the work behind a panel, one catalog at a time, so that people with one drive can insert one disc
// after the other. If they don't connect a medium, skips all items whose medium is missing. Stop ends the
// job. So does an update that finds some of the items renamed, moved or gone. A failure doesn't end it: all
// failures are shown in one message at the end. Returns true if every item was done. Main thread.
bool runOnItems(const ItemList &items, const ItemJob &job, const ItemWork &work);

// The same for work that takes long for each item. `work` reports its steps and checks in between whether
// people have pressed Stop.
using SteppedWork = std::function<int(VextalItem &item, const QString &path, Progress &steps)>;
bool runOnItems(const ItemList &items, const ItemJob &job, const SteppedWork &work);

// What to do with one of many files when several are changed at once.
struct FileWork {
    std::function<void()> change = {}; // any thread; if empty, the file isn't changed
    std::function<int()> finish = {}; // called afterward on the main thread; returns the result code
};
using FileWorkFor = std::function<FileWork(VextalItem &item, const QString &path)>;

// The same for work that spends most of its time waiting for files. `workFor` is called on the main thread
// just before each file is changed. Files whose names differ only by their extension may share a sidecar, so
// they are changed one after the other. Stop waits for the files that are being changed. If an update ends
// the job, `finish` isn't called for them.
bool runOnFiles(const ItemList &items, const ItemJob &job, const FileWorkFor &workFor);
