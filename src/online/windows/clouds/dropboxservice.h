/*
 * Declares the single Dropbox service and the hook through which files on Dropbox are renamed.
 */
#pragma once

#include "catalog/hooks/cloudfiles.h"
#include "online/windows/clouds/cloudwindow.h"

// The connected Dropbox.
class DropboxService : public ShownCloudService {
public:
    static DropboxService &singleton();

    std::shared_ptr<CloudStore> storeOf(quint32 catalog) override;
    // Updates the catalog of the connected account, or creates it.
    void catalogDropbox();

    Result renameItem(const VextalItem &item, const QString &name);
    void getDownloadURLForItem(const VextalItem &file);

private:
    // Private, so that singleton() is the one way to get the service.
    DropboxService();
};

// Holds no state of its own; it forwards to the service.
class FilesInDropbox : public CloudFiles {
public:
    Result rename(const VextalItem &item, const QString &name) override
    {
        return DropboxService::singleton().renameItem(item, name);
    }
};
