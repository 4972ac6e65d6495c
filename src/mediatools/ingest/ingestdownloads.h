#pragma once

#include "core/feedback/progress.h"
#include "mediatools/ingest/ingestdevice.h"

#include <optional>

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
        bool wasThere = false; // see IfThere::UseIt
    };

    // What to do if the folder already has a file with the same name and content, for example because the
    // last import was interrupted before it could remember this file.
    enum class IfThere { UseIt, CopyAgain };

    // Reports progress in bytes.
    IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress, IfThere ifThere = IfThere::UseIt);
    ~IngestDownloads();
    IngestDownloads(const IngestDownloads &) = delete;

    std::optional<Download> next(); // empty after the last file

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
