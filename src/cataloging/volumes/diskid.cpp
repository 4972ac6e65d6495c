/*
 * Reads and writes the small XML file that holds a volume's ID. Reading yields one of four states,
 * and these decide whether a new file may be written, and whether it may replace one. The
 * functions that write hold one mutex from reading to writing, while soCopyDeviceIDString() takes
 * no lock.
 */
#include "cataloging/volumes/diskid.h"

#include "cataloging/request/catalogingprefs.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "platform/files/files.h"

#include <cerrno>
#include <mutex>

namespace {

// In UTF-8, without a line break at the end.
constexpr char identityFile[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<disk-id>%1</disk-id>
<program-id>Tavrolind %2</program-id>)";

struct Identity {
    enum { Missing, Unreadable, WithoutID, Known } state = Missing;
    QString id;
};

QString pathOfIdentity(const QString &folder)
{
    // A root path already ends with a slash, so "/" doesn't become "//".
    return folder + (folder.endsWith('/') ? "" : "/") + ".tavrolind.ulvanor.volinfo.xml";
}

// On someone else's medium, this name could be a link to any file.
Identity readIdentity(const QString &folder)
{
    int file;
    const QByteArray path = fileSystemPath(pathOfIdentity(folder));
    const int error = path.isNull() ? EINVAL : platform::openRegularFile(path, false, &file, false);
    if (error)
        return {error == ENOENT ? Identity::Missing : Identity::Unreadable, {}};
    // Only the first 4096 bytes are read, so the ID has to be within them.
    QByteArray text(4096, '\0');
    quint64 length = 0;
    const bool isRead = feReadFromFile(file, 0, quint64(text.size()), text.data(), &length) == 0;
    feCloseFile(file);
    if (!isRead)
        return {Identity::Unreadable, {}};
    text.truncate(qsizetype(length));
    const QString id = PMRStringSimpleXMLParserFindData(PMRStringFromUTF8(text), "disk-id").trimmed();
    return id.isEmpty() ? Identity{Identity::WithoutID, {}} : Identity{Identity::Known, id};
}
}

static std::mutex oneWriter; // two folders of a volume can be cataloged at the same time

// Call this with oneWriter locked. Returns null if nothing was written.
static QString writeNewID(const QString &volumePath, bool replaces)
{
    if (Prefs::noDeviceIDFile.get())
        return {};
    const QString id = PMRStringCreateUUID();
    const QByteArray content = QString(identityFile).arg(id, TAVROLIND_VERSION).toUtf8();
    const int error = feSaveFileItself(pathOfIdentity(volumePath), content, replaces);
    // This can only read again because soCopyDeviceIDString() doesn't lock the mutex, which the
    // caller already holds.
    if (error == EEXIST)
        return soCopyDeviceIDString(volumePath); // another computer was faster
    return error ? QString() : id;
}

QString soCopyDeviceIDString(const QString &folder)
{
    return readIdentity(folder).id;
}

QString soWriteOrGetDiskID(const QString &volumePath)
{
    // Otherwise two threads could both find a file without an ID, replace it in turn and return
    // different IDs.
    const std::lock_guard lock(oneWriter);
    const Identity found = readIdentity(volumePath);
    if (found.state == Identity::Known || found.state == Identity::Unreadable)
        return found.id;
    // If the file was missing, it isn't replaced, so one that has appeared since then keeps its
    // ID.
    return writeNewID(volumePath, found.state == Identity::WithoutID);
}

void replaceCopiedDiskID(const QString &volumePath)
{
    const std::lock_guard lock(oneWriter);
    if (readIdentity(volumePath).state == Identity::Known)
        writeNewID(volumePath, true);
}
