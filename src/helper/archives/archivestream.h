#pragma once

#include "helper/archives/archivereply.h"

struct archive;
struct archive_entry;
class InputFile;

// What a member's header says. `take` may read its content too, and ends the reading with false.
using TakeHeader = std::function<bool(archive *reader, archive_entry *header)>;

// Has libarchive read a file from the first member to the last.
ArchiveOutcome readArchiveStream(InputFile &file, ArchiveReply &reply,
    std::initializer_list<int (*)(archive *)> supports, const TakeHeader &take);

ArchiveEntry entryOfHeader(archive_entry *header);
