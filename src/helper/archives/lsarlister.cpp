/*
 * Runs lsar and turns its output into entries while the lines arrive. RAR archives are read from
 * its table, both StuffIt kinds from its JSON through listWithLsar(), whose callback decides what
 * becomes of each entry. In both cases outcomeOfLsar() makes the result from the exit code and the
 * error number, if there was one.
 */
#include "helper/archives/lsarlister.h"

#include "helper/archives/archivetool.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QtEndian>

namespace {
using TakeLsarEntry = std::function<void(ArchiveEntry entry, bool isResourceFork)>;

// Accepts true as well as a number other than 0. A missing key counts as not set.
bool isSet(const QJsonValue &value)
{
    return value.toBool() || value.toInt() != 0;
}

ArchiveEntry entryOfObject(const QJsonObject &object)
{
    ArchiveEntry entry{object["XADFileName"].toString().toUtf8()};
    entry.created = timeInListing(object["XADCreationDate"].toString().toLatin1());
    entry.modified = timeInListing(object["XADLastModificationDate"].toString().toLatin1());
    if (isSet(object["XADIsDirectory"])) {
        entry.type = ArchiveEntry::Folder;
        return entry;
    }
    constexpr quint32 windowsAttributes = 0x20000000; // stored in place of a Mac's type code
    entry.size = quint64(qMax<qint64>(object["XADFileSize"].toInteger(), 0));
    if (const auto type = quint32(object["XADFileType"].toInteger()); type != windowsAttributes) {
        // The number has the first character in its highest byte. Swapped, 0x54455854 ("TEXT")
        // becomes 0x54584554, which has the T first in the memory of a little-endian machine.
        entry.typeCode = qbswap(type);
        entry.creatorCode = qbswap(quint32(object["XADFileCreator"].toInteger()));
    }
    return entry;
}

ArchiveOutcome outcomeOfLsar(int exitCode, std::optional<int> error)
{
    constexpr int notSupported = 7, wrongPassword = 15, exitWithoutPassword = 2;
    // An empty error equals no number, so without one only the exit code counts here. Encryption
    // comes first, because the last line would otherwise report it as damage.
    if (error == wrongPassword || exitCode == exitWithoutPassword)
        return {ArchiveOutcome::Encrypted};
    if (error == 0 || error == notSupported)
        return {ArchiveOutcome::UnknownFormat};
    // Tests whether there is an error at all, not its value; 0 was dealt with above.
    return {error || exitCode ? ArchiveOutcome::Damaged : ArchiveOutcome::None};
}

// Parses lsar's JSON line by line, using its indentation. So entries are sent as they arrive, even if the
// output is incomplete.
ArchiveOutcome listWithLsar(const QString &path, ArchiveReply &reply, const TakeLsarEntry &take)
{
    constexpr QByteArrayView errorKey = "  \"lsarError\": ";
    const ArchiveTool lsar{"lsar", "unar", {"-json", "-no-recursion", path}};
    QByteArrayList values;
    std::optional<int> error;
    const std::optional<int> exitCode = lsar.runByLines([&](QByteArrayView line) {
        if (line.endsWith(','))
            line.chop(1);
        // Six spaces are the indentation of an entry's own values. Those that open a list or an
        // object continue on further lines and would break the JSON that is put together below.
        if (line.startsWith("      \"XAD") && !line.endsWith('[') && !line.endsWith('{')) {
            values << line.toByteArray();
        } else if (line == QByteArrayView("    }") && !values.isEmpty()) {
            // The commas at the line ends were cut off, so joining puts exactly one between two
            // values and none after the last.
            const QJsonObject object = QJsonDocument::fromJson('{' + values.join(',') + '}').object();
            values.clear();
            if (object.contains("XADFileName"))
                take(entryOfObject(object), isSet(object["XADIsResourceFork"]));
            reply.getsOn();
        } else if (line.startsWith(errorKey)) {
            error = line.sliced(errorKey.size()).toInt();
        }
    });
    return exitCode ? outcomeOfLsar(*exitCode, error) : lsar.missing();
}
}

// Parses lsar's table instead of its JSON, because there each member of a solid archive lists all others.
// With ten thousand members, that takes hours.
ArchiveOutcome olderRarEnter(const QString &path, ArchiveReply &reply)
{
    // Matches "  7. --L--     12  -125%  Bs29  2001-01-01 00:00  name -> target"; folders have a D first.
    static const QRegularExpression fileRow(R"(^ *\d+\. -.(.).. +(\d+) .*? ([\d-]{10} [\d:-]{5})  (.+)$)");
    const ArchiveTool lsar{"lsar", "unar", {"-long", "-no-recursion", "-encoding", "cp850", path}};
    std::optional<int> error;
    const std::optional<int> exitCode = lsar.runByLines([&](QByteArrayView line) {
        if (const auto row = fileRow.match(QString::fromUtf8(line)); row.hasMatch()) {
            // In the example above, the captures are "L", "12", "2001-01-01 00:00" and "name ->
            // target", which gives "name". Without the L, an arrow is part of the file's own name
            // and stays.
            const QString name =
                row.captured(1) == u"L" ? row.captured(4).section(" -> ", 0, 0) : row.captured(4);
            addRarFile({name.toUtf8(), ArchiveEntry::File, row.captured(2).toULongLong(), 0,
                           timeInListing(row.captured(3).toLatin1())},
                reply);
        } else if (line.endsWith("Couldn't recognize the archive format.")) {
            // Makes outcomeOfLsar() return UnknownFormat, unless the exit code asks for a
            // password.
            error = 0;
        }
    });
    return exitCode ? outcomeOfLsar(*exitCode, error) : lsar.missing();
}

ArchiveOutcome stuffit5Enter(const QString &path, ArchiveReply &reply)
{
    // A fork of 300 bytes followed by a file of 1000 with the same path gives one entry of 1300.
    // If something else follows, the fork is sent as an entry of its own first.
    std::optional<ArchiveEntry> fork; // waits for the other fork of the same file
    const ArchiveOutcome outcome = listWithLsar(path, reply, [&](ArchiveEntry entry, bool isFork) {
        if (fork && !isFork && fork->path == entry.path)
            entry.size += fork->size;
        else if (fork)
            reply.add(*fork);
        fork.reset();
        if (isFork)
            fork = std::move(entry);
        else
            reply.add(std::move(entry));
    });
    // Nothing came after the last fork, so it is still waiting.
    if (fork)
        reply.add(*fork);
    return outcome;
}

ArchiveOutcome stuffitDeluxeEnter(const QString &path, ArchiveReply &reply)
{
    QByteArray before;
    return listWithLsar(path, reply, [&](const ArchiveEntry &entry, bool) {
        // Only neighbors are compared, so this relies on the forks of a file following each other.
        // Without a slash, lastIndexOf() gives -1 and the whole path is kept.
        if (std::exchange(before, entry.path) != entry.path) // lists a file only once, not for each fork
            reply.add({entry.path.sliced(entry.path.lastIndexOf('/') + 1)});
    });
}
