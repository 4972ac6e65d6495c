#pragma once

#include "metadata/ondisk/diskitem.h"

#include <atomic>
#include <mutex>

// A file that a live search has found, as the list shares it with the items that stand for it.
class LiveFile {
public:
    explicit LiveFile(DiskFile found);

    const DiskFile file;
    std::atomic<int> label; // what people choose lasts as long as the list

    QByteArray thumbnail(); // made at the first question, which waits for Glintwick

private:
    std::once_flag m_isMade;
    QByteArray m_thumbnail;
};

// The hit of such a file. Nothing that is done to it touches the file.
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
