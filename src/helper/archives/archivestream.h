#pragma once

#include "helper/archives/archivereply.h"

struct archive;
struct archive_entry;
class InputFile;

// Called for each member with its header. It may also read the content, and returns false to stop.
using TakeHeader = std::function<bool(archive *reader, archive_entry *header)>;

// Reads all members of an archive with libarchive, in order.
ArchiveOutcome readArchiveStream(InputFile &file, ArchiveReply &reply,
    std::initializer_list<int (*)(archive *)> supports, const TakeHeader &take);

ArchiveEntry entryOfHeader(archive_entry *header);
