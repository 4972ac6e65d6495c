#include "cataloging/update/metadataupdater.h"

#include "catalog/contents/failedchecks.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/exchangedfile.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/knownfile.h"
#include "catalog/entries/labelinfile.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/contentchecksum.h"
#include "catalog/records/foldernumber.h"
#include "catalog/records/knowntexts.h"
#include "catalog/storage/announce.h"
#include "cataloging/request/settings.h"
#include "core/desktop/fileinfo.h"
#include "core/files/checksum.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperconnection.h"
#include "metadata/client/helperpicture.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/readers/labelafterreading.h"
#include "metadata/readers/quickupdate.h"
#include "metadata/readers/readers.h"
#include "vision/seen.h"

namespace {
// False for values that only the catalog has, and for values that newer versions may store.
bool isMadeByReaders(quint16 detail)
{
    switch (detail) {
    case ItemDetail::AutomaticTags:
    case ItemDetail::DownloadUrl:
    case ItemDetail::MoreFlags:
    case ItemDetail::BlocksOfItem:
    case ItemDetail::FurtherText1:
    case ItemDetail::FurtherText2:
        return false;
    default:
        return detail < ItemDetail::AnalysisCache;
    }
}

ReaderSettings settingsFor(quint32 catalog)
{
    catSettingsBlock settings;
    getCatSettingsFromCatalog(catalog, settings);
    return settings;
}

ReaderResult readMedia(const QString &path, const ItemRecord &record, ReaderSettings wanted,
    const QString &catalogedFolder, const std::function<bool()> &isWanted = {})
{
    wanted.photoMeta = wanted.videoMeta = wanted.audioMeta = true;
    wanted.audioPreviewSeconds = 0;
    wanted.fonts = wanted.sniffUnknownSuffixes = false;
    MediaFile file{path, feCopyDisplayName(path.section('/', -1))};
    file.record.type = record.type;
    file.record.creator = record.creator;
    file.record.setSize(feGetFileSize(path));
    ReaderResult found;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        helper.setCatalogedFolder(catalogedFolder);
        found = readOneFile(file, wanted, helper, isWanted);
    });
    found.details.setText(LabelInFile::name, found.labelName);
    return found;
}

bool isWhole(const ReaderResult &found)
{
    return hasMediaInfoOrThumbnail(found) && found.details.view(mustBeReadAgain) != diskHasFailed;
}

// Updates one item from its file.
class Refresh {
public:
    enum class Scope { Content, ContentAndComment, ContentWithoutSidecars };
    Refresh(quint32 catalog, quint32 item, const QString &path, Scope scope)
        : m_catalog(catalog)
        , m_item(item)
        , m_path(path)
        , m_scope(scope)
    {
        m_keepsTexts = scope == Scope::Content && isFromList(catalog);
    }

    void read();
    Result store() const;
    Result take(const AddedItem &file, bool hasSamePicture);

private:
    void readCommentAndTags();
    void readContent();
    QByteArray fittingThumbnail(const QByteArray &thumbnail, int longestSide);
    int storeFindings(ItemEditor &editor, bool hasOldThumbnail) const;
    Result storeAll() const;

    const quint32 m_catalog;
    const quint32 m_item;
    const QString m_path;
    const Scope m_scope;
    bool m_keepsTexts = false; // only the catalog may have them
    Result m_error = Result::Ok;
    QString m_comment, m_tags; // from the file, to be stored in the item; null: the item keeps its own
    ReaderResult m_found;
    bool m_lacksThumbnail = false; // the catalog has no room for the new one
    bool m_hasOtherPicture = false;
};

void Refresh::read()
{
    if (m_path.isNull() || !feFileExists(m_path)) {
        m_error = Result::FileNotFound;
        return;
    }
    if (isExchanged(ItemReader(m_catalog, m_item), m_path)) {
        m_error = Result::AnotherFile;
        return;
    }
    readContent();
    if (!m_error && m_scope == Scope::ContentAndComment)
        readCommentAndTags();
}

void Refresh::readContent()
{
    const ItemReader item(m_catalog, m_item);
    const ReaderSettings wanted = settingsFor(m_catalog);
    std::optional<TemporaryFolder> folder; // with nothing but a link to the file
    QString path = m_path;
    if (m_scope == Scope::ContentWithoutSidecars) {
        path = folder.emplace().path() + '/' + m_path.section('/', -1);
        QFile::link(m_path, path);
    }
    m_found = readMedia(path, item.record(), wanted, catalogStartPath(m_catalog));
    if (!isWhole(m_found))
        m_error = Result::EndOfFile; // damaged or incomplete, or its disk has failed
    m_found.thumbnail =
        fittingThumbnail(m_found.thumbnail, int(qMax(wanted.photoThumbSize, wanted.videoThumbSize)));
    m_hasOtherPicture = !m_found.thumbnail.isEmpty()
        && m_found.thumbnail != dbGetBLOBForCatItem(m_catalog, m_item, BlockType::Thumbnail);
}

Result Refresh::take(const AddedItem &file, bool hasSamePicture)
{
    const ItemRecord &now = file.record;
    m_found = findingsAmong(file.values);
    m_found.label = labelOf(now);
    m_found.details.remove(mustBeReadAgain);
    m_hasOtherPicture = m_lacksThumbnail = !hasSamePicture;
    const auto store = [&](ItemEditor &editor) {
        const bool hasOldThumbnail = !hasSamePicture && editor.record.flags & ItemFlag::HasBlocks;
        int error = storeFindings(editor, hasOldThumbnail);
        if (!error)
            error =
                editor.editDetails([](ItemDetails &details) { return details.setData(failedFileCheck, {}); });
        if (!error)
            error = editor.setField(ItemField::Checksum, {});
        return error ? error : editor.setField(fileNumberField, file.values.value(fileNumberField));
    };
    if (const Result error = editItem(m_catalog, m_item, store))
        return error;
    const Result error = dbChangeCatItemAttributes(m_catalog, m_item, now.created, now.modified, now.size());
    announce(Notify::MetadataChanged, dbGetCatItemToken(m_catalog, m_item));
    return error;
}

// The new thumbnail overwrites the stored one, so it can't be larger.
QByteArray Refresh::fittingThumbnail(const QByteArray &thumbnail, int longestSide)
{
    const quint64 room = dbGetCatItemIntegerData(m_catalog, m_item, ItemNumber::ThumbnailSize);
    m_lacksThumbnail = room == 0 && !thumbnail.isEmpty();
    if (room == 0 || quint64(thumbnail.size()) <= room)
        return room ? thumbnail : QByteArray();
    const double quality = Prefs::thumbnailQuality.get() / 100.0;
    return dataFromNSImageMaxBytes(storedPicture(thumbnail), longestSide, qint64(room), quality);
}

// Discs and locked files can't store them. That is no reason not to update the item.
void Refresh::readCommentAndTags()
{
    const QString comment = dbGetCatItemString(m_catalog, m_item, ItemString::Comment);
    m_comment = feCopyFinderComment(m_path);
    if (m_comment.isEmpty() && !comment.isEmpty())
        feWriteFinderComment(m_path, comment, false).logFailure("writing the comment into its file");
    const QString tags = dbGetCatItemString(m_catalog, m_item, ItemString::FinderTags);
    m_tags = feCopyItemTags(m_path, false);
    if (m_tags.isEmpty() && !tags.isEmpty())
        feWriteItemTags(m_path, tags).logFailure("writing the tags into their file");
}

int Refresh::storeFindings(ItemEditor &editor, bool hasOldThumbnail) const
{
    ItemValues values = m_found.values;
    values.remove(ItemField::Comment); // the file manager's comment takes precedence
    for (const quint32 field : {ItemField::Exif, ItemField::Iptc, ItemField::Id3}) {
        if (m_keepsTexts && !editor.field(field).isEmpty())
            values.remove(field);
        else
            values.insert(field, m_found.values.value(field)); // the file may no longer have them
    }
    // Only the command that updates metadata takes over that the file lacks some texts.
    values.insert(textsInFileField, {});
    if (m_scope == Scope::Content && !m_keepsTexts) {
        KnownTexts texts(editor.field(ItemField::Iptc), editor.field(textsInFileField));
        texts.follow(values.value(ItemField::Iptc));
        values.insert(ItemField::Iptc, texts.shown);
        values.insert(textsInFileField, texts.differentInFile());
    }
    if (m_found.mediaInfo)
        values.insert(ItemField::MediaInfo, m_found.mediaInfo->encode());
    if (!m_tags.isEmpty())
        values.insert(ItemField::FinderTags, m_tags.toUtf8());
    if (const int error = m_comment.isEmpty() ? int(Result::Ok) : editor.setComment(m_comment))
        return error;
    for (auto value = values.begin(); value != values.end(); ++value) {
        if (const int error = editor.setField(value.key(), *value))
            return error;
    }
    editor.record.flags |= flagsOfValues(m_found.allValues()) & ~ItemFlag::HasComment;
    return editor.editDetails([&](ItemDetails &details) {
        const int label = labelAfterReading(m_found, details, labelOf(editor.record));
        editor.record.flags =
            (editor.record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift;
        for (quint16 tag = 1; tag <= ItemDetail::AnalysisCache; ++tag) {
            if (isMadeByReaders(tag))
                details.setData(tag, m_found.details.view(tag));
        }
        for (const quint16 tag : {hasNoPreview, contentChecksum})
            details.setData(tag, m_found.details.view(tag));
        details.remove(fileHasLostTexts); // textsInFileField replaces it
        if (m_hasOtherPicture) { // results from the old picture are no longer valid
            details.remove(ItemDetail::AutomaticTags);
            details.remove(ItemDetail::AnalysisCache);
            if (const quint64 flags = details.number(ItemDetail::MoreFlags))
                details.setNumber(ItemDetail::MoreFlags, flags & ~quint64(Seen::All));
        }
        const QByteArrayView missing = m_lacksThumbnail ? thumbnailIsMissing : QByteArrayView();
        return details.setData(mustBeReadAgain, hasOldThumbnail ? findingsAreOld : missing);
    });
}

Result Refresh::storeAll() const
{
    if (!takesEdits(m_catalog))
        return Result::Failed;
    // The thumbnail goes straight into the catalog's file, which may be on a share that is away.
    const Result thumbnailError = m_found.thumbnail.isEmpty()
        ? Result::Ok
        : dbUpdateCatItemBLOB(m_catalog, m_item, BlockType::Thumbnail, m_found.thumbnail);
    const Result error = editItem(m_catalog, m_item,
        [&](ItemEditor &editor) { return storeFindings(editor, thumbnailError != Result::Ok); });
    return error ? error : thumbnailError;
}

Result Refresh::store() const
{
    if (m_error)
        return m_error;
    const Result error = storeAll();
    dbUpdateDatesAndSizesForItem(m_catalog, m_item).ignore("the medium may be gone by now");
    announce(Notify::MetadataChanged, dbGetCatItemToken(m_catalog, m_item));
    return error;
}

std::function<Result()> readNow(quint32 catalog, quint32 item, const QString &path, Refresh::Scope scope)
{
    const auto refresh = std::make_shared<Refresh>(catalog, item, path, scope);
    refresh->read();
    return [refresh] { return refresh->store(); };
}
}

bool VXMetadataUpdater::canUpdateItem(const VextalItem &item)
{
    return !refusalOfChanges() && canReadAgain(item);
}

bool VXMetadataUpdater::canReadAgain(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.theClass == ItemClass::Item && !dbGetCatalogLocked(real.catID) && !item.isFolder()
        && !item.fileIsInsideArchive() && !isInCloud(item)
        && (item.isPhoto() || item.isMovie() || isSongThatCanBeRead(item.fileName()));
}

FileWork VXMetadataUpdater::workFor(VextalItem &item, const QString &path)
{
    const auto store = std::make_shared<std::function<Result()>>();
    return {.change =
                [=, real = item.realToken()] {
                    *store = ask<MetadataTool>()->readAgain(real.catID, real.catItemID, path, true);
                },
        .finish = [=] { return int((*store)()); }};
}

std::function<Result()> VXMetadataUpdater::readAgain(
    quint32 catalog, quint32 item, const QString &path, bool withComment)
{
    return readNow(
        catalog, item, path, withComment ? Refresh::Scope::ContentAndComment : Refresh::Scope::Content);
}

std::function<Result()> VXMetadataUpdater::readWithoutSidecars(
    quint32 catalog, quint32 item, const QString &path)
{
    return readNow(catalog, item, path, Refresh::Scope::ContentWithoutSidecars);
}

bool VXMetadataUpdater::canReadFileNamed(const QString &name)
{
    return fileKinds(name) & (FileKind::Photo | FileKind::Movie | FileKind::Pdf) || isSongThatCanBeRead(name);
}

std::optional<ThumbnailFacts> VXMetadataUpdater::readNewFile(const catSettingsBlock &settings,
    const QString &path, AddedItem &item, const std::function<bool()> &isWanted)
{
    ReaderResult found = readMedia(path, item.record, settings, settings.sourcePath, isWanted);
    if (!isWhole(found))
        return {};
    const int label = labelAfterReading(found, {}, labelOf(item.record));
    if (!found.thumbnail.isEmpty())
        found.details.setData(mustBeReadAgain, thumbnailIsMissing);
    found.values.remove(ItemField::Comment); // the file manager's comment takes precedence
    if (const QString tags = feCopyItemTags(path, false); !tags.isEmpty())
        found.values.insert(ItemField::FinderTags, tags.toUtf8());
    item.values.insert(found.allValues());
    item.record.flags = (item.record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift
        | flagsOfValues(item.values);
    return ThumbnailFacts{quint64(found.thumbnail.size()), crc32withInitialCrc32(found.thumbnail),
        found.details.number(ItemDetail::CaptureDate) ? QByteArray() : found.thumbnail};
}

Result VXMetadataUpdater::takeFindings(
    quint32 catalog, quint32 item, const AddedItem &file, bool hasSamePicture)
{
    return Refresh(catalog, item, {}, Refresh::Scope::Content).take(file, hasSamePicture);
}
