#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/itemdetails.h"

#include <QMap>
#include <QStringList>
#include <memory>

// How to change a list: first, entries are removed, then new ones are added at the end.
struct ListChange {
    bool replaces = false; // `add` replaces the whole list
    QStringList add = {};
    QStringList remove = {};
    // The entries in `add` are new names for those in `remove`, in the same order. Each new name takes the
    // place of the old one, also at the faces in photos.
    bool renames = false;
    bool addsMissing = false; // also adds the new names if the old ones are gone, because people typed them
    // Undo sets this to what the list had before the edit. These entries stay, and take their former order.
    QStringList former = {};

    // The entry itself, its new name, or an empty text if it is removed.
    QString entryAfter(const QString &entry, Qt::CaseSensitivity sensitivity) const;
    // The part of a rename that concerns this list. Another program may have removed or corrected an entry,
    // and then the new name must not bring it back.
    ListChange forList(const QStringList &list, Qt::CaseSensitivity sensitivity) const;
    bool isEmpty() const { return !replaces && add.isEmpty() && remove.isEmpty(); }
    // True for Undo of an edit that has removed everything from the list.
    bool bringsListBack() const { return !add.isEmpty() && add == former; }
    bool operator==(const ListChange &) const = default;
};

QStringList changedList(
    const QStringList &list, const ListChange &change, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);
// The change that turns one list into the other. If new entries have exactly taken the places of old ones,
// they are their new names.
ListChange differenceOf(const QStringList &before, const QStringList &after);
ListChange changeBack(const QStringList &now, const QStringList &before); // the same for Undo

// The text of a list in a preset: all entries in one line, or one per line if an entry contains a comma.
QString presetList(const QStringList &list);
QStringList listOfPreset(const QString &text);

struct MetadataChange;

// Keywords as files and catalogs store them: hierarchical ones, whose levels are separated by "|", and plain
// ones, which include each level of the hierarchical ones. If there are any hierarchical keywords, `paths`
// also includes those with a single level. Removing a path also removes its levels from the plain keywords,
// unless another keyword needs them.
struct KeywordsAndPaths {
    QStringList plain = {};
    QStringList paths = {};

    void change(const MetadataChange &change);

private:
    void changeWords(const ListChange &change);
    void changeLists(const ListChange &ofPlain, ListChange ofPaths);
};

// Annotations are stored as one "name=value" per line.
QString changedAnnotations(const QString &lines, const QMap<QString, QString> &values);

// How to turn a picture. This changes only its orientation tag.
enum class Turn { None, Left, Right, UpsideDown, MirrorHorizontally, MirrorVertically };

// What a file was like before a change. `name` is its name in the folder of the media file (see
// metadata/writing/formerfile.h).
struct FormerFile {
    QString name = {};
    QByteArray difference = {};
};

// What single values can't restore: an item's lists in their original order, and whether it had such data at
// all. Even without values, EXIF data would say that no flash was used.
struct FormerLists {
    std::optional<QStringList> keywords = {}, hierarchicalKeywords = {}, people = {}, annotations = {};
    bool hadExif = true, hadIptc = true;
    bool hadSeconds = true; // of the capture date
    bool hadOwnTexts = false; // the catalog had other texts than the file; see KnownTexts
    QDateTime dateCreated = {}; // it may have changed with the capture date
    bool operator==(const FormerLists &) const = default;

    void takeLists(const FormerLists &others);
};

struct TakenBack;

// What people change about a file in one step, from one field of the inspector to a whole preset. It is
// written to the file all at once, and the catalog stores only what the file accepted. Values that aren't set
// here stay as they are.
struct MetadataChange {
    QMap<int, QString> texts = {}; // by MetadataField::code; an empty text removes the value
    // What people saw in these fields, if the change comes from them. They replace that, and not what a file
    // has in places from which the field isn't filled.
    QMap<int, QString> seenTexts = {};
    // The lists that people saw. The file gets these with the change. Missing lists are those in the file.
    FormerLists seenLists = {};
    // The state of the file and its sidecars before they were read for that (see stateOfFiles()). If it has
    // changed since, the result is Result::ChangedMeanwhile. Null: never.
    QByteArray seenState = {};
    // The texts are new names for `seenTexts`. If another program has corrected a text, it stays.
    bool renamesTexts = false;
    ListChange keywords = {}; // levels are separated by "|"
    // Undo sets these instead, to reverse exactly what was done to each list of KeywordsAndPaths.
    ListChange plainKeywords = {}, keywordPaths = {};
    // Programs store keywords and people in several lists, which may have different words. Undo brings each
    // of them back, by its tag.
    QMap<QString, ListChange> listsInFile = {};
    ListChange people = {};
    ListChange albums = {}; // "group|sub-group|album"
    QMap<QString, QString> annotations = {}; // by name; an empty text removes the value
    std::optional<int> rating = {}; // 0 to 5
    std::optional<QString> label = {}; // the label's name, which other programs read
    // Civil time in Qt::UTC, like all dates here. An invalid date removes the value.
    std::optional<QDateTime> dateCreated = {};
    std::optional<QDateTime> captureDate = {};
    qint64 captureDateShift =
        0; // seconds to add to the date in the file; `captureDate` is used if the file has none
    QMap<ExifText::Code, QString> exifTexts = {};
    std::optional<QString> lens = {};
    std::optional<ExifPosition> position = {}; // if the altitude or direction is 0, the file keeps its own
    bool keepsPlace = false; // changes only altitude and direction, not latitude and longitude
    bool removesPosition = false; // removes the old position; with `position`, none of its values are kept
    bool fillsGaps = false; // keeps a position or image ID that the file already has
    bool isForSidecar = false; // leaves the file's own position alone, unless only the file can hold it
    Turn turn = Turn::None;
    bool isRemembered = false; // saves what the file was like, so Undo can restore it
    std::shared_ptr<const TakenBack> takesBack = {};

    bool isEmpty() const;
    bool changesKeywords() const;
    // Only what this removes, for places with the same values. An empty list takes all their entries along,
    // because readers would show those instead.
    MetadataChange removals() const;
    bool changesSeenLists() const { return changesKeywords() || !people.isEmpty() || !annotations.isEmpty(); }
    bool operator==(const MetadataChange &) const = default;
};

// Undoes an earlier change of a file. If the file hasn't changed since, it is restored exactly as it was.
// Otherwise only the single values are restored, and if those have changed, too, the result is
// Result::ChangedMeanwhile.
struct TakenBack {
    std::shared_ptr<const MetadataChange> change;
    QList<FormerFile> files = {}; // empty if the earlier change didn't need to write anything
    FormerLists lists = {};
};

// An item's packed records, as catalogs store them.
struct MetadataRecords {
    QByteArray iptc = {}, exif = {};
    ItemDetails details = {};
};
// The lists that a change concerns. They are missing if there is no record.
FormerLists listsToChange(QByteArrayView iptc, const MetadataChange &change);

struct MetadataWritten {
    int error = 0; // a Result; unless this is 0, the file hasn't changed
    int tagsError = 0; // a Result; the file can still have all other values
    bool wroteFile = false; // also false if the file already had all these values
    bool isRestored = false; // Undo has restored the whole file
    // Another program had changed the file, and the catalog doesn't know these changes yet. It keeps the old
    // size and date, so the next update reads the file again.
    bool hasOtherChanges = false;
    // What readers find in the file now. The catalog takes the edited values from here. Empty for Undo, which
    // gives the catalog its former values back.
    MetadataRecords found = {};
    std::optional<QByteArray> textsInFile = {}; // for KnownTexts; only if the catalog has others
    // The file's values before the change. The catalog may know them less exactly or not at all.
    std::optional<ExifPosition> formerPosition = {};
    QString formerLabel = {};
    QMap<int, QString> formerTexts = {}; // of the changed fields, by MetadataField::code
    QList<int> keptTexts = {}; // codes of fields that stay the same because of `renamesTexts`
    QList<FormerFile> formerFiles = {}; // only if `isRemembered` was set
    QMap<QString, ListChange> listsInFile = {}; // for Undo, also only then
    std::optional<QDateTime> captureDate = {}; // set after a shift
};
