#include "metadata/writing/metadatawriter.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/metadatafields.h"
#include "catalog/records/stringtypes.h"
#include "core/base/ascii.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/text/stringutils.h"
#include "metadata/client/writingprefs.h"
#include "metadata/tags/contentname.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/exifedits.h"
#include "metadata/writing/formerfile.h"
#include "metadata/writing/iptcedit.h"
#include "metadata/writing/keywordcopies.h"
#include "metadata/writing/listedits.h"
#include "metadata/writing/riffpacket.h"
#include "metadata/writing/textcopies.h"
#include "metadata/writing/toolcopy.h"
#include "metadata/writing/tooledit.h"
#include "metadata/writing/toolfile.h"
#include "metadata/writing/xmpedit.h"
#include "metadata/writing/xmpplace.h"
#include "metadata/xmp/xmplabels.h"
#include "metadata/xmp/xmplists.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpreading.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QFile>
#include <QFileInfo>
#include <QSet>
#include <condition_variable>
#include <list>
#include <mutex>

namespace {
// Lets one thread at a time write to a file, because people may change a photo again while the last change is
// still being written. Photos that differ only in their suffix may share a sidecar, so they wait for each
// other, too.
class TurnToWrite {
public:
    explicit TurnToWrite(const QString &path)
        : m_name(QFileInfo(path).path() + '/' + QFileInfo(path).completeBaseName())
    {
        std::unique_lock lock(m_turns.mutex);
        m_turns.oneIsOver.wait(lock, [this] { return !m_turns.names.contains(m_name); });
        m_turns.names.insert(m_name);
    }
    ~TurnToWrite()
    {
        const std::lock_guard lock(m_turns.mutex);
        m_turns.names.remove(m_name);
        m_turns.oneIsOver.notify_all();
    }
    TurnToWrite(const TurnToWrite &) = delete;

private:
    struct Turns {
        std::mutex mutex;
        std::condition_variable oneIsOver;
        QSet<QString> names;
    };
    static Turns &turns()
    {
        // Never deleted, because a thread may still be waiting when the program ends.
        static Turns &turns = *new Turns;
        return turns;
    }

    Turns &m_turns = turns();
    const QString m_name;
};

// Writes one change to one file.
class MetadataEdit {
public:
    MetadataEdit(const QString &path, const MetadataChange &change, XmpInside inside)
        : m_path(path)
        , m_change(change)
        , m_inside(inside)
        , m_media(path)
    {
    }
    MetadataWritten write();
    bool hasAllValues(); // true if there is nothing to write

private:
    Result prepareEdits();
    bool changesSidecar() const;
    bool changesSomething() const
    {
        return changesSidecar() || changesMedia() || !m_otherPositions.isEmpty();
    }
    bool changesMedia() const;
    Result readSidecarTags();
    Result findXmp();
    void findOtherXmp();
    Result editValues();
    TMTime dateCreated() const;
    std::optional<QDateTime> dateCreatedBefore() const;
    void editDateCreated(XmpEdit &xmp);
    void setDateCreated(const QDateTime &date, XmpEdit &xmp);
    void editLists(XmpEdit &xmp);
    // The two main lists of keywords.
    struct PlainKeywords {
        QStringList inXmp, inIptc;
        bool hasXmp = false, hasIptc = false; // also true if Undo brings the list back
        bool showsIptc = false; // what readers show

        const QStringList &shown() const { return showsIptc ? inIptc : inXmp; }
    };
    PlainKeywords plainKeywords(const XmpMeta &source) const;
    QStringList editPlainKeywords(const PlainKeywords &old, const QStringList &edited, XmpEdit &xmp);
    void editKeywords(XmpEdit &xmp);
    QMap<QString, QStringList> wordLists() const;
    bool bringsBack(const QString &list) const { return m_change.listsInFile.value(list).bringsListBack(); }
    ListChange changeOf(const QString &list, ListChange usual, bool isShown) const;
    void editWindowsKeywords(const ListChange &words);
    void setText(XmpEdit &xmp, const MetadataField &field, const QString &text);
    void setCreators(XmpEdit &xmp, const MetadataField &field, const QStringList &seen, const QString &text);
    void setIptc(const char *tag, const QString &text);
    void editPeopleAndContacts(XmpEdit &xmp);
    const XmpMeta &shownXmp(bool (*hasValue)(const XmpMeta &)) const;
    QStringList listAfterwards(const QStringList &edited, const QString &iptcTwin) const;
    bool isIptcPreferred() const;
    void editDigest();
    Result save();
    Result saveFileAndSidecar();
    Result makeEditedCopy();
    Result changeCopy();
    bool isInFirstPacket() const;
    QStringList toolArguments() const;
    bool isSidecarAsRead() const;
    Result saveSidecar();
    QByteArray changedPacket(const QByteArray &packet) const;
    Result changeSidecar();
    Result prepareWithoutPosition(const FoundSidecar &sidecar, FileReplacement &file);
    Result takeBackSidecar();

    const QString m_path;
    const MetadataChange &m_change;
    const XmpInside m_inside;
    FileReplacement m_media;
    ToolFile m_file;
    XmpPlace m_place;
    XmpMeta m_meta; // the XMP that is being edited
    std::vector<XmpMeta> m_others; // where readers find values that are missing in the sidecar
    QList<FoundSidecar> m_otherPositions; // sidecars whose positions must be removed as well
    std::optional<XmpEdit> m_xmp;
    std::optional<IptcEdit> m_iptc;
    bool m_isOnlyInXmp = false; // IPTC has a different value or only part of the new one
    ToolEdit m_tags{m_file};
    ToolFile m_sidecar; // for updating its copies of camera values
    ToolEdit m_sidecarTags{m_sidecar};
    MetadataWritten m_written;
};

Result MetadataEdit::prepareEdits()
{
    // A sidecar can be changed even if its photo is write-protected.
    const Result refused = m_media.begin();
    if (refused && refused != Result::AccessDenied)
        return refused;
    Result error = findXmp();
    if (!error)
        error = editValues();
    return !error && changesMedia() ? refused : error;
}

bool MetadataEdit::hasAllValues()
{
    return !prepareEdits() && !changesSomething();
}

MetadataWritten MetadataEdit::write()
{
    Result error = prepareEdits();
    const bool isChanged = !error && changesSomething();
    if (isChanged)
        error = save();
    if (error)
        return {.error = error};
    m_written.wroteFile = isChanged;
    m_written.exifTexts = changedCopies(m_change, m_tags);
    if (m_change.captureDate)
        m_written.captureDate = captureDateFor(m_change, m_file);
    m_written.formerPosition = positionIn(m_file);
    m_written.formerImageId = m_file.value("ExifIFD:ImageUniqueID");
    return m_written;
}

Result MetadataEdit::findXmp()
{
    m_file = ToolFile::read(m_path);
    if (m_file.error)
        return m_file.error;
    m_file.lookBehindPicture(m_path);
    constexpr int unitOfTiff = 4;
    const bool isTiff = fileKinds(m_file.name) & (FileKind::Tiff | FileKind::CameraRaw);
    m_iptc.emplace(m_file.iptc, isTiff ? unitOfTiff : 1, m_file.hasOtherIptc);
    m_place = findXmpPlace(m_path, m_file, m_inside);
    if (m_place.kind == XmpPlace::SidecarElsewhere)
        return Result::SidecarElsewhere;
    if (m_place.kind == XmpPlace::InsideRiff)
        return readXmpInRiff(m_path, m_meta);
    if (m_place.packet.isEmpty())
        m_meta = std::move(m_file.xmp); // a new sidecar hides the file's XMP, so start with a copy of that
    else if (m_meta.parse(m_place.packet) != 0)
        return Result::UnreadableSidecar;
    if (m_place.kind == XmpPlace::Sidecar || m_place.kind == XmpPlace::PhocusSidecar)
        findOtherXmp();
    if (m_place.kind == XmpPlace::NewSidecar)
        m_meta.setProperty(XmpSchema::photoshop, "SidecarForExtension", QFileInfo(m_path).suffix());
    return Result::Ok;
}

void MetadataEdit::findOtherXmp()
{
    const bool removesPosition = m_change.removesPosition && !m_change.position;
    for (const FoundSidecar &sidecar : findSidecars(m_path)) {
        XmpMeta meta;
        if (sidecar.path == m_place.sidecar || meta.parse(sidecar.packet) != 0
            || !xmpSidecarBelongs(m_path, meta))
            continue;
        if (removesPosition && meta.has(XmpSchema::exif, "GPSLatitude"))
            m_otherPositions.append(sidecar);
        m_others.push_back(std::move(meta));
    }
    m_others.push_back(std::move(m_file.xmp));
}

// Returns the XMP whose list readers show. If the sidecar has no such list, a new entry must be added to the
// entries from there.
const XmpMeta &MetadataEdit::shownXmp(bool (*hasValue)(const XmpMeta &)) const
{
    const auto other = hasValue(m_meta) ? m_others.end() : std::ranges::find_if(m_others, hasValue);
    return other == m_others.end() ? m_meta : *other;
}

Result MetadataEdit::editValues()
{
    // Videos have the same values under other keys, which readers check first, so an empty value in XMP must
    // hide them.
    const bool isPicture = m_place.isInside() && !m_file.isMovie;
    XmpEdit &xmp = m_xmp.emplace(m_meta, isPicture ? XmpEdit::Emptied::Removed : XmpEdit::Emptied::Kept);
    for (const auto &[code, text] : m_change.texts.asKeyValueRange()) {
        const MetadataField *field = metadataField(code);
        if (!field)
            return Result::Failed;
        setText(xmp, *field, text);
    }
    if (m_change.rating)
        setText(xmp, *metadataField(IptcText::Rating), QString::number(qBound(0, *m_change.rating, 5)));
    if (m_change.label) {
        const MetadataField &label = *metadataField(StringType::Label);
        m_written.formerLabel = xmpGetLabel(m_meta).value_or(QString());
        setText(xmp, label, *m_change.label);
        // digiKam reads this before the name, so it is written only if digiKam needs it.
        if (m_meta.has(XmpSchema::digiKam, "ColorLabel") || digiKamNeedsNumberOf(*m_change.label))
            xmp.setValue(XmpSchema::digiKam, "ColorLabel", QString::number(digiKamLabel(*m_change.label)));
    }
    if (m_change.dateCreated || m_change.captureDate)
        editDateCreated(xmp);
    editLists(xmp);
    if (m_change.captureDate || m_change.position || m_change.removesPosition
        || m_change.turn != Turn::None) {
        if (const Result error = readSidecarTags())
            return error;
        editXmpCopies(m_change, m_file, m_sidecar, m_sidecarTags);
    }
    editDigest();
    return editExif(m_change, m_file, m_tags);
}

Result MetadataEdit::readSidecarTags()
{
    if (m_place.isInside())
        return Result::Ok;
    if (m_place.kind == XmpPlace::NewSidecar) { // a new sidecar starts with the file's XMP
        m_sidecar.tags = m_file.tags;
        return Result::Ok;
    }
    const TemporaryFolder folder;
    const QString copy = folder.path() + "/copy.xmp"; // a Phocus sidecar isn't an XMP file
    const Result error = feSaveFileItself(copy, m_place.packet, false);
    if (!error)
        m_sidecar = ToolFile::read(copy);
    return error ? error : Result(m_sidecar.error);
}

bool MetadataEdit::changesSidecar() const
{
    const bool isThere = m_place.kind != XmpPlace::NewSidecar;
    return !m_place.isInside() && (!m_xmp->isEmpty() || (isThere && !m_sidecarTags.isEmpty()));
}

bool MetadataEdit::changesMedia() const
{
    return !m_tags.isEmpty() || (m_place.isInside() && !(m_xmp->isEmpty() && m_iptc->isEmpty()));
}

// Photoshop stores a checksum of the IPTC block with which XMP was last synchronized. If it matches, XMP is
// up to date. If it doesn't, IPTC is newer. Without a checksum, programs prefer XMP.
static constexpr char digestTag[] = "Photoshop:IPTCDigest";

bool MetadataEdit::isIptcPreferred() const
{
    return m_file.tags.contains(digestTag) && m_file.value(digestTag) != IptcEdit::digestOf(m_file.iptc);
}

void MetadataEdit::editDigest()
{
    const bool isPng = fileKinds(m_file.name) & FileKind::Png; // in PNG files, XMP always has priority
    const bool mustFit = m_file.tags.contains(digestTag) && !isIptcPreferred() && !m_iptc->isEmpty();
    const QByteArray block = m_iptc->block();
    const QString digest = IptcEdit::digestOf(block);
    // If there are several blocks, programs may compare the checksum with any of them, so don't write a new
    // one.
    const bool hasDigest = !block.isEmpty() && (!m_file.hasOtherIptc || m_file.value(digestTag) == digest);
    if (!isPng && (m_isOnlyInXmp || mustFit))
        m_tags.set(digestTag, hasDigest ? QStringList{digest} : QStringList());
}

static constexpr char iptcTimeTag[] = "IPTC:TimeCreated";

// As catalogs store it: without seconds, and 0 if XMP and IPTC have none.
TMTime MetadataEdit::dateCreated() const
{
    const auto hasDate = [](const XmpMeta &meta) { return meta.has(XmpSchema::photoshop, "DateCreated"); };
    iptcFullData shown;
    xmpReadIptc(shownXmp(hasDate), XmpSource::Packet, shown);
    const bool hidesIptc = !m_place.isInside() && hasDate(m_meta); // even if it is empty
    if (shown.dateCreated != 0 || hidesIptc)
        return shown.dateCreated;
    const QString day = m_iptc->values(metadataField(IptcText::DateIso)->iptcTwin).value(0);
    return convMakeTMTimeFromStrings(day, m_iptc->values(iptcTimeTag).value(0, "000000"));
}

// What Undo brings back if it wasn't a copy of the capture date. The two dates can have become equal since.
std::optional<QDateTime> MetadataEdit::dateCreatedBefore() const
{
    const QDateTime before = m_change.takesBack ? m_change.takesBack->lists.dateCreated : QDateTime();
    const bool wasCopy =
        convCFDateRefToTamblorTime(before) == convCFDateRefToTamblorTime(*m_change.captureDate);
    return before.isValid() && !wasCopy ? std::optional(before) : std::nullopt;
}

void MetadataEdit::editDateCreated(XmpEdit &xmp)
{
    const TMTime shown = dateCreated();
    const QDateTime own = captureDateIn(m_file);
    const QString inXmp = m_meta.property(XmpSchema::exif, "DateTimeOriginal").value_or(QString());
    const QDateTime former = own.isValid() ? own : exifDateOfText(inXmp);
    const QDateTime taken = m_change.captureDate ? captureDateFor(m_change, m_file) : former;
    if (!m_change.dateCreated) {
        // Many programs copy the capture date to the date created, so a correction applies to both.
        const bool isCopy = shown != 0 && shown == convCFDateRefToTamblorTime(former);
        if (isCopy && taken.isValid() && taken != former)
            setDateCreated(dateCreatedBefore().value_or(taken), xmp);
        return;
    }
    const QDateTime &date = *m_change.dateCreated;
    if (shown != 0 && shown == convCFDateRefToTamblorTime(date))
        return; // XMP may have the same date with a time zone, or only the year
    // Catalogs store this date without seconds. If it is the capture date, the file has them.
    const bool isCaptureDate = date.addSecs(taken.time().second()) == taken;
    setDateCreated(isCaptureDate ? taken : date, xmp);
}

void MetadataEdit::setDateCreated(const QDateTime &date, XmpEdit &xmp)
{
    const MetadataField &field = *metadataField(IptcText::DateIso);
    const auto withEnd = [&](const char *format, const QString &end) {
        return date.isValid() ? date.toString(format) + end : QString();
    };
    constexpr qsizetype upToSeconds = 6;
    const QString formerTime = m_iptc->values(iptcTimeTag).value(0);
    const QString formerEnd = m_change.dateCreated ? QString() : afterSeconds(xmp.text(field));
    xmp.setText(field, withEnd("yyyy-MM-ddTHH:mm:ss", formerEnd));
    setIptc(field.iptcTwin, date.toString("yyyyMMdd"));
    setIptc(iptcTimeTag, withEnd("HHmmss", formerTime.mid(upToSeconds)));
}

static constexpr char windowsKeywordsTag[] = "IFD0:XPKeywords";
static constexpr char subjectTag[] = "subject";
static constexpr char facesTag[] = "faces";

static QStringList wordsOfWindows(const QString &text)
{
    QStringList words = text.split(u';', Qt::SkipEmptyParts);
    for (QString &word : words)
        word = word.trimmed();
    return words;
}

// All lists that have keywords or people, for MetadataWritten::listsInFile.
QMap<QString, QStringList> MetadataEdit::wordLists() const
{
    QMap<QString, QStringList> lists = keywordCopies(m_meta);
    lists.insert(subjectTag, m_meta.items(XmpSchema::dc, subjectTag));
    lists.insert(facesTag, m_xmp->namesOfFaces());
    for (const IptcText::Code code : {IptcText::Keywords, IptcText::Persons}) {
        const QString twin = metadataField(code)->iptcTwin;
        lists.insert(twin, m_iptc->values(twin));
    }
    const QString windows = m_tags.newValue(windowsKeywordsTag).value_or(m_file.value(windowsKeywordsTag));
    lists.insert(windowsKeywordsTag, wordsOfWindows(windows));
    return lists;
}

// Undo gives each list its own words back. What people had added also disappears from lists to which other
// programs have copied it since, and what they had removed returns to the list that readers show.
ListChange MetadataEdit::changeOf(const QString &list, ListChange usual, bool isShown) const
{
    const auto back = m_change.listsInFile.constFind(list);
    if (back == m_change.listsInFile.constEnd())
        return usual;
    usual.former = back->former;
    if (isShown)
        return usual;
    ListChange own = *back;
    own.remove += usual.remove;
    return own;
}

void MetadataEdit::editWindowsKeywords(const ListChange &words)
{
    const QStringList old = wordsOfWindows(m_file.value(windowsKeywordsTag));
    if (!m_place.isInside() || (old.isEmpty() && !bringsBack(windowsKeywordsTag)))
        return;
    const QStringList changed = changedList(old, changeOf(windowsKeywordsTag, words, false));
    if (!differenceOf(old, changed).isEmpty())
        m_tags.set(windowsKeywordsTag, changed.isEmpty() ? QStringList() : QStringList{changed.join(u';')});
}

MetadataEdit::PlainKeywords MetadataEdit::plainKeywords(const XmpMeta &source) const
{
    const QString twin = metadataField(IptcText::Keywords)->iptcTwin;
    const bool isInside = m_place.isInside();
    PlainKeywords lists = {xmpGetKeywords(source, XmpListSize::Whole), m_iptc->values(twin)};
    lists.hasIptc = isInside && (!lists.inIptc.isEmpty() || bringsBack(twin));
    lists.hasXmp = !lists.inXmp.isEmpty() || bringsBack(subjectTag)
        || (!isInside && source.has(XmpSchema::dc, subjectTag));
    lists.showsIptc = !lists.hasXmp || (lists.hasIptc && isIptcPreferred());
    return lists;
}

// Programs may have stored different keywords in XMP and IPTC, and both lists keep their own. If XMP has no
// list, it gets one only for keywords that aren't plain ASCII or are too long for IPTC. Returns what readers
// show afterward.
QStringList MetadataEdit::editPlainKeywords(const PlainKeywords &old, const QStringList &edited, XmpEdit &xmp)
{
    const QString twin = metadataField(IptcText::Keywords)->iptcTwin;
    ListChange words = differenceOf(old.shown(), edited);
    words.former = m_change.plainKeywords.former;
    const bool fitsIptc = old.hasIptc && m_iptc->changeList(twin, changeOf(twin, words, old.showsIptc));
    m_isOnlyInXmp |= old.hasIptc && !fitsIptc;
    if (!old.hasXmp && fitsIptc && isAscii(words.add.join(u' ').toUtf8()))
        return m_iptc->values(twin);
    if (!words.isEmpty()) {
        const bool replacesIptc = old.showsIptc && (!old.hasXmp || !fitsIptc);
        const QStringList list = replacesIptc ? old.inXmp + old.inIptc : old.inXmp;
        const ListChange own = changeOf(subjectTag, words, replacesIptc || !old.showsIptc);
        xmp.setList(XmpSchema::dc, subjectTag, changedList(list, own));
    }
    return listAfterwards(edited, twin);
}

void MetadataEdit::editKeywords(XmpEdit &xmp)
{
    const XmpMeta &source = shownXmp([](const XmpMeta &meta) {
        return meta.has(XmpSchema::dc, subjectTag) || meta.has(XmpSchema::lightroom, "hierarchicalSubject");
    });
    const PlainKeywords plain = plainKeywords(source);
    const KeywordsAndPaths shown = {plain.shown(), xmpGetHierarchicalKeywords(source, XmpListSize::Whole)};
    KeywordsAndPaths edited = shown;
    edited.change(m_change);
    m_written.keywords = editPlainKeywords(plain, edited.plain, xmp);
    const bool areElsewhere = &source != &m_meta && !edited.paths.isEmpty();
    if (edited.paths != shown.paths || areElsewhere)
        xmp.setList(XmpSchema::lightroom, "hierarchicalSubject", edited.paths);
    editKeywordCopies(m_meta, shown, edited, m_change.listsInFile, xmp);
    editWindowsKeywords(differenceOf(shown.plain, edited.plain));
    m_written.formerKeywords = shown.plain;
    m_written.formerHierarchicalKeywords = shown.paths;
    m_written.hierarchicalKeywords = edited.paths;
}

// If XMP has no list, readers show what remains in IPTC.
QStringList MetadataEdit::listAfterwards(const QStringList &edited, const QString &iptcTwin) const
{
    return edited.isEmpty() && m_place.isInside() ? m_iptc->values(iptcTwin) : edited;
}

// Older programs list the people in a photo in the IPTC field for contacts. That field is updated only if it
// had the same people as XMP.
void MetadataEdit::editPeopleAndContacts(XmpEdit &xmp)
{
    const QString twin = metadataField(IptcText::Persons)->iptcTwin;
    const XmpMeta &source = shownXmp([](const XmpMeta &meta) {
        return meta.has(XmpSchema::iptcExtension, "PersonInImage") || !xmpGetPersonsList(meta).isEmpty();
    });
    const QStringList inXmp = xmpGetPersonsList(source, XmpListSize::Whole), contacts = m_iptc->values(twin);
    const QStringList shown = inXmp.isEmpty() ? contacts : inXmp;
    const ListChange change = m_change.people.forList(shown, Qt::CaseInsensitive);
    const QStringList people = editedList(shown, change);
    const auto without = [](const QStringList &list, const QStringList &others) {
        return editedList(list, {.remove = others});
    };
    const bool areTheSame = without(contacts, inXmp).isEmpty() && without(inXmp, contacts).isEmpty();
    const bool showsNobodyElse = inXmp.isEmpty() && people.isEmpty();
    if (m_place.isInside() && (areTheSame || showsNobodyElse))
        m_iptc->changeList(twin,
            changeOf(twin, {.add = without(people, contacts), .remove = without(contacts, people)},
                inXmp.isEmpty()));
    editPeople(m_meta, shown, change, m_change.listsInFile.value(facesTag).former, xmp);
    m_written.formerPeople = shown;
    m_written.people = listAfterwards(people, twin);
}

void MetadataEdit::editLists(XmpEdit &xmp)
{
    const bool changesWords = m_change.changesKeywords() || !m_change.people.isEmpty();
    const auto before = changesWords && m_change.isRemembered ? wordLists() : QMap<QString, QStringList>();
    if (m_change.changesKeywords())
        editKeywords(xmp);
    if (!m_change.people.isEmpty())
        editPeopleAndContacts(xmp);
    const auto now = before.isEmpty() ? before : wordLists();
    for (const auto &[list, words] : before.asKeyValueRange()) {
        if (!words.isEmpty())
            m_written.listsInFile.insert(list, changeBack(now.value(list), words));
    }
    if (!m_change.albums.isEmpty()) {
        const XmpMeta &source = shownXmp([](const XmpMeta &meta) {
            return meta.has(XmpSchema::expressionMedia, "CatalogSets")
                || meta.has(XmpSchema::mediaPro, "CatalogSets");
        });
        editAlbums(m_meta, xmpGetCatalogSetList(source, XmpListSize::Whole), m_change.albums, xmp);
    }
    if (!m_change.annotations.isEmpty()) {
        const XmpMeta &source = shownXmp([](const XmpMeta &meta) {
            return meta.has(XmpSchema::expressionMedia, "UserFields")
                || !xmpGetCustomFieldsList(meta).isEmpty();
        });
        const QStringList shown = xmpGetCustomFieldsList(source);
        const QStringList inherited = &source == &m_meta ? QStringList() : shown;
        m_written.formerAnnotations = shown.join('\n');
        editAnnotations(m_meta, inherited, m_change.annotations, xmp);
        m_written.annotations = xmpGetCustomFieldsList(m_meta).join('\n');
    }
}

void MetadataEdit::setText(XmpEdit &xmp, const MetadataField &field, const QString &text)
{
    // If XMP has no value, the toolkit and the readers use the one in IPTC.
    QString old = xmp.text(field);
    if (old.isEmpty() && field.iptcTwin)
        old = m_iptc->values(field.iptcTwin).value(0);
    // The toolkit uses a text in EXIF only if the file has XMP. So unless people saw that text in this field,
    // it isn't what they replace.
    const QString inExif = field.exifTwin ? m_file.value(field.exifTwin) : QString();
    if (old.isEmpty()
        && (text.isEmpty() || m_change.seenTexts.value(field.code).simplified() == inExif.simplified()))
        old = inExif;
    if (field.form == MetadataField::Form::FirstOfList)
        return setCreators(xmp, field, componentLines(m_change.seenTexts.value(field.code, old)), text);
    m_written.formerTexts.insert(field.code, old);
    if (field.code == IptcText::Caption && isQuickTimeFile(m_path)
        && Prefs::writeMOVCaptionForApplePhotos.get()) {
        m_tags.set("ItemList:Description", text.isEmpty() ? QStringList() : QStringList{text});
        if (old.isEmpty()) // an old caption in XMP would hide the new one
            return;
    }
    xmp.setText(field, text);
    if (field.iptcTwin)
        setIptc(field.iptcTwin, text);
    if (old.trimmed().isEmpty() || text == old)
        return;
    editXmpCopiesOfText(field, old, text, m_meta, xmp);
    if (m_place.isInside()) // a sidecar hides the copies in the file, so that stays unchanged
        editExifCopiesOfText(field, old, text, m_file, m_tags);
}

// Each line is one creator. The new ones take the place of those that people saw, and the others stay.
void MetadataEdit::setCreators(
    XmpEdit &xmp, const MetadataField &field, const QStringList &seen, const QString &text)
{
    const QStringList creators = componentLines(text);
    const auto edited = [&](const QStringList &former) {
        return changedList(creators + changedList(former, {.remove = seen}), {});
    };
    const QStringList inXmp = m_meta.items(XmpSchema::dc, "creator"), inIptc = m_iptc->values(field.iptcTwin);
    const QStringList now = edited(inXmp.isEmpty() ? inIptc : inXmp);
    m_written.formerTexts.insert(field.code, seen.join('\n'));
    xmp.setList(XmpSchema::dc, "creator", now);
    // If IPTC has none of the creators that people saw, it's an outdated copy.
    const bool isOutdated = !inXmp.isEmpty() && changedList(inIptc, {.remove = seen}).size() == inIptc.size();
    if (m_place.isInside()
        && !m_iptc->replaceTexts(field.iptcTwin, isOutdated ? inIptc : seen, isOutdated ? now : creators))
        m_isOnlyInXmp = true;
    constexpr char separator[] = "; "; // in EXIF, all creators are in one text
    const QStringList inExif = m_file.value(field.exifTwin).split(separator, Qt::SkipEmptyParts);
    const bool isCopy = !seen.isEmpty() && changedList(seen, {.remove = inExif}).isEmpty();
    const QString artist = edited(inExif).join(separator);
    if (m_place.isInside() && isCopy)
        m_tags.set(field.exifTwin, artist.isEmpty() ? QStringList() : QStringList{artist});
}

void MetadataEdit::setIptc(const char *tag, const QString &text)
{
    if (m_place.isInside() && !m_iptc->setTexts(tag, {text}))
        m_isOnlyInXmp = true;
}

// Checks the copy of a JPEG file without starting exiftool again, which works for most edits of photos.
bool MetadataEdit::isInFirstPacket() const
{
    if (!m_tags.isEmpty() || !m_iptc->isEmpty() || !(fileKinds(m_file.name) & FileKind::Jpeg))
        return false;
    bool isThere = false;
    const auto look = [&](QByteArrayView packet) {
        XmpMeta written;
        isThere = written.parse(packet) == 0 && !written.has(XmpSchema::xmpNote, "HasExtendedXMP")
            && m_xmp->isIn(written);
        return false;
    };
    return scanForXmpPackets(m_media.copy(), look) == 0 && isThere;
}

QStringList MetadataEdit::toolArguments() const
{
    QStringList arguments = m_tags.arguments();
    if (m_place.isInside())
        arguments += m_xmp->toolArguments();
    if (std::ranges::any_of(arguments, [](const QString &change) { return change.startsWith("-XMP-"); }))
        arguments.append(m_file.keepsToolkit);
    return arguments;
}

Result MetadataEdit::save()
{
    std::list<FileReplacement> others;
    for (const FoundSidecar &sidecar : std::as_const(m_otherPositions)) {
        if (const Result error = prepareWithoutPosition(sidecar, others.emplace_back(sidecar.path)))
            return error;
    }
    Result error = saveFileAndSidecar();
    for (FileReplacement &other : others) {
        if (!error)
            error = other.finish();
    }
    return error;
}

// Saves the sidecar only after the file's copy is ready, so that just renaming the copy remains.
Result MetadataEdit::saveFileAndSidecar()
{
    const bool isMediaChanged = changesMedia();
    if (isMediaChanged) {
        Result error = changeCopy();
        if (!error)
            error = m_media.prepare();
        if (error)
            return error;
        if (m_change.isRemembered)
            m_written.formerFiles << rememberFile(m_path, m_media.copy());
    }
    if (changesSidecar()) {
        if (const Result error = saveSidecar())
            return error;
    }
    const Result error = isMediaChanged ? m_media.finish() : Result::Ok;
    if (error && changesSidecar())
        takeBackSidecar().logFailure("restoring a sidecar");
    return error;
}

Result MetadataEdit::takeBackSidecar()
{
    if (m_place.kind == XmpPlace::NewSidecar)
        return feDeleteFileAtPath(m_place.sidecar);
    if (m_place.kind == XmpPlace::PhocusSidecar)
        return writeXMPToPhocusFile(QString::fromUtf8(m_place.packet), m_place.sidecar);
    return feSaveFile(m_place.sidecar, m_place.packet);
}

Result MetadataEdit::makeEditedCopy()
{
    QStringList options = QStringList{"-E", "-n"} + toolArguments();
    // Without "-m", exiftool refuses to change EXIF data that other programs have stored as text in PNG
    // files.
    if (fileKinds(m_file.name) & FileKind::Png)
        options.prepend("-m");
    if (m_iptc->isEmpty())
        return makeToolCopy(m_media, options);
    if (m_file.hasOtherIptc)
        return makeToolCopy(m_media, options + m_iptc->removals());
    const QByteArray block = m_iptc->block();
    const TemporaryFolder folder;
    QFile file(folder.path() + "/iptc"); // exiftool reads binary values only from a file
    const QByteArray escaped = QByteArray(block).replace('&', "&amp;"); // "-E" also applies to the file
    if (folder.path().isNull() || !file.open(QFile::WriteOnly) || file.write(escaped) != escaped.size()
        || !file.flush())
        return Result::DiskFull;
    const ExifToolPath path(file.fileName());
    options.append(block.isEmpty() ? "-IPTC=" : "-IPTC<=" + path.path());
    return makeToolCopy(m_media, options);
}

Result MetadataEdit::changeCopy()
{
    Result error = Result::Ok;
    if (m_place.kind == XmpPlace::InsideRiff) {
        // exiftool cannot write RIFF files.
        if (!m_tags.isEmpty())
            return Result::CannotHoldValue;
        error = m_media.copyOriginal();
        if (!error)
            error = putPacketIntoRiff(m_media.copy(), m_meta.serialize());
    } else {
        error = makeEditedCopy();
    }
    if (error)
        return error;
    if (isInFirstPacket())
        return Result::Ok;
    const ToolFile written = ToolFile::read(m_media.copy(), m_tags.changedTags() << "IPTC");
    if (!written.error && m_tags.isIn(written) && (m_iptc->isEmpty() || m_iptc->isIn(written.iptc))
        && (!m_place.isInside() || m_xmp->isIn(written.xmp)))
        return Result::Ok;
    TavForceLog("The new values are not in the copy of " + m_path);
    return Result::ToolFailed;
}

QByteArray MetadataEdit::changedPacket(const QByteArray &packet) const
{
    QStringList changes = m_xmp->toolArguments() + m_sidecarTags.arguments();
    // The photo's own packet may still name the raw photo that it was made from, or its former name.
    if (m_place.kind == XmpPlace::NewSidecar)
        changes << "-XMP-photoshop:SidecarForExtension=" + exifToolEntities(QFileInfo(m_path).suffix())
                << "-XMP-crs:RawFileName=";
    return packetChangedByTool(packet, changes);
}

bool MetadataEdit::isSidecarAsRead() const
{
    const auto isSame = [this](const FoundSidecar &sidecar) {
        return sidecar.path == m_place.sidecar && sidecar.packet == m_place.packet;
    };
    return std::ranges::any_of(findSidecars(m_path), isSame);
}

Result MetadataEdit::saveSidecar()
{
    if (m_place.kind == XmpPlace::Sidecar)
        return changeSidecar();
    const bool isNew = m_place.kind == XmpPlace::NewSidecar;
    const QByteArray &before = isNew ? m_file.packet : m_place.packet;
    const QByteArray packet = before.isEmpty() ? m_meta.serialize() : changedPacket(before);
    XmpMeta written;
    if (packet.isEmpty() || written.parse(packet) != 0 || !m_xmp->isIn(written))
        return Result::ToolFailed;
    if (isNew) {
        const Result error = feSaveFileItself(m_place.sidecar, packet, false, m_path);
        if (!error && m_change.isRemembered)
            m_written.formerFiles << rememberNewFile(m_place.sidecar);
        return error;
    }
    m_written.formerFiles << FormerFile(); // without a difference, so Undo writes the individual values back
    if (const Result refused = FileReplacement(m_place.sidecar).begin())
        return refused;
    return isSidecarAsRead() ? writeXMPToPhocusFile(QString::fromUtf8(packet), m_place.sidecar)
                             : Result(Result::ChangedMeanwhile);
}

Result MetadataEdit::changeSidecar()
{
    FileReplacement sidecar(m_place.sidecar);
    Result error = sidecar.begin();
    if (!error && !isSidecarAsRead())
        error = Result::ChangedMeanwhile;
    if (!error)
        error = makeToolCopy(sidecar,
            QStringList{"-E", "-n", optionToKeepToolkit(m_place.packet)} + m_xmp->toolArguments()
                + m_sidecarTags.arguments());
    XmpMeta written;
    if (!error && (written.parse(readSidecar(sidecar.copy())) != 0 || !m_xmp->isIn(written)))
        error = Result::ToolFailed;
    if (!error && !m_sidecarTags.isEmpty()
        && !m_sidecarTags.isIn(ToolFile::read(sidecar.copy(), m_sidecarTags.changedTags())))
        error = Result::ToolFailed;
    if (!error)
        error = sidecar.prepare();
    if (!error && m_change.isRemembered)
        m_written.formerFiles << rememberFile(m_place.sidecar, sidecar.copy());
    return error ? error : sidecar.finish();
}

Result MetadataEdit::prepareWithoutPosition(const FoundSidecar &sidecar, FileReplacement &file)
{
    Result error = file.begin();
    if (!error)
        error = makeToolCopy(file, {"-E", "-n", optionToKeepToolkit(sidecar.packet), "-XMP-exif:GPS*="});
    if (!error)
        error = file.prepare();
    if (!error && m_change.isRemembered)
        m_written.formerFiles << rememberFile(sidecar.path, file.copy());
    return error;
}
}

static MetadataWritten writeOnce(const QString &path, const MetadataChange &change)
{
    MetadataWritten written = MetadataEdit(path, change, XmpInside::WherePeopleWant).write();
    if (written.error != Result::ToolFailed)
        return written;
    // exiftool can read some files that it cannot write: some raw photos, fragmented videos, and TIFF files
    // over 4 GB.
    const bool mayBeSuch = miIsRAWSuffix(path) || isQuickTimeFile(path) || fileKinds(path) & FileKind::Tiff
        || nameByContent(path) != path;
    return mayBeSuch ? MetadataEdit(path, change, XmpInside::Never).write() : written;
}

MetadataWritten tryToWriteMetadata(const QString &path, const MetadataChange &change)
{
    if (change.isEmpty())
        return {};
    const TurnToWrite turn(path);
    if (change.takesBack) {
        if (auto restored = bringFilesBack(path, change.takesBack->files)) {
            restored->listsInFile = change.takesBack->change->listsInFile; // the lists are as before that
            return *restored;
        }
        if (!MetadataEdit(path, *change.takesBack->change, XmpInside::WherePeopleWant).hasAllValues())
            return {.error = Result::ChangedMeanwhile};
    }
    return writeOnce(path, change);
}

MetadataWritten writeMetadata(const QString &path, const MetadataChange &change)
{
    constexpr int mostTries = 20;
    MetadataWritten written;
    for (int tries = 0; tries < mostTries; ++tries) {
        written = tryToWriteMetadata(path, change);
        if (written.error != Result::ChangedMeanwhile)
            break;
    }
    return written;
}
