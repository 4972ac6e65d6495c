/*
 * Turns any file into an item that can be shown, renamed and given a comment. Making an item fills
 * m_file from the file system, and `loadMetadata` renews it, finds out whether the file can be
 * written, and lets a helper read the contents and thumbnail. Edits change the disk first, then
 * m_file, and then announce the change, so a refused or failed edit leaves the item as it was.
 */
#include "metadata/ondisk/finderitem.h"

#include "catalog/storage/announce.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "metadata/client/helperpicture.h"

#include <QDir>
#include <QUrl>

static ReaderSettings everythingToLookAt()
{
    constexpr quint32 pictureSize = 1024, excerptBytes = 2048;
    ReaderSettings wanted;
    wanted.photoThumbSize = wanted.videoThumbSize = pictureSize;
    wanted.textPreviews = wanted.fonts = wanted.sniffUnknownSuffixes = true;
    wanted.textPreviewBytes = excerptBytes;
    return wanted;
}

VextalFinderItem::VextalFinderItem(DiskFile file)
    : DiskItem({ItemClass::Item, 0, 0}, {}, file.record.isFolder())
    , m_file(std::move(file))
{
}

VextalFinderItem::Ref VextalFinderItem::itemWithURL(const QUrl &url, const IsWanted &isWanted)
{
    const Ref item = itemWithURLNoMetadata(url);
    item->loadMetadata(isWanted);
    return item;
}

VextalFinderItem::Ref VextalFinderItem::itemWithURLNoMetadata(const QUrl &url)
{
    return std::make_shared<VextalFinderItem>(DiskFile::at(QDir::cleanPath(url.toLocalFile())));
}

ItemRef VextalFinderItem::copyWithParent(const ItemRef &parent) const
{
    const Ref copy = std::make_shared<VextalFinderItem>(m_file);
    // The constructor takes only the DiskFile, so the other members have to be carried over here,
    // or the copy would have no thumbnail and refuse edits.
    copy->m_thumbnail = m_thumbnail;
    copy->m_isEditable = m_isEditable;
    copy->setParent(parent);
    return copy;
}

void VextalFinderItem::loadMetadata(const IsWanted &isWanted)
{
    m_file = DiskFile::at(m_file.path);
    m_isEditable = feCanWrite(m_file.path);
    withIdleHelper(isWanted,
        [&](crashGuardBlock &helper) { m_thumbnail = m_file.read(everythingToLookAt(), helper, isWanted); });
}

bool VextalFinderItem::sameItem(const VextalItem &other) const
{
    return other.isFinderVextalItem() && other.realFinderPath() == m_file.path;
}

Result VextalFinderItem::renameTo(const QString &name, bool)
{
    if (name.isEmpty())
        return Result::EmptyName;
    if (const Result refusal = refusalOfChanges())
        return refusal;
    // For /a/old.txt and the name new.txt, this cuts 7 characters, leaving /a/, and appends the
    // new name.
    const QString renamed = m_file.path.chopped(m_file.name().size()) + feCopyPathComponentString(name);
    if (renamed == m_file.path)
        return Result::Ok;
    // Set up while the file still has its old name; the sidecars follow only after the rename has
    // succeeded.
    SidecarsToMove sidecars(m_file.path, renamed);
    if (const Result error = feRenameItem(m_file.path, name))
        return error;
    m_file.path = renamed;
    const bool allFollowed = sidecars.follow().isEmpty();
    announce(Notify::MetadataChanged, token());
    // The file itself has its new name in both cases, so SidecarLeftBehind doesn't mean that the
    // rename was undone.
    return allFollowed ? Result::Ok : Result::SidecarLeftBehind;
}

Result VextalFinderItem::setString(const QString &text, StringType::Code type)
{
    if (type == StringType::Name)
        return renameTo(text);
    if (type != StringType::Comment)
        return VextalItem::setString(text, type);
    const Result refusal = refusalOfChanges();
    if (const Result error = refusal ? refusal : feWriteFinderComment(m_file.path, text, false))
        return error;
    m_file.values.insert(ItemField::Comment, text.toUtf8());
    announce(Notify::MetadataChanged, token());
    return Result::Ok;
}
