/*
 * Picks the formats and compressions that libarchive may recognise and turns each header into an
 * entry of the reply. Both functions leave the reading to readArchiveStream and only filter what
 * its callback receives.
 */
#include "helper/archives/streamlister.h"

#include "helper/archives/archivestream.h"

#include <archive.h>

ArchiveOutcome tar2Enter(InputFile &file, ArchiveReply &reply)
{
    return readArchiveStream(file, reply,
        {archive_read_support_format_tar, archive_read_support_filter_gzip, archive_read_support_filter_bzip2,
            archive_read_support_filter_xz, archive_read_support_filter_lzma,
            archive_read_support_filter_lzip, archive_read_support_filter_zstd,
            archive_read_support_filter_compress},
        [&](archive *, archive_entry *header) {
            ArchiveEntry entry = entryOfHeader(header);
            // A folder's path can end with a slash, which would leave its last part empty.
            // "docs/.git/" becomes "docs/.git", and ".git" is left out. Without a slash,
            // lastIndexOf gives -1 and the whole path is tested.
            while (entry.path.endsWith('/'))
                entry.path.chop(1);
            if (!entry.path.sliced(entry.path.lastIndexOf('/') + 1).startsWith('.'))
                reply.add(std::move(entry));
            return true;
        });
}

ArchiveOutcome rar5Enter(InputFile &file, ArchiveReply &reply)
{
    return readArchiveStream(
        file, reply, {archive_read_support_format_rar5}, [&](archive *, archive_entry *header) {
            const ArchiveEntry entry = entryOfHeader(header);
            if (entry.type == ArchiveEntry::File)
                addRarFile({entry.path, entry.type, entry.size, 0, entry.modified}, reply);
            return true;
        });
}
