#include "catalog/items/copysource.h"

#include "catalog/items/realitem.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/files/fileengine.h"

#include <cerrno>

CopySource::CopySource(const VextalItem &item, const QString &path)
    : m_path(path)
    , m_isUnpacked(item.fileIsInsideArchive())
    , m_catalog(RealItem(item).isCatalog() ? CatalogList::singleton().find(item.catalogID()) : nullptr)
{
    // The catalog's file doesn't have the latest edits yet. If saving fails, copy it anyway, because then a
    // copy is needed most.
    if (m_catalog)
        CatalogStorage::save(*m_catalog).ignore("the periodic save tries again, and tells people");
}

CopySource CopySource::sidecar(const QString &path) const
{
    CopySource beside = *this;
    beside.m_path = path;
    beside.m_catalog = nullptr;
    return beside;
}

Result CopySource::copyTo(const QString &target, bool replaces, platform::CopyObserver &observer) const
{
    const QByteArray from = fileSystemPath(m_path), to = fileSystemPath(target);
    if (from.isNull() || to.isNull())
        return Result::NoPath;
    // Files extracted from disk images are read-only, but that's not what their owner wanted.
    using Rights = platform::CopyOptions::Rights;
    const Rights rights = m_isUnpacked ? Rights::KeptButWritable : Rights::Kept;
    const auto hold = m_catalog ? CatalogStorage::lockFile(*m_catalog) : CatalogStorage::FileLock();
    const int error = platform::copyItem(from, to, {.rights = rights, .replaces = replaces}, observer);
    return error == ECANCELED ? int(Result::Cancelled) : desktopResult(error);
}
