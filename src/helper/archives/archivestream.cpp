/*
 * Reads an archive through libarchive and hands each member's header to a callback. libarchive
 * pulls its data from an InputFile through the functions of ArchiveStream, which share one
 * position, and each read also lets the reply tell the client that work goes on. entryOfHeader
 * turns a header into an entry of the reply.
 */
#include "helper/archives/archivestream.h"

#include "core/files/readcache.h"
#include "core/text/strings.h"
#include "helper/archives/inputfile.h"

#include <QScopeGuard>
#include <archive.h>
#include <archive_entry.h>
#include <clocale>

namespace {
// Gives libarchive access to the file. Reports progress during each read, because a large member of a
// compressed archive may yield no entry for minutes.
struct ArchiveStream {
    InputFile &file;
    ArchiveReply &reply;
    quint64 position = 0;
    // libarchive gets a pointer into this block and uses it until the next read, so the block must
    // outlive the call.
    QByteArray block;

    static ArchiveStream &of(void *self) { return *static_cast<ArchiveStream *>(self); }

    static la_ssize_t read(archive *, void *self, const void **bytes)
    {
        ArchiveStream &stream = of(self);
        // A skip isn't checked against the size, so a cut archive shows up only here. In a file of
        // 1000 bytes, position 1200 is an error, while 1000 is the normal end.
        const bool isCut = stream.position > stream.file.size(); // the file ends within a skipped member
        stream.block = stream.file.read(stream.position, 64 << 10);
        stream.position += quint64(stream.block.size());
        stream.reply.getsOn();
        *bytes = stream.block.constData();
        return isCut || stream.file.error() ? -1 : stream.block.size();
    }
    static la_int64_t skip(archive *, void *self, la_int64_t wanted)
    {
        of(self).position += quint64(wanted);
        return wanted;
    }
    static la_int64_t seek(archive *, void *self, la_int64_t offset, int from)
    {
        ArchiveStream &stream = of(self);
        const quint64 start = from == SEEK_SET ? 0 : from == SEEK_CUR ? stream.position : stream.file.size();
        // A negative offset works too, because the unsigned addition wraps around: from the end,
        // -22 gives size - 22.
        stream.position = start + quint64(offset);
        return la_int64_t(stream.position);
    }
};

// Old archives have names in the encoding of their system and don't say which.
QByteArray nameOfEntry(archive_entry *header)
{
    // A lone byte E9, for example, isn't valid UTF-8 and becomes "é".
    const QByteArrayView name(archive_entry_pathname(header));
    return isValidUtf8(name) ? name.toByteArray() : decodedText(name, TextEncoding::Windows1252).toUtf8();
}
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

ArchiveOutcome readArchiveStream(InputFile &file, ArchiveReply &reply,
    std::initializer_list<int (*)(archive *)> supports, const TakeHeader &take)
{
    // libarchive converts names to the encoding of the locale.
    static const locale_t utf8 = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    // Affects only this thread and is undone on every return. If the locale doesn't exist, it is
    // null and uselocale changes nothing.
    const auto restore = qScopeGuard([before = ::uselocale(utf8)] { ::uselocale(before); });

    ArchiveStream stream{file, reply};
    // Declared after the stream and thus freed before it, since it keeps a pointer to it.
    const std::unique_ptr<archive, int (*)(archive *)> reader(archive_read_new(), archive_read_free);
    for (const auto support : supports)
        support(reader.get());
    archive_read_set_callback_data(reader.get(), &stream);
    archive_read_set_read_callback(reader.get(), ArchiveStream::read);
    archive_read_set_skip_callback(reader.get(), ArchiveStream::skip);
    archive_read_set_seek_callback(reader.get(), ArchiveStream::seek);
    if (archive_read_open1(reader.get()) != ARCHIVE_OK)
        return {ArchiveOutcome::UnknownFormat};
    for (;;) {
        archive_entry *header = nullptr;
        const int result = archive_read_next_header(reader.get(), &header);
        if (result == ARCHIVE_EOF)
            return {};
        // After a warning, the header is still usable, so reading goes on.
        if (result != ARCHIVE_OK && result != ARCHIVE_WARN)
            return {ArchiveOutcome::Damaged, QString::fromUtf8(archive_error_string(reader.get()))};
        // Stopping early gives the same outcome as reaching the end. A caller that must tell them
        // apart has to remember it.
        if (!take(reader.get(), header))
            return {};
    }
}
