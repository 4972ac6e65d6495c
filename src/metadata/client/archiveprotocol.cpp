/*
 * Converts orders and portions to bytes and back, and describes outcomes in words. Each decode
 * function must read the fields in exactly the order in which its encode function writes them,
 * since the bytes have no field names or version. Decoding gives null if the bytes end too early.
 */
#include "metadata/client/archiveprotocol.h"

#include "core/base/bytes.h"

static void writeCounted(ByteWriter &writer, QByteArrayView bytes)
{
    writer.u32(quint32(bytes.size())).bytes(bytes);
}

static QByteArray readCounted(ByteReader &reader)
{
    return reader.take(reader.u32()).toByteArray();
}

QString ArchiveOutcome::reason() const
{
    // Indexed by Error, so the order must be that of the enum.
    static const char *const reasons[] = {"no error", "it cannot be opened", "its format is not known",
        "it is damaged or cut short", "it is encrypted", "a program that is needed is not installed",
        "there is no room in the temporary folder", "it has too many members",
        "Glintwick stalled or ended over it", "cancelled"};
    // Notices an added error that has no text, but not two texts in the wrong order.
    static_assert(std::size(reasons) == Cancelled + 1);
    return reasons[error] + (detail.isEmpty() ? QString() : " (" + detail + ')');
}

// The other errors come from the contents of the file, so another attempt would end the same way.
bool ArchiveOutcome::isPassing() const
{
    return error == Unreadable || error == MissingTool || error == NoRoom || error == HelperFailed
        || error == Cancelled;
}

QByteArray ArchiveOrder::encode() const
{
    ByteWriter writer;
    writeCounted(writer.u8(quint8(kind)), folder.toUtf8());
    writeCounted(writer, format.toUtf8());
    for (const QByteArray &member : members)
        writeCounted(writer, member);
    return writer.result();
}

std::optional<ArchiveOrder> ArchiveOrder::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    // Braces guarantee evaluation from left to right, so the kind, folder and format are read in
    // their stored order. Arguments in parentheses wouldn't guarantee that.
    ArchiveOrder order{ArchiveKind(reader.u8()), QString::fromUtf8(readCounted(reader)),
        QString::fromUtf8(readCounted(reader))};
    // The members have no count; they go on to the end of the bytes, so nothing may follow them.
    while (reader.ok() && !reader.atEnd())
        order.members << readCounted(reader);
    return reader.ok() ? std::optional(order) : std::nullopt;
}

QByteArray ArchivePortion::encode() const
{
    ByteWriter writer;
    writer.u32(quint32(entries.size()));
    for (const ArchiveEntry &entry : entries) {
        writer.u8(entry.type).u64(entry.size).u32(entry.created).u32(entry.modified);
        writeCounted(writer.u32(entry.typeCode).u32(entry.creatorCode), entry.path);
    }
    // No flag announces the outcome: any bytes after the last entry are one. A portion with
    // neither entries nor outcome is just four zero bytes.
    if (outcome) {
        writer.u8(outcome->error);
        for (const QString &text :
            {outcome->detail, outcome->comment, outcome->volume.file, outcome->volume.format})
            writeCounted(writer, text.toUtf8());
        writeCounted(writer, outcome->volume.top);
    }
    return writer.result();
}

std::optional<ArchivePortion> ArchivePortion::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    ArchivePortion portion;
    // Checking the reader in each round ends the loop soon if the count is larger than the data.
    for (quint32 left = reader.u32(); left > 0 && reader.ok(); --left) {
        ArchiveEntry &entry = portion.entries.emplace_back();
        // Unknown types become Link: 7 is read as 2.
        entry.type = ArchiveEntry::Type(qMin<quint8>(reader.u8(), ArchiveEntry::Link));
        entry.size = reader.u64();
        for (quint32 *number : {&entry.created, &entry.modified, &entry.typeCode, &entry.creatorCode})
            *number = reader.u32();
        entry.path = readCounted(reader);
    }
    if (!reader.atEnd()) {
        ArchiveOutcome &outcome = portion.outcome.emplace();
        // The limit keeps the index in reason() within its table. Even Cancelled, 9, arrives as
        // HelperFailed, 8.
        outcome.error = ArchiveOutcome::Error(qMin<quint8>(reader.u8(), ArchiveOutcome::HelperFailed));
        for (QString *text :
            {&outcome.detail, &outcome.comment, &outcome.volume.file, &outcome.volume.format})
            *text = QString::fromUtf8(readCounted(reader));
        outcome.volume.top = readCounted(reader);
    }
    if (!reader.ok() || !reader.atEnd())
        return {};
    return portion;
}
