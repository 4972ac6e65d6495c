#include "online/windows/clouds/cloudcommands.h"

#include "catalog/items/realitem.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/itemdialog.h"
#include "core/text/common.texts.h"
#include "online/windows/clouds/backblazeservice.h"
#include "online/windows/clouds/clouds.texts.h"
#include "online/windows/clouds/dropbox.texts.h"
#include "online/windows/clouds/dropboxservice.h"

CloudService *cloudServiceOf(quint32 catalog)
{
    if (dbHasCatalogFeature(catalog, CatalogFeature::Backblaze))
        return &BackblazeService::singleton();
    return dbHasCatalogFeature(catalog, CatalogFeature::Dropbox) ? &DropboxService::singleton() : nullptr;
}

QHash<CloudService *, ItemList> itemsByService(const ItemList &items)
{
    QHash<CloudService *, ItemList> byService;
    for (const ItemRef &item : items) {
        if (CloudService *service = isInCloud(*item) ? cloudServiceOf(RealItem(*item).catID) : nullptr)
            byService[service] << item;
    }
    return byService;
}

void downloadFromClouds(const ItemList &items, const QString &folder)
{
    const QHash<CloudService *, ItemList> byService = itemsByService(items);
    for (const auto &[service, itemsThere] : byService.asKeyValueRange())
        downloadItems(*service, itemsThere, folder);
}

static void download(const ItemRequest &request)
{
    const ItemList items = thoseThat(isInCloud, request.items);
    QString folder;
    const auto chooseFolder = [&] {
        folder = askForFolder(request.window.widget, Text::ChooseFolderForDownloads(), Text::Choose());
        return !folder.isEmpty();
    };
    if (askAbout(items, chooseFolder))
        downloadFromClouds(items, folder);
}

static bool isDropboxFile(const VextalItem &item)
{
    return RealItem(item).isItem() && item.isOnDropbox() && !item.isFolder();
}

static void getDropboxLink(const ItemRequest &request)
{
    DropboxService::singleton().getDownloadURLForItem(*request.items.first());
}

std::span<const ItemCommand> cloudCommands()
{
    static const ItemCommand rows[] = {
        {"downloadFromCloud", Text::MenuDownload, MenuPart::Editing, any<isInCloud>, download},
        {"getDropboxLink", Text::MenuDropboxLink, MenuPart::Editing, one<isDropboxFile>, getDropboxLink},
    };
    return rows;
}

std::optional<int> ServicesOfClouds::updateCloudCatalog(quint32 catalog, bool unattended)
{
    CloudService *service = cloudServiceOf(catalog);
    return service ? std::optional<int>(updateStoreCatalog(*service, catalog, unattended)) : std::nullopt;
}
