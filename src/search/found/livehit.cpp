/*
 * Keeps what is known of a file found on a disk and shows it as an item of the list. Copies of an
 * item under other parents share one LiveFile, so they also share its label and its thumbnail.
 */
#include "search/found/livehit.h"

#include "catalog/storage/announce.h"
#include "core/base/notificationnames.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperpicture.h"
#include "search/found/found.texts.h"

LiveFile::LiveFile(DiskFile found)
    : file(std::move(found))
    , label(labelOf(file.record))
{
}

QByteArray LiveFile::thumbnail()
{
    constexpr int longestSide = 320;
    constexpr double quality = 0.5;
    // Threads that come during the first call wait for it. Afterwards the bytes never change, so
    // they can be read without a lock.
    std::call_once(
        m_isMade, [&] { m_thumbnail = jpegData(loadImageFromURL(file.path, longestSide).image, quality); });
    return m_thumbnail;
}

VextalItemLiveHit::VextalItemLiveHit(std::shared_ptr<LiveFile> found, quint32 hit, const ItemRef &parent)
    : DiskItem({ItemClass::FoundItem, 0, hit}, parent, found->file.record.isFolder())
    , m_found(std::move(found))
{
}

ItemRef VextalItemLiveHit::copyWithParent(const ItemRef &parent) const
{
    return std::make_shared<VextalItemLiveHit>(m_found, itemSubID(), parent);
}

QString VextalItemLiveHit::catalogName() const
{
    return Text::FilesOnDisk();
}

bool VextalItemLiveHit::hasPhotoThumbnail() const
{
    return isPhoto() && !(file().record.flags & (ItemFlag::Folder | ItemFlag::Alias));
}

QByteArray VextalItemLiveHit::photoThumbnailData() const
{
    return hasPhotoThumbnail() ? m_found->thumbnail() : QByteArray();
}

Result VextalItemLiveHit::setLabelIndex(int label)
{
    // The mask shifted down is the highest number that fits into the label bits of the flags.
    if (label < 0 || label > int(ItemFlag::Label >> ItemFlag::LabelShift))
        return Result::Failed;
    // Set before the announcement, so that whoever reacts to it already reads the new label.
    m_found->label = label;
    announce(Notify::LabelChanged, token());
    return Result::Ok;
}
