/*
 * Writes a change of metadata into a photo or video, its sidecar or both, and reports what is
 * needed to undo it. writeMetadata notes the state of the files and tries again if they change
 * meanwhile; each try holds a lock for the photo and either restores former files or writes the
 * values. MetadataEdit does the work for one place: it reads the file, collects all edits in
 * m_edited, applies them to a copy and checks that copy before it replaces the file. Removed
 * values are then also removed from the places that a sidecar hides.
 */
#include "metadata/writing/metadatawriter.h"

#include "catalog/changes/itemchange.h"
#include "catalog/entries/knownfile.h"
#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "metadata/readers/readers.h"
#include "metadata/tags/contentname.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/dateedits.h"
#include "metadata/writing/editedmetadata.h"
#include "metadata/writing/exifedits.h"
#include "metadata/writing/formerfile.h"
#include "metadata/writing/keywordedits.h"
#include "metadata/writing/listedits.h"
#include "metadata/writing/riffpacket.h"
#include "metadata/writing/textedits.h"
#include "metadata/writing/toolcopy.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QFile>
#include <QFileInfo>
#include <array>
#include <mutex>

namespace {
// People may change a photo again while the last change is still being written. Photos that differ only in
// their suffix may share a sidecar, so they wait for each other, too. Other files hardly ever share a turn,
// because a long video or a slow server can take minutes.
std::mutex &turnToWrite(const QString &path)
{
    // The number of locks is fixed, so unrelated files can get the same one by their hash.
    // "a/IMG_1.CR2" and "a/IMG_1.JPG" both use the key "a/IMG_1". The locks aren't recursive: code
    // that holds one must not call tryToWriteMetadata.
    static std::array<std::mutex, 1 << 16> turns;
    const QFileInfo file(path);
    return turns[qHash(file.path() + '/' + file.completeBaseName()) % turns.size()];
}

// Writes one change to one file.
class MetadataEdit {
public:
    // For removals from `onlyPlace`, which gets no new values.
    MetadataEdit(const QString &path, const MetadataChange &change, XmpInside inside,
        const XmpPlace *onlyPlace = nullptr)
        : m_inside(inside)
        , m_onlyPlace(onlyPlace)
        , m_media(path)
        , m_edited(path, change)
    {
    }
    // Edits pile up in m_edited, so use an object for a single call of write() or hasAllValues().
    MetadataWritten write();
    bool hasAllValues(); // true if there is nothing to write

private:
    Result prepareEdits();
    Result editValues();
    void editLists();
    Result editCameraValues();
    Result readSidecarTags();
    bool changesSidecar() const;
    bool changesMedia() const;
    bool changesSomething() const { return changesSidecar() || changesMedia(); }
    Result save();
    Result makeEditedCopy();
    Result changeCopy();
    bool isInFirstPacket() const;
    QStringList toolArguments() const;
    bool isSidecarAsRead() const;
    Result saveSidecar();
    QByteArray changedPacket(const QByteArray &packet) const;
    Result takeBackSidecar();

    const XmpInside m_inside;
    // Not owned, so the place has to outlive this object. Null for an ordinary edit.
    const XmpPlace *const m_onlyPlace;
    FileReplacement m_media;
    EditedMetadata m_edited;
    ToolFile m_sidecar; // for updating its copies of camera values
    // Initialized from m_sidecar, so it must be declared after it.
    ToolEdit m_sidecarTags{m_sidecar};
};

Result MetadataEdit::prepareEdits()
{
    // A sidecar can be changed even if its photo is write-protected.
    const Result refused = m_media.begin();
    // Denied access is only remembered for now, because it isn't known yet whether the file itself
    // has to change.
    if (refused && refused != Result::AccessDenied)
        return refused;
    Result error = m_edited.read(m_inside, m_onlyPlace);
    if (!error)
        error = editValues();
    // The earlier refusal counts only if something has to go into the media file. If all edits go
    // to the sidecar, it is dropped.
    return !error && changesMedia() ? refused : error;
}

bool MetadataEdit::hasAllValues()
{
    // Collects the edits as write() does but saves nothing. An error also gives false, so true
    // means that the file was read and already has the values.
    return !prepareEdits() && !changesSomething();
}

MetadataWritten MetadataEdit::write()
{
    Result error = prepareEdits();
    const bool isChanged = !error && changesSomething();
    if (isChanged)
        error = save();
    // The result of a failure has only the error, without anything that was noted for Undo.
    if (error)
        return {.error = error};
    // Without any difference nothing is saved and this stays false, but the date and position
    // below are still reported.
    m_edited.written.wroteFile = isChanged;
    if (m_edited.change.captureDate)
        m_edited.written.captureDate = captureDateFor(m_edited.change, m_edited.file);
    m_edited.written.formerPosition = positionIn(m_edited.file);
    return m_edited.written;
}

Result MetadataEdit::editValues()
{
    // Stops before the other edits are collected. The caller saves nothing after an error.
    if (const Result error = editTexts(m_edited))
        return error;
    editDateCreated(m_edited);
    editLists();
    const Result error = editCameraValues();
    // Comes after the texts, dates, lists and camera values, when all their edits are known.
    m_edited.editDigest();
    return error;
}

Result MetadataEdit::editCameraValues()
{
    const MetadataChange &change = m_edited.change;
    // Reading a sidecar's tags can mean another start of exiftool, so it is done only for changes
    // that have copies of camera values in XMP.
    if (change.captureDate || change.position || change.removesPosition || change.turn != Turn::None) {
        if (const Result error = readSidecarTags())
            return error;
        editXmpCopies(change, m_edited.file, m_sidecar, m_sidecarTags);
    }
    // A change meant for the sidecar leaves the EXIF data alone, with one exception: a new
    // position is also written there if the XMP is inside the file. Other changes get to editExif
    // even if their XMP goes to a sidecar.
    const bool leavesFile = change.isForSidecar && !(change.position && m_edited.place.isInside());
    return leavesFile ? Result::Ok : editExif(change, m_edited.file, m_edited.tags);
}

Result MetadataEdit::readSidecarTags()
{
    if (m_edited.place.isInside())
        return Result::Ok;
    if (m_edited.place.packet.isEmpty()) { // a new sidecar starts with the file's XMP
        m_sidecar.tags = m_edited.file.tags;
        return Result::Ok;
    }
    // The folder has to exist until ToolFile::read is done, so keep both in this scope.
    const TemporaryFolder folder;
    const QString copy = folder.path() + "/copy.xmp"; // a Phocus sidecar isn't an XMP file
    const Result error = feSaveFileItself(copy, m_edited.place.packet, false);
    if (!error)
        m_sidecar = ToolFile::read(copy);
    return error ? error : Result(m_sidecar.error);
}

bool MetadataEdit::changesSidecar() const
{
    // Copies of camera values alone don't create a sidecar. A new date updates a sidecar that
    // exists, but starts one only if the change is meant for it.
    const bool canHold = m_edited.change.isForSidecar || !m_edited.place.packet.isEmpty();
    return !m_edited.place.isInside() && (!m_edited.xmp->isEmpty() || (canHold && !m_sidecarTags.isEmpty()));
}

bool MetadataEdit::changesMedia() const
{
    // Tags are always written to the file itself, while XMP and IPTC edits count here only if the
    // XMP is inside it.
    return !m_edited.tags.isEmpty()
        || (m_edited.place.isInside() && !(m_edited.xmp->isEmpty() && m_edited.iptc->isEmpty()));
}

void MetadataEdit::editLists()
{
    const MetadataChange &change = m_edited.change;
    // Called before and after the edits, so it has to read the current state of m_edited each
    // time.
    const auto wordLists = [this] {
        QMap<QString, QStringList> lists = keywordLists(m_edited);
        lists.insert(peopleLists(m_edited));
        return lists;
    };
    const bool changesWords = change.changesKeywords() || !change.people.isEmpty();
    // Stays empty if nobody needs Undo. Otherwise it has keys even for empty lists, which is why
    // the check of `before` below is enough.
    const auto before = changesWords && change.isRemembered ? wordLists() : QMap<QString, QStringList>();
    if (change.changesKeywords())
        editKeywords(m_edited);
    if (!change.people.isEmpty())
        editPeople(m_edited);
    const auto now = before.isEmpty() ? before : wordLists();
    for (const auto &[list, words] : before.asKeyValueRange()) {
        // Stores for each list how to get from its new entries to the old ones, because programs
        // may have kept different words in each. Lists that were empty get no entry and follow the
        // general change when it is taken back.
        if (!words.isEmpty())
            m_edited.written.listsInFile.insert(list, changeBack(now.value(list), words));
    }
    if (!change.albums.isEmpty())
        editAlbums(m_edited);
    if (!change.annotations.isEmpty())
        editAnnotations(m_edited);
}

// Checks the copy of a JPEG file without starting exiftool again, which works for most edits of photos.
bool MetadataEdit::isInFirstPacket() const
{
    // Only XMP is looked at here, so edits of other tags or IPTC need the full check. False isn't
    // a failure: changeCopy then asks exiftool.
    if (!m_edited.tags.isEmpty() || !m_edited.iptc->isEmpty()
        || !(fileKinds(m_edited.file.name) & FileKind::Jpeg))
        return false;
    bool isThere = false;
    const auto look = [&](QByteArrayView packet) {
        XmpMeta written;
        // With extended XMP, a part of the values is outside this packet, so finding the new ones
        // here wouldn't be enough.
        isThere = written.parse(packet) == 0 && !written.has(XmpSchema::xmpNote, "HasExtendedXMP")
            && m_edited.xmp->isIn(written);
        return false;
    };
    return scanForXmpPackets(m_media.copy(), look) == 0 && isThere;
}

QStringList MetadataEdit::toolArguments() const
{
    QStringList arguments = m_edited.tags.arguments();
    if (m_edited.place.isInside())
        arguments += m_edited.xmp->toolArguments();
    // Only needed if some argument changes XMP; an edit of EXIF alone goes without it.
    if (std::ranges::any_of(arguments, [](const QString &change) { return change.startsWith("-XMP-"); }))
        arguments.append(m_edited.file.keepsToolkit);
    return arguments;
}

// Saves the sidecar only after the file's copy is ready, so that just renaming the copy remains.
Result MetadataEdit::save()
{
    const bool isMediaChanged = changesMedia();
    if (isMediaChanged) {
        Result error = changeCopy();
        if (!error)
            error = m_media.prepare();
        if (error)
            return error;
        // Has to happen before finish(), while the path still has the old content to compare with
        // the copy.
        if (m_edited.change.isRemembered)
            m_edited.written.formerFiles << rememberFile(m_edited.path, m_media.copy());
    }
    if (changesSidecar()) {
        if (const Result error = saveSidecar())
            return error;
    }
    const Result error = isMediaChanged ? m_media.finish() : Result::Ok;
    // The sidecar is already saved at this point. Without this step it would have the new values
    // while the file keeps the old ones. If restoring fails, that is only logged, and the caller
    // still gets the first error.
    if (error && changesSidecar())
        takeBackSidecar().logFailure("restoring a sidecar");
    return error;
}

Result MetadataEdit::takeBackSidecar()
{
    // There was no sidecar before, so going back means deleting it. The other kinds get the packet
    // back that was read at the beginning.
    if (m_edited.place.kind == XmpPlace::NewSidecar)
        return feDeleteFileAtPath(m_edited.place.sidecar);
    if (m_edited.place.kind == XmpPlace::PhocusSidecar)
        return writeXMPToPhocusFile(QString::fromUtf8(m_edited.place.packet), m_edited.place.sidecar);
    return feSaveFile(m_edited.place.sidecar, m_edited.place.packet);
}

Result MetadataEdit::makeEditedCopy()
{
    // "-E" makes exiftool decode HTML entities in the values, and "-n" makes it take numbers
    // instead of their descriptions.
    QStringList options = QStringList{"-E", "-n"} + toolArguments();
    // Without "-m", exiftool refuses to change EXIF data that other programs have stored as text in PNG
    // files.
    if (fileKinds(m_edited.file.name) & FileKind::Png)
        options.prepend("-m");
    if (m_edited.iptc->isEmpty())
        return makeToolCopy(m_media, options);
    // Here the single entries are removed by arguments instead of replacing the whole block, as is
    // done below.
    if (m_edited.file.hasOtherIptc)
        return makeToolCopy(m_media, options + m_edited.iptc->removals());
    const QByteArray block = m_edited.iptc->block();
    const TemporaryFolder folder;
    QFile file(folder.path() + "/iptc"); // exiftool reads binary values only from a file
    // "R&D" is written as "R&amp;D", and exiftool turns it back. Otherwise an "&lt;" in a keyword
    // would become "<".
    const QByteArray escaped = QByteArray(block).replace('&', "&amp;"); // "-E" also applies to the file
    // The flush matters because exiftool reads the file while it is still open here, and buffered
    // bytes would be missing.
    if (folder.path().isNull() || !file.open(QFile::WriteOnly) || file.write(escaped) != escaped.size()
        || !file.flush())
        return Result::DiskFull;
    const ExifToolPath path(file.fileName());
    // An empty block means that no IPTC values remain, so the whole block is deleted and the
    // temporary file isn't used.
    options.append(block.isEmpty() ? "-IPTC=" : "-IPTC<=" + path.path());
    return makeToolCopy(m_media, options);
}

Result MetadataEdit::changeCopy()
{
    Result error = Result::Ok;
    if (m_edited.place.kind == XmpPlace::InsideRiff) {
        // exiftool cannot write RIFF files.
        if (!m_edited.tags.isEmpty())
            return Result::CannotHoldValue;
        error = m_media.copyOriginal();
        if (!error)
            error = putPacketIntoRiff(m_media.copy(), m_edited.meta.serialize());
    } else {
        error = makeEditedCopy();
    }
    if (error)
        return error;
    // The quick check comes first, since reading the copy with exiftool takes much longer.
    if (isInFirstPacket())
        return Result::Ok;
    // exiftool can report success without having stored each value, so the copy is read again and
    // compared. XMP is compared only if it belongs inside the file.
    const ToolFile written = ToolFile::read(m_media.copy(), m_edited.tags.changedTags() << "IPTC");
    if (!written.error && m_edited.tags.isIn(written)
        && (m_edited.iptc->isEmpty() || m_edited.iptc->isIn(written.iptc))
        && (!m_edited.place.isInside() || m_edited.xmp->isIn(written.xmp)))
        return Result::Ok;
    TavForceLog("The new values are not in the copy of " + m_edited.path);
    // writeOnce reacts to just this error by trying again with the XMP outside the file.
    return Result::ToolFailed;
}

QByteArray MetadataEdit::changedPacket(const QByteArray &packet) const
{
    // Removals stand before the new values, so that a value set later in the arguments isn't
    // removed again.
    QStringList changes = m_edited.removals + m_edited.xmp->toolArguments() + m_sidecarTags.arguments();
    // The photo's own packet may still name the raw photo that it was made from, or its former name.
    if (m_edited.place.kind == XmpPlace::NewSidecar)
        changes << "-XMP-photoshop:SidecarForExtension=" + exifToolEntities(QFileInfo(m_edited.path).suffix())
                << "-XMP-crs:RawFileName=";
    return packetChangedByTool(packet, changes);
}

bool MetadataEdit::isSidecarAsRead() const
{
    const auto isSame = [this](const FoundSidecar &sidecar) {
        // Compares the whole packet, so any change by another program since it was read counts,
        // even of values that this edit doesn't touch.
        return sidecar.path == m_edited.place.sidecar && sidecar.packet == m_edited.place.packet;
    };
    return std::ranges::any_of(findSidecars(m_edited.path), isSame);
}

Result MetadataEdit::saveSidecar()
{
    const XmpPlace &place = m_edited.place;
    // A new sidecar starts with the XMP inside the file, so that values which the sidecar will
    // hide aren't lost. If there is none either, the edited XMP is written as a whole.
    const QByteArray &before = place.packet.isEmpty() ? m_edited.file.packet : place.packet;
    const QByteArray packet = before.isEmpty() ? m_edited.meta.serialize() : changedPacket(before);
    XmpMeta written;
    // Checked in memory, before any sidecar on the disk is touched.
    if (packet.isEmpty() || written.parse(packet) != 0 || !m_edited.xmp->isIn(written))
        return Result::ToolFailed;
    if (place.kind == XmpPlace::NewSidecar) {
        const Result error = feSaveFileItself(place.sidecar, packet, false, m_edited.path);
        // Noted only after it was saved, because taking this back concerns a file that the edit
        // has created.
        if (!error && m_edited.change.isRemembered)
            m_edited.written.formerFiles << rememberNewFile(place.sidecar);
        return error;
    }
    FileReplacement sidecar(place.sidecar);
    if (const Result refused = sidecar.begin())
        return refused;
    // Checked after begin() and before the first write, to keep what another program has saved in
    // the meantime.
    if (!isSidecarAsRead())
        return Result::ChangedMeanwhile;
    if (place.kind == XmpPlace::PhocusSidecar) {
        // Without a difference, so Undo writes the individual values back.
        m_edited.written.formerFiles << FormerFile();
        return writeXMPToPhocusFile(QString::fromUtf8(packet), place.sidecar);
    }
    Result error = feSaveFileItself(sidecar.copy(), packet, false);
    // The check above covers only the XMP edits. The copies of camera values are compared by
    // reading the file again.
    if (!error && !m_sidecarTags.isEmpty()
        && !m_sidecarTags.isIn(ToolFile::read(sidecar.copy(), m_sidecarTags.changedTags())))
        error = Result::ToolFailed;
    if (!error)
        error = sidecar.prepare();
    // As with the photo, this needs the old sidecar still in its place, so it comes before
    // finish().
    if (!error && m_edited.change.isRemembered)
        m_edited.written.formerFiles << rememberFile(place.sidecar, sidecar.copy());
    return error ? error : sidecar.finish();
}
}

static MetadataWritten writeOnce(const QString &path, const MetadataChange &change)
{
    MetadataWritten written = MetadataEdit(path, change, XmpInside::WherePeopleWant).write();
    // Success and all other errors are final. Only a failure of the tool can be helped by another
    // place for the XMP.
    if (written.error != Result::ToolFailed)
        return written;
    // exiftool can read some files that it cannot write: some raw photos, fragmented videos, and TIFF files
    // over 4 GB.
    const bool mayBeSuch = miIsRAWSuffix(path) || isQuickTimeFile(path) || fileKinds(path) & FileKind::Tiff
        || nameByContent(path) != path;
    // The second try reads the file again and keeps XMP out of it. It can fail as well if tags of
    // the file itself have to change.
    return mayBeSuch ? MetadataEdit(path, change, XmpInside::Never).write() : written;
}

// Some programs leave empty values out when they write a sidecar. Then readers would find what people have
// removed in the next place.
static MetadataWritten writeEverywhere(const QString &path, const MetadataChange &change)
{
    MetadataChange removals = change.removals();
    // Other places are looked up only if the change removes something, because new values in the
    // sidecar hide the old ones anyway.
    const QList<XmpPlace> others = removals.isEmpty() ? QList<XmpPlace>() : placesBehindSidecar(path);
    MetadataChange remembered = change;
    // With more than one place to write, the former files are needed even if the caller doesn't
    // want Undo: a later failure has to take back the first write. Both changes get the same flag.
    removals.isRemembered = remembered.isRemembered |= !others.isEmpty();
    MetadataWritten written = writeOnce(path, remembered);
    for (const XmpPlace &place : others) {
        // Covers the first write and also a failure in the previous round, which replaces
        // `written` below.
        if (written.error)
            break;
        const MetadataWritten other =
            MetadataEdit(path, removals, XmpInside::WherePeopleWant, &place).write();
        if (other.error && place.isInside()) { // the sidecar hides these values
            Result(other.error).logFailure("removing values from a photo with a sidecar");
        } else if (other.error) {
            // All or nothing: the files written so far are restored, and only the error is
            // returned. The sums below then add nothing, since a failed write reports no files.
            bringFilesBack(path, written.formerFiles);
            written = {.error = other.error};
        }
        written.wroteFile |= other.wroteFile;
        written.formerFiles += other.formerFiles;
    }
    return written;
}

MetadataWritten tryToWriteMetadata(const QString &path, const MetadataChange &change)
{
    if (change.isEmpty())
        return {};
    // Held until the end, so that no other edit from here gets between the check of the state and
    // the writing.
    const std::lock_guard turn(turnToWrite(path));
    // A null state means that the caller doesn't ask for this check.
    if (!change.seenState.isNull() && change.seenState != stateOfFiles(path))
        return {.error = Result::ChangedMeanwhile};
    if (change.takesBack) {
        // Restoring the files is tried first, as it also brings back what the single values don't
        // cover. If it isn't possible, the code below continues with an ordinary edit.
        if (auto restored = bringFilesBack(path, change.takesBack->files)) {
            restored->isRestored = true;
            restored->listsInFile = change.takesBack->change->listsInFile; // the lists are as before that
            return *restored;
        }
        // The edit to be taken back must still be fully in the file. If one of its values differs,
        // somebody has changed it since, and writing the old value would overwrite that.
        MetadataChange done = *change.takesBack->change;
        done.seenLists = change.seenLists;
        if (!MetadataEdit(path, done, XmpInside::WherePeopleWant).hasAllValues())
            return {.error = Result::ChangedMeanwhile};
    }
    return writeEverywhere(path, change);
}

MetadataWritten writeMetadata(const QString &path, const MetadataChange &change)
{
    constexpr int mostTries = 20;
    MetadataChange ofFile = change;
    // Starts with the error that the loop waits out, so that there is at least one try. After the
    // last one, the caller gets this error.
    MetadataWritten written{.error = Result::ChangedMeanwhile};
    for (int tries = 0; tries < mostTries && written.error == Result::ChangedMeanwhile; ++tries) {
        // The state must be taken before the lists are read. If the file changes between the two,
        // the state no longer matches and the next try reads both again.
        ofFile.seenState = stateOfFiles(path);
        if (change.changesSeenLists())
            ofFile.seenLists = listsToChange(readMetadata(path).iptc, change);
        written = tryToWriteMetadata(path, ofFile);
    }
    return written;
}

Result xmpWriteMultiple(const QString &path, const QString &preset)
{
    constexpr qsizetype shortestPreset = 10;
    // A preset of 9 characters or fewer counts as having nothing to write, which isn't an error.
    if (preset.size() < shortestPreset)
        return Result::Ok;
    MetadataChange change = changeOfPreset(preset);
    // These aren't in XMP. The code that copies items writes them separately.
    change.captureDate.reset();
    change.position.reset();
    change.albums = {};
    return writeMetadata(path, change).error;
}
