#pragma once

#include "catalog/items/vextalitem.h"
#include "metadata/ondisk/diskfile.h"

// An item that represents a file on disk and isn't in a catalog: its real token is null, and all its values
// come from a DiskFile.
class DiskItem : public VextalItem {
public:
    pmrToken realToken() const final { return {}; }

    bool isFolder() const final { return itemIsFolder(); }
    bool isPackage() const final { return file().record.flags & ItemFlag::Package; }
    bool canRevealInFinder() const final { return true; }
    bool isOnlineNow() const final { return true; }

    QString name() const final { return file().name(); }
    QString fileName() const final { return name(); }
    QString stringForType(StringType::Code type) const final;
    QString currentPath(bool mount, int *error = nullptr) const final;
    std::optional<quint64> size() const final;
    QDateTime creationDate() const final;
    QDateTime modificationDate() const final;
    QByteArray storedField(ItemField::Code code) const final { return file().values.value(code); }

protected:
    DiskItem(const pmrToken &token, const ItemRef &parent, bool isFolder);

    virtual const DiskFile &file() const = 0;
};
