#include "online/clouds/dropboxstore.h"

#include "cataloging/request/databasesettings.h"
#include "core/feedback/progress.h"
#include "online/clouds/dropbox.texts.h"
#include "online/clouds/dropboxclient.h"
#include "online/clouds/dropboxfolders.h"

static QString pathOf(const CloudItem &item)
{
    return '/' + item.path();
}

DropboxStore::DropboxStore(const QString &account)
    : m_account(account)
{
}

CloudIdentity DropboxStore::identity() const
{
    return {
        VolumeType::Dropbox, CatalogField::DropboxId, m_account, m_account, Text::DropboxCatalog(m_account)};
}

CloudOutcome DropboxStore::checkAccount(DropboxClient &client) const
{
    CloudOutcome outcome;
    const QString linked = client.accountName(&outcome);
    return linked.isEmpty() || linked == m_account
        ? outcome
        : CloudOutcome::failed(Text::OtherDropboxAccount(m_account));
}

CloudOutcome DropboxStore::connect(Progress &progress)
{
    DropboxClient client(progress);
    return checkAccount(client);
}

// Adds folders and items in the order in which they are found.
CloudOutcome DropboxStore::list(CloudListing &listing, Progress &progress)
{
    DropboxClient client(progress, 0, listing.mayAsk);
    if (const CloudOutcome outcome = checkAccount(client); !outcome.isDone())
        return outcome;
    const DatabaseSettings settings = databaseSettings();
    DropboxFolders folders(progress, client.link());
    folders.add({}, 0);
    while (const std::optional<DropboxFolder> folder = folders.next()) {
        if (!folder->outcome.isDone())
            return folder->outcome;
        if (folder->isLocked)
            listing.unread.push_back({folder->id, folder->names});
        for (const DropboxFolder::Entry &entry : folder->entries) {
            if (entry.name.isEmpty())
                continue;
            ListedItem item;
            item.name = entry.name;
            item.size = entry.size;
            item.modified = entry.modified;
            item.found.add(ItemField::MoreText, entry.id.toUtf8());
            if (!entry.isFolder)
                listing.catalog.addFile(item, folder->id);
            else if (const quint32 id = listing.catalog.addFolder(item, folder->id);
                     id != ListedCatalog::leftOut && id != folder->id
                     && !settings.dbSettingsIgnoreFolder(entry.name))
                folders.add(folder->names + QStringList(entry.name), id);
        }
        progress.setItemName(folder->names.join('/'));
        progress.setDone(listing.catalog.count());
    }
    return {listing.catalog.error()};
}

CloudOutcome DropboxStore::download(const CloudItem &file, ArrivingFile &target, Progress &progress)
{
    DropboxClient client(progress);
    const CloudOutcome outcome = checkAccount(client);
    return outcome.isDone() ? client.download(pathOf(file), target).outcome : outcome;
}

// People may have exchanged items on another device since the store was cataloged. An edited file keeps its
// ID, so its size and date count, too.
static DropboxReply findAsCataloged(DropboxClient &client, const CloudItem &item)
{
    DropboxReply found = client.call("files/get_metadata", {{"path", pathOf(item)}});
    const DropboxFolder::Entry now = DropboxFolder::Entry::of(found.values);
    const bool isSame = now.isFolder == item.isFolder && (item.id.isEmpty() || now.id == item.id)
        && (item.isFolder || (now.size == item.size && now.modified == item.modified));
    if (found.outcome.isDone() && !isSame)
        found.outcome = CloudOutcome::failed(Text::DropboxHasAnother());
    return found;
}

CloudOutcome DropboxStore::remove(const CloudItem &item, Progress &progress)
{
    DropboxClient client(progress);
    if (const CloudOutcome outcome = checkAccount(client); !outcome.isDone())
        return outcome;
    DropboxReply reply = findAsCataloged(client, item);
    if (reply.outcome.isDone()) {
        QJsonObject what = {{"path", pathOf(item)}};
        if (!item.isFolder)
            what.insert("parent_rev", reply.values["rev"]); // so that a change a moment ago counts, too
        reply = client.call("files/delete_v2", what);
    }
    const bool isGone =
        reply.refusal.startsWith("path/not_found/") || reply.refusal.startsWith("path_lookup/not_found/");
    if (!isGone)
        return reply.outcome;
    // Someone else deleted it, or we did and the answer got lost. But it may also have been renamed or moved.
    // In a catalog without IDs, only a missing folder shows that.
    const auto look = [&](const QString &place) {
        return client.call("files/get_metadata", {{"path", place}});
    };
    const QString folder = pathOf(item).section('/', 0, -2);
    const bool isDeleted = item.id.isEmpty() ? folder.isEmpty() || look(folder).outcome.isDone()
                                             : look(item.id).refusal.startsWith("path/not_found/");
    return isDeleted ? CloudOutcome() : CloudOutcome::failed(Text::DropboxHasAnother());
}

CloudOutcome DropboxStore::rename(
    const CloudItem &item, const QString &name, TMTime *modified, Progress &progress)
{
    if (!isPlainName(name)) // a name with "/" would move the file
        return {Result::BadParameter};
    DropboxClient client(progress);
    if (const CloudOutcome outcome = checkAccount(client); !outcome.isDone())
        return outcome;
    const QString path = pathOf(item);
    const QString renamed = path.first(path.lastIndexOf('/') + 1) + name;
    const DropboxReply found = findAsCataloged(client, item);
    const DropboxReply moved = found.outcome.isDone()
        ? client.call("files/move_v2", {{"from_path", path}, {"to_path", renamed}})
        : found;
    QJsonObject now = moved.values["metadata"].toObject();
    if (moved.refusal.startsWith("path/not_found/") || moved.refusal.startsWith("from_lookup/not_found/")) {
        // We may have renamed it already, and the answer got lost.
        const QString id = found.outcome.isDone() ? found.values["id"].toString() : item.id;
        now = client.call("files/get_metadata", {{"path", renamed}}).values;
        if (id.isEmpty() || now["id"] != id)
            return moved.outcome;
    } else if (!moved.outcome.isDone()) {
        return moved.outcome;
    }
    // If somebody has edited the file just now, the old date keeps people from deleting what they haven't
    // seen.
    if (now["content_hash"] == found.values["content_hash"])
        *modified = DropboxFolder::Entry::of(now).modified;
    return {};
}

CloudOutcome DropboxStore::makeLink(const CloudItem &file, QUrl *link, Progress &progress)
{
    DropboxClient client(progress);
    if (const CloudOutcome outcome = checkAccount(client); !outcome.isDone())
        return outcome;
    const DropboxReply reply = client.call("files/get_temporary_link", {{"path", pathOf(file)}});
    *link = QUrl(reply.values["link"].toString());
    return reply.outcome.isDone() && link->isEmpty() ? CloudOutcome::failed(Text::DropboxNotUnderstood())
                                                     : reply.outcome;
}
