/*
 * Reads one file by itself, with no earlier catalog to compare it with. readMetadata describes the
 * file, waits for a helper and calls readOneFile, which sends folders to the bundle reader and
 * other files to the general one. LoneReading stands in for the cataloging engine and shows
 * nothing.
 */
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "metadata/client/helperconnection.h"
#include "metadata/client/helperpicture.h"
#include "metadata/readers/readers.h"

namespace {
class LoneReading : public ReaderContext {
public:
    explicit LoneReading(const std::function<bool()> &isWanted)
        : m_isWanted(isWanted)
    {
    }

    // Without a function, nothing can cancel the reading.
    bool userDidCancel() const override { return m_isWanted && !m_isWanted(); }
    void showFileName(const QString &) override { }
    void showPicture(const QByteArray &) override { }
    const ItemData *previousVersion() const override { return nullptr; }

private:
    // This is a reference, so the caller's function must outlive the object.
    const std::function<bool()> &m_isWanted;
};
}

ReaderResult readOneFile(const MediaFile &file, const ReaderSettings &wanted, crashGuardBlock &helper,
    const std::function<bool()> &isWanted)
{
    LoneReading context(isWanted);
    FileReading reading{file, wanted, context, helper, {}};
    if (file.record.isFolder())
        readBundle(reading);
    else
        caHandleMetaInfo(reading);
    return reading.result;
}

MetadataRecords readMetadata(const QString &path, const QString &catalogedFolder)
{
    MediaFile file{path, feCopyDisplayName(path.section('/', -1))};
    file.record.setSize(feGetFileSize(path));
    ReaderResult found;
    withIdleHelper({}, [&](crashGuardBlock &helper) {
        helper.setCatalogedFolder(catalogedFolder);
        // With sizes of 0, no thumbnails are made.
        found = readOneFile(file, {.photoThumbSize = 0, .videoThumbSize = 0}, helper);
    });
    return {found.values.value(ItemField::Iptc), found.values.value(ItemField::Exif), found.details};
}
