#pragma once

#include "catalog/records/exifrecord.h"

#include <QMap>
#include <QStringList>
#include <memory>

// How a list is changed: entries are taken out first, and what is new comes at the end.
struct ListChange {
    bool replaces = false; // the whole list, by `add`
    QStringList add = {};
    QStringList remove = {};

    bool isEmpty() const { return !replaces && add.isEmpty() && remove.isEmpty(); }
    bool operator==(const ListChange &) const = default;
};

QStringList changedList(QStringList list, const ListChange &change);

// A list as presets hold it: in one line, or an entry a line when one of them holds a comma.
QString presetList(const QStringList &list);
QStringList listOfPreset(const QString &text);

// Keywords as files and catalogs keep them: paths of levels separated by "|", and the plain ones, which
// include each level of a path. Where there are paths, keywords of one level are among them, too. Removing a
// path removes the levels that no other one uses.
struct KeywordsAndPaths {
    QStringList plain = {};
    QStringList paths = {};

    void change(const ListChange &change);
};

QStringList withoutLevelsOf(const QStringList &paths, QStringList keywords);

// Annotations are lines of a name, "=" and a value.
QString changedAnnotations(const QString &lines, const QMap<QString, QString> &values);

// How a picture is turned before it is shown: only its orientation changes.
enum class Turn { None, Left, Right, UpsideDown, MirrorHorizontally, MirrorVertically };

// A file before a change, by its name in the folder of the media file (metadata/writing/formerfile.h).
struct FormerFile {
    QString name = {};
    QByteArray difference = {};
};

struct TakenBack;

// What people change about a file in one go, be it one field of the inspector or a whole preset. All of it
// goes into the file with one write, and only what the file took is stored in the catalog. What is not
// named here stays as it is.
struct MetadataChange {
    QMap<int, QString> texts = {}; // by MetadataField::code; an empty one removes the value
    ListChange keywords = {}; // levels are separated by "|"
    ListChange people = {};
    ListChange albums = {}; // group, sub-group and album joined by "|"
    QMap<QString, QString> annotations = {}; // by their names; an empty one removes the value
    std::optional<int> rating = {}; // 0 to 5
    std::optional<QString> label = {}; // its name, as other programs read it
    std::optional<QDateTime> dateCreated = {}; // civil time in Qt::UTC, as all dates here; invalid removes it
    std::optional<QDateTime> captureDate = {};
    qint64 captureDateShift =
        0; // seconds by which the date in the file moves; `captureDate` is for one without
    QMap<ExifText::Code, QString> exifTexts = {};
    std::optional<QString> lens = {};
    std::optional<ExifPosition> position = {}; // an altitude or direction of 0 leaves the file's alone
    bool keepsPlace = false; // of `position` only the altitude and the direction count
    bool removesPosition = false; // together with `position`: that replaces all of the former one
    bool fillsGaps = false; // a position or an image ID that the file has already stays
    Turn turn = Turn::None;
    bool isRemembered = false; // so that Undo can give the file back as it was
    std::shared_ptr<const TakenBack> takesBack = {};

    bool isEmpty() const;
    bool operator==(const MetadataChange &) const = default;
};

// Lists as the catalog has them, each in its order.
struct FormerLists {
    std::optional<QStringList> keywords = {}, hierarchicalKeywords = {}, people = {}, tags = {};
    std::optional<QString> annotations = {};
    bool operator==(const FormerLists &) const = default;
};

// An earlier change of a file, which another one takes back. Files that are still as it left them are given
// back as they were. Others get the single values, unless its own values are no longer there:
// Result::ChangedMeanwhile.
struct TakenBack {
    std::shared_ptr<const MetadataChange> change;
    QList<FormerFile> files = {}; // none: the file had all the values before
    FormerLists lists = {};
};

// What a file holds after a change. Lists are those that it has now, with what other programs had added.
struct MetadataWritten {
    int error = 0; // a Result; the file is as it was unless this is 0
    bool wroteFile = false; // false also when the file had all that before
    // Another program had changed the file, and the catalog lacks that. The size and date in the catalog stay
    // as they are, so that an update reads the file again.
    bool hasOtherChanges = false;
    std::optional<QStringList> keywords = {};
    std::optional<QStringList> hierarchicalKeywords = {};
    std::optional<QStringList> people = {};
    std::optional<QString> annotations = {}; // lines, as changedAnnotations() answers them
    // What it held before. The catalog knows that less exactly, or not at all.
    std::optional<ExifPosition> formerPosition = {};
    QString formerImageId = {};
    QString formerLabel = {};
    QList<FormerFile> formerFiles = {}; // of a change that is remembered
    std::optional<QDateTime> captureDate = {}; // after a shift
    std::optional<QDateTime> dateCreated = {}; // where it repeated the capture date, and changed along
};
