#pragma once

#include "metadata/ondisk/diskitem.h"

#include <atomic>
#include <mutex>

// A file that was found on a disk. The list of results and the items for this file share it.
class LiveFile {
public:
    explicit LiveFile(DiskFile found);

    const DiskFile file;
    std::atomic<int> label; // people's label is only kept as long as the list

    QByteArray thumbnail(); // made on the first call, which waits for Glintwick

private:
    std::once_flag m_isMade;
    QByteArray m_thumbnail;
};

// The item for such a file. Changing this item doesn't change the file.
class VextalItemLiveHit : public DiskItem {
public:
    VextalItemLiveHit(std::shared_ptr<LiveFile> found, quint32 hit, const ItemRef &parent);

    ItemRef copyWithParent(const ItemRef &parent) const override;
    bool isRealFinderFoundItem() const override { return true; }
    QString catalogName() const override;
    QString badgeName() const override { return "slBadge"; }
    bool hasPhotoThumbnail() const override;
    QByteArray photoThumbnailData() const override;
    int currentLabelIndex() const override { return m_found->label; }
    Result setLabelIndex(int label) override;

private:
    const DiskFile &file() const override { return m_found->file; }

    const std::shared_ptr<LiveFile> m_found;
};
