/*
 * Connects catalogs with Dropbox accounts and passes the work on to functions for cloud stores.
 * The account name kept with a catalog works in both directions: storeOf() builds a store from it,
 * and catalogDropbox() uses it to choose between a new catalog and an update.
 */
#include "online/windows/clouds/dropboxservice.h"

#include "catalog/entries/changecheck.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "core/feedback/resulttext.h"
#include "online/clouds/cloudrenaming.h"
#include "online/clouds/dropboxlink.h"
#include "online/clouds/dropboxstore.h"
#include "online/windows/clouds/dropboxcataloger.h"

DropboxService::DropboxService()
    : ShownCloudService("dropboxConnector")
{
}

DropboxService &DropboxService::singleton()
{
    // Never deleted, because work may still be running when the program exits.
    static auto *service = new DropboxService;
    return *service;
}

// Null for a catalog without an account name, which isn't one of Dropbox.
std::shared_ptr<CloudStore> DropboxService::storeOf(quint32 catalog)
{
    const QString account = dbGetCatalogString(catalog, CatalogString::DropboxId);
    return account.isEmpty() ? nullptr : std::make_shared<DropboxStore>(account);
}

void DropboxService::catalogDropbox()
{
    const QString account = DropboxLink::singleton().account().name;
    const quint32 known = dbGetCatalogForCloudID(account, CatalogField::DropboxId);
    // 0 means that the account has no catalog yet.
    if (!known)
        return catalogStore(*this, std::make_shared<DropboxStore>(account));
    if (const Result refusal = updateStoreCatalog(*this, known, false))
        tell(resultText(refusal));
}

// Ok means that the change was passed on, not that Dropbox has made it.
Result DropboxService::renameItem(const VextalItem &item, const QString &name)
{
    if (const Result refusal = refusalOfChanges())
        return refusal;
    if (!isPlainName(name))
        return Result::BadParameter;
    renameItemInStore(*this, item, name);
    return Result::Ok;
}

void DropboxService::getDownloadURLForItem(const VextalItem &file)
{
    // The name is copied, so the callback doesn't depend on the item.
    makeLinkInStore(*this, file, [this, name = file.name()](const QString &link) {
        // window() can be null, and then the cast gives null, too.
        if (auto *shown = dynamic_cast<VXDropboxCataloger *>(window()))
            shown->showLink(name, link);
    });
}
