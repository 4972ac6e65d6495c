#pragma once

#include "core/feedback/progress.h"
#include "mediatools/ingest/ingestdevice.h"

#include <optional>

// Copies files from a device, and gives them back in the order of the list while the next ones are already on
// their way. A file that it gives back is whole and flushed to the disk. It never replaces a file: where the
// name is taken, it gets " 1", " 2" and so on before its suffix.
//
//     IngestDownloads downloads(device, files, folderFor, progress);
//     while (const auto download = downloads.next()) { ... }
//
// Cancelled and failed files are given back too, with their result; whoever then stops asking leaves nothing
// behind. One thread at a time, and not the main one, for it waits.
class IngestDownloads {
public:
    // The folder that a file goes to, which exists by then. Called from within next(), some files ahead.
    using FolderFor = std::function<QString(const IngestFile &)>;

    struct Download {
        IngestFile file; // with the capture date, maker and model in any case
        Result result = Result::Ok; // Cancelled when the progress was
        QString path; // of the copy
    };

    // The progress gets the number of bytes.
    IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress);
    ~IngestDownloads();
    IngestDownloads(const IngestDownloads &) = delete;

    std::optional<Download> next(); // nothing: that was the last

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
