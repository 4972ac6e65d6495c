#pragma once

#include "catalog/items/itemref.h"
#include "core/base/notification.h"
#include "core/feedback/panelprogress.h"
#include "core/text/textid.h"

#include <functional>

// What a command does with each of many items.
struct ItemJob {
    enum class Files {
        Untouched, // only the catalog changes, and no medium is needed
        Read,
        Changed, // so people are asked when it is not certain that this is the volume; members of archives
                 // fail
    };
    enum class Thread {
        Worker,
        Main, // for work that edits the catalog or asks people
    };

    TextID title; // of the panel
    TextID operation; // "Could not <operation>."
    Files files = Files::Read;
    Thread thread = Thread::Worker;
    NotificationName notification =
        {}; // that the work posts for each item; many of them become one BulkChange
    qsizetype mostOneByOne = 5; // more are many
    double secondsUntilPanel = PanelProgress::usualDelay;
    int stepsOfItem = 1; // that SteppedWork reports, when one item takes long
    std::function<void()> stopped = {}; // after people have pressed Stop
};

// Answers a result code and shows no alert. The path is null for Files::Untouched; its file may be missing.
// Result::Cancelled ends the job without a message.
using ItemWork = std::function<int(VextalItem &item, const QString &path)>;

// Does the work behind the panel, one catalog after the other, so that one drive serves many discs. Each
// missing medium is asked for once, and its items are passed over when it does not come. Stop ends the job,
// and so does an update, after which the IDs are those of other items. A failure does not: people hear of all
// of them in one message at the end. True when every item was done. Main thread.
bool runOnItems(const ItemList &items, const ItemJob &job, const ItemWork &work);

// The same for work that tells which step of the item it has reached, and asks between them whether to stop.
using SteppedWork = std::function<int(VextalItem &item, const QString &path, Progress &steps)>;
bool runOnItems(const ItemList &items, const ItemJob &job, const SteppedWork &work);

// What is done about one of many files that are changed several at once.
struct FileWork {
    std::function<void()> change = {}; // any thread; none: the file is left alone
    std::function<int()> finish = {}; // afterward, on the main thread; answers the result code
};
using FileWorkFor = std::function<FileWork(VextalItem &item, const QString &path)>;

// The same for work that waits long for each file. What to do is asked on the main thread just before. Files
// whose names differ only by their suffix may share a sidecar, and are changed in turn. Stop lets those end
// that are under way; after an update theirs are not finished, for the items are others by then.
bool runOnFiles(const ItemList &items, const ItemJob &job, const FileWorkFor &workFor);
