#pragma once

#include "core/feedback/progress.h"
#include "mediatools/ingest/importedcopies.h"

#include <optional>

// What an import does with its copies.
struct IngestPlan {
    // Returns a new name for a file that was copied to this path. Null if files keep their names.
    std::function<QString(const IngestFile &, const QString &copy)> nameFor = {};
    // If false, the same file isn't copied to a folder twice.
    bool changesCopies = false;
    // Whether to go on with unfinished copies. While another import is running, they may be its own.
    bool finishesCopies = false;
    const ImportedCopies *earlier = nullptr; // null if copies aren't remembered
};

// Copies files from a device and returns them in list order, while the next ones are already being copied.
// Each returned file is complete and flushed to the disk. Existing files are never replaced: if a name is
// taken, the copy gets " 1", " 2" and so on before its suffix.
//
//     IngestDownloads downloads(device, files, folderFor, progress);
//     while (const auto download = downloads.next()) { ... }
//
// Canceled and failed files are returned, too, with their result. Until next() returns a copy, it has a
// hidden name. If you stop calling next() early, the others are deleted, even if the target disk was
// unplugged and comes back later. next() waits, so use this on one worker thread.
class IngestDownloads {
public:
    // Returns the existing folder that a file goes to. next() calls this some files ahead.
    using FolderFor = std::function<QString(const IngestFile &)>;

    struct Download {
        IngestFile file; // always includes the capture date, maker and model
        Result result = Result::Ok; // Cancelled if people canceled the progress
        QString path; // of the copy
        bool wasThere = false; // see IngestPlan
        QString newName = {}; // see IngestPlan; null if files keep their names
        Result renaming = Result::Ok; // why the copy has the file's old name instead
    };

    // Reports progress in bytes.
    IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress, IngestPlan plan = {});
    ~IngestDownloads();
    IngestDownloads(const IngestDownloads &) = delete;

    std::optional<Download> next(); // empty after the last file

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
