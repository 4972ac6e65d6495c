#include "online/server/catalogserver.h"

#include "catalog/database/database.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/values/dates.h"
#include "online/server/server.texts.h"
#include "platform/files/folderreading.h"

#include <QFile>

static QVariantList entriesOf(const QString &folder)
{
    const QByteArray path = fileSystemPath(folder);
    const std::atomic<bool> neverStops = false;
    platform::FileId root;
    platform::FolderListing listing;
    if (platform::fileId(path, &root, true) != 0
        || platform::readFolder(path, root, neverStops, &listing) != 0)
        return {};
    QVariantList entries;
    for (const platform::FolderEntry &entry : listing.entries)
        entries.append(QVariantMap{{"name", QFile::decodeName(entry.name.toByteArray())},
            {"fileSize", entry.size}, {"modDate", civilFromUnixTime(entry.modified)},
            {"folder", entry.kind == platform::FolderEntry::Folder}});
    return entries;
}

// Returns nothing if it isn't a regular file or is too large for a packet.
static std::optional<QByteArray> contentOf(const QString &folder, const QString &name)
{
    constexpr quint64 restOfPacket = 4096; // space for everything except the file's contents
    const bool isEntry = !name.isEmpty() && !name.contains('/') && name != "." && name != "..";
    int file = -1;
    if (!isEntry || platform::openRegularFile(fileSystemPath(folder + '/' + name), false, &file, false) != 0)
        return {};
    const quint64 size = feGetEOF(file);
    std::optional<QByteArray> content;
    if (size + restOfPacket + quint64(name.size()) * 3 <= Connection::longestBody) {
        quint64 done = 0;
        content = QByteArray(qsizetype(size), Qt::Uninitialized);
        if (platform::readAt(file, 0, content->data(), size, &done) != 0)
            content.reset();
        else
            content->truncate(qsizetype(done));
    }
    feCloseFile(file);
    return content;
}

VXCatalogServerEngine::VXCatalogServerEngine()
{
    Prefs::catalogServer.observe(this, [] {
        if (Prefs::catalogServer.get())
            TavLog(Text::CatalogServerIsDeaf());
    });
}

QVariantMap VXCatalogServerEngine::answerTo(const QVariantMap &request, const QString &databaseFolder)
{
    if (request.contains("catList"))
        return {{"catList", entriesOf(databaseFolder)}};
    const QVariant name = request.value("file");
    if (name.typeId() != QMetaType::QString)
        return {};
    QVariantMap answer{{"file", name}};
    if (const auto content = contentOf(databaseFolder, name.toString()))
        answer.insert("content", *content);
    return answer;
}

void VXCatalogServerEngine::connectionAttemptFailed(Connection &)
{
    TavLog("connectionAttemptFailed!");
}

void VXCatalogServerEngine::connectionTerminated(Connection &connection)
{
    TavLog("connectionTerminated!");
    connection.deleteLater();
}

void VXCatalogServerEngine::receivedNetworkPacket(const QVariantMap &packet, Connection &connection)
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    const QVariantMap answer = database ? answerTo(packet, database->databasePath()) : QVariantMap();
    if (!answer.isEmpty() && !connection.sendNetworkPacket(answer))
        TavLog("an answer did not fit into a packet");
}
