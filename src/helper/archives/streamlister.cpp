#include "helper/archives/streamlister.h"

#include "core/files/readcache.h"
#include "core/text/strings.h"
#include "helper/archives/inputfile.h"

#include <QScopeGuard>
#include <archive.h>
#include <archive_entry.h>
#include <clocale>

namespace {
// The file as libarchive reads it. A large member of a compressed archive gives no entry for minutes.
struct ArchiveStream {
    InputFile &file;
    ArchiveReply &reply;
    quint64 position = 0;
    QByteArray block;

    static la_ssize_t read(archive *, void *self, const void **bytes)
    {
        ArchiveStream &stream = *static_cast<ArchiveStream *>(self);
        stream.block = stream.file.read(stream.position, 64 << 10);
        stream.position += quint64(stream.block.size());
        stream.reply.getsOn();
        *bytes = stream.block.constData();
        return stream.file.error() ? -1 : stream.block.size();
    }
    static la_int64_t skip(archive *, void *self, la_int64_t wanted)
    {
        ArchiveStream &stream = *static_cast<ArchiveStream *>(self);
        const quint64 skipped = qMin(quint64(wanted), stream.file.size() - stream.position);
        stream.position += skipped;
        return la_int64_t(skipped);
    }
};

// Old archives have the names as their system had them, and say nothing of an encoding.
QByteArray nameOfEntry(archive_entry *header)
{
    const QByteArrayView name(archive_entry_pathname(header));
    return isValidUtf8(name) ? name.toByteArray() : decodedText(name, TextEncoding::Windows1252).toUtf8();
}

ArchiveEntry entryOfHeader(archive_entry *header)
{
    ArchiveEntry entry{nameOfEntry(header)};
    if (archive_entry_filetype(header) == AE_IFDIR)
        entry.type = ArchiveEntry::Folder;
    else
        entry.size = quint64(qMax<la_int64_t>(archive_entry_size(header), 0));
    if (archive_entry_mtime_is_set(header))
        entry.modified = convDarwinTimeToTamblorTime(archive_entry_mtime(header));
    return entry;
}

ArchiveOutcome listStream(ArchiveStream stream, std::initializer_list<int (*)(archive *)> supports,
    const std::function<void(ArchiveEntry)> &take)
{
    // Names are converted to the encoding of the locale.
    static const locale_t utf8 = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const auto restore = qScopeGuard([before = ::uselocale(utf8)] { ::uselocale(before); });

    const std::unique_ptr<archive, int (*)(archive *)> reader(archive_read_new(), archive_read_free);
    for (const auto support : supports)
        support(reader.get());
    if (archive_read_open2(reader.get(), &stream, nullptr, ArchiveStream::read, ArchiveStream::skip, nullptr)
        != ARCHIVE_OK)
        return {ArchiveOutcome::UnknownFormat};
    for (;;) {
        archive_entry *header = nullptr;
        const int result = archive_read_next_header(reader.get(), &header);
        if (result == ARCHIVE_EOF)
            return {};
        if (result != ARCHIVE_OK && result != ARCHIVE_WARN)
            return {ArchiveOutcome::Damaged, QString::fromUtf8(archive_error_string(reader.get()))};
        take(entryOfHeader(header));
    }
}
}

ArchiveOutcome tar2Enter(InputFile &file, ArchiveReply &reply)
{
    return listStream({file, reply},
        {archive_read_support_format_tar, archive_read_support_filter_gzip, archive_read_support_filter_bzip2,
            archive_read_support_filter_xz, archive_read_support_filter_compress},
        [&](ArchiveEntry entry) {
            while (entry.path.endsWith('/'))
                entry.path.chop(1);
            if (!entry.path.sliced(entry.path.lastIndexOf('/') + 1).startsWith('.'))
                reply.add(std::move(entry));
        });
}

ArchiveOutcome rar5Enter(InputFile &file, ArchiveReply &reply)
{
    return listStream({file, reply}, {archive_read_support_format_rar5}, [&](ArchiveEntry entry) {
        if (entry.type == ArchiveEntry::File)
            addRarFile({entry.path, entry.type, entry.size, 0, entry.modified}, reply);
    });
}
