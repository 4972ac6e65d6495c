#pragma once

#include "core/feedback/progress.h"
#include "mediatools/ingest/ingestdevice.h"

#include <optional>

// Copies that an interrupted import has left in the folder. They are used instead of new ones.
struct IngestLeftovers {
    std::function<QString(const IngestFile &, const QString &folder)> find = {}; // a path, or null
    // Called just before a new copy gets its path.
    std::function<void(const IngestFile &, const QString &copy, const QString &finalPath)> remember = {};
    bool includeAnyCopy = true; // every file with the same name and content counts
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
        bool wasThere = false; // see IngestLeftovers
    };

    // Reports progress in bytes.
    IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress, IngestLeftovers leftovers = {});
    ~IngestDownloads();
    IngestDownloads(const IngestDownloads &) = delete;

    std::optional<Download> next(); // empty after the last file

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
