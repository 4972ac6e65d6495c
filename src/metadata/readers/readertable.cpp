/*
 * Joins the readers of all families into one table and picks from it the rows that fit a file or
 * folder. readersOfFile() goes by name, kind, type code, creator and size, and ignores the
 * switches in the settings. isSwitchedOn() applies those separately, and readersMayTake() combines
 * the two. The families' order and the order of rows within them carry over to the results. The
 * same rows also supply the sidecar endings for isSidecarName() and sidecarNames().
 */
#include "metadata/readers/readertable.h"

#include "catalog/media/filekinds.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "metadata/readers/readers.h"

#include <QSet>
#include <algorithm>

namespace {
// The ends needn't begin with a dot: "metadata.xml" matches that whole name, but also
// "old-metadata.xml".
bool endsWithOneOf(const QString &name, const QStringList &ends)
{
    return std::any_of(ends.begin(), ends.end(),
        [&](const QString &end) { return name.endsWith(end, Qt::CaseInsensitive); });
}

// Keeps the dot: "Song.MP3" gives ".mp3", "read.me" gives ".me", and a name without a dot gives an
// empty string.
QString lastSuffix(const QString &name)
{
    const qsizetype dot = name.lastIndexOf(u'.');
    return dot < 0 ? QString() : name.sliced(dot).toLower();
}

struct ReaderTable {
    ReaderTable();
    // Rules out most file names quickly, without checking each row.
    bool mayKnow(const QString &name, const ReaderSettings &wanted) const;

    std::vector<MediaReader> rows;
    // Only the last part of each suffix, so "metadata.xml" is stored as ".xml". This lets through
    // some names that no row matches; readerKnows() then compares the full suffix.
    QSet<QString> lastSuffixes;
    // Pointers to members, because the lists themselves come with the settings of each call, while
    // this table is built only once.
    std::vector<QStringList ReaderSettings::*> chosenSuffixes;
    QByteArrayList sidecars; // in lowercase
};

ReaderTable::ReaderTable()
{
    for (const auto family :
        {movieReaders, songReaders, photoReaders, textReaders, documentReaders, packageReaders})
        std::ranges::move(family(), std::back_inserter(rows));
    for (const MediaReader &reader : rows) {
        for (const QString &suffix : reader.suffixes)
            lastSuffixes.insert(lastSuffix(suffix));
        if (reader.chosenSuffixes)
            chosenSuffixes.push_back(reader.chosenSuffixes);
        for (const QString &sidecar : reader.sidecars) {
            // Rows may share an ending. isSidecarName() can go through this list for each name, so
            // an ending is kept only once.
            if (const QByteArray end = sidecar.toLower().toUtf8(); !sidecars.contains(end))
                sidecars.append(end);
        }
    }
}

bool ReaderTable::mayKnow(const QString &name, const ReaderSettings &wanted) const
{
    return lastSuffixes.contains(lastSuffix(name))
        || std::ranges::any_of(chosenSuffixes, [&](auto list) { return endsWithOneOf(name, wanted.*list); });
}

const ReaderTable &readerTable()
{
    // Built by the first call. If several threads come at once, the others wait until it is
    // complete; after that, it is only read.
    static const ReaderTable table;
    return table;
}

bool readerKnows(const MediaReader &reader, const QString &name, quint32 kinds, const ItemRecord &record,
    const ReaderSettings &wanted)
{
    // The size limit is inclusive: with a smallestFile of 6000, a file of 5999 bytes is refused
    // and one of 6000 bytes passes.
    if (reader.of == (record.isFolder() ? MediaReader::Of::Files : MediaReader::Of::Folders)
        || record.size() < reader.smallestFile)
        return false;
    // One match is enough, so a file without a suffix can still be found by its type code. A row
    // without a creator has 0 there; without the check for that, it would match all items that
    // have no creator either.
    return kinds & reader.kinds || endsWithOneOf(name, reader.suffixes)
        || (reader.chosenSuffixes && endsWithOneOf(name, wanted.*reader.chosenSuffixes))
        || std::ranges::count(reader.types, record.type)
        || (reader.creator && reader.creator == record.creator);
}
}

const std::vector<MediaReader> &allReaders()
{
    return readerTable().rows;
}

std::vector<const MediaReader *> readersOfFile(
    const QString &name, const ItemRecord &record, const ReaderSettings &wanted)
{
    std::vector<const MediaReader *> found;
    const quint32 kinds = fileKinds(name);
    // Without a kind, type or creator, only the name is left to go by, so mayKnow() can end the
    // search before the rows are checked one by one.
    if (!kinds && !record.type && !record.creator && !readerTable().mayKnow(name, wanted))
        return found;
    for (const MediaReader &reader : allReaders()) {
        if (readerKnows(reader, name, kinds, record, wanted))
            found.push_back(&reader);
    }
    return found;
}

bool isSwitchedOn(ReaderStep step, const ReaderSettings &wanted)
{
    switch (step) {
    case ReaderStep::Movie:
        return wanted.videoMeta;
    case ReaderStep::Song:
        return wanted.audioMeta;
    case ReaderStep::Photo:
        return wanted.photoMeta;
    case ReaderStep::Text:
        return wanted.textPreviews;
    case ReaderStep::Font:
        return wanted.fonts;
    case ReaderStep::LastResort:
        return wanted.photoMeta || wanted.videoMeta;
    }
    // A step without a case above counts as switched off.
    return false;
}

bool makesThumbnailsAnew(ReaderStep step, const ReaderSettings &wanted)
{
    if (step == ReaderStep::Movie)
        return wanted.regenerateVideoThumbs;
    // Pictures of texts follow the setting for photos. Songs, fonts and the last resort have no
    // such setting here.
    return (step == ReaderStep::Photo || step == ReaderStep::Text) && wanted.regeneratePhotoThumbs;
}

bool readersMayTake(QByteArrayView name, const ItemRecord &record, const ReaderSettings &wanted)
{
    // Decided before the table is searched, so neither the suffix nor the switches below matter in
    // these cases.
    if (name.startsWith("._") || wanted.sniffs())
        return true;
    if (!wanted.readsMedia() && !wanted.textPreviews && !wanted.fonts)
        return false;
    return std::ranges::any_of(readersOfFile(QString::fromUtf8(name), record, wanted),
        [&](const MediaReader *reader) { return isSwitchedOn(reader->step, wanted); });
}

bool isSidecarName(QByteArrayView name)
{
    // Setting the bit of the space makes ASCII capitals lowercase: P (0x50) and p (0x70) both
    // become 0x70. Some other characters coincide too, so the full comparison must follow. The
    // size must be larger, not equal: a name that consists only of the ending is no match, and
    // back() is never called on an empty name.
    const auto isEnd = [&](QByteArrayView end) {
        // Quickly rules out most names.
        return name.size() > end.size() && (name.back() | ' ') == (end.back() | ' ')
            && name.last(end.size()).compare(end, Qt::CaseInsensitive) == 0;
    };
    return isSidecar(name) || std::ranges::any_of(readerTable().sidecars, isEnd);
}

QByteArrayList sidecarNames(const QByteArray &name, const ItemRecord &record, const ReaderSettings &wanted)
{
    const QByteArray stem = withoutExtension(name);
    // These five are returned for each name, even if no reader matches. The readers' own endings
    // are added to the stem only, and a name appears twice if two matching rows share an ending.
    QByteArrayList names{stem + ".xmp", name + ".xmp", name + ".phos", stem + ".vtag", name + ".vtag"};
    for (const MediaReader *reader : readersOfFile(QString::fromUtf8(name), record, wanted)) {
        for (const QString &end : reader->sidecars)
            names.append(stem + end.toLower().toUtf8());
    }
    return names;
}
