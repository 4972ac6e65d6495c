#pragma once

#include "catalog/entries/changecheck.h"
#include "metadata/ondisk/diskitem.h"

class QUrl;

// Any file or folder on a mounted disk as an item, whether or not it is in a catalog. Its values are those
// from when the file was last read, and edits go directly to the file. All these items have the same token,
// so compare them with sameItem(). No other thread may use an item while it is being edited or reloaded.
class VextalFinderItem : public DiskItem {
public:
    using Ref = std::shared_ptr<VextalFinderItem>;
    using IsWanted = std::function<bool()>;

    explicit VextalFinderItem(DiskFile file);
    // Waits for Glintwick, so avoid calling it on the main thread.
    static Ref itemWithURL(const QUrl &url, const IsWanted &isWanted = {});
    static Ref itemWithURLNoMetadata(const QUrl &url); // doesn't open the file; the item can't be edited
    ItemRef copyWithParent(const ItemRef &parent) const override;

    void loadMetadata(const IsWanted &isWanted = {});

    bool isFinderVextalItem() const override { return true; }
    bool sameItem(const VextalItem &other) const override;
    QString description() const override { return "VextalFinderItem " + m_file.path; }
    QString uniqueID() const override { return {}; }
    QString persistentID() const override { return {}; }
    pmrToken parentToken() const override { return {}; }

    bool isEditable() const override { return m_isEditable && !refusalOfChanges(); }
    bool isWriteProtected() const override { return !isEditable(); }
    bool allowsLabel() const override { return false; }
    bool canDelete() const override { return false; }
    bool hasPhotoThumbnail() const override { return !m_thumbnail.isEmpty(); }
    QByteArray photoThumbnailData() const override { return m_thumbnail; }

    using VextalItem::renameTo;
    Result renameTo(const QString &name, bool renameFile) override; // always renames the file
    Result setString(const QString &text, StringType::Code type) override;
    void reloadMetadataFromFile() override { loadMetadata(); }

private:
    const DiskFile &file() const override { return m_file; }

    DiskFile m_file;
    QByteArray m_thumbnail;
    bool m_isEditable = false;
};
