#pragma once

#include "core/values/dates.h"

#include <QByteArray>
#include <QHash>
#include <QString>
#include <functional>
#include <vector>

class CatalogSnapshot;
class ItemReader;
struct KnownTexts;
namespace platform {
struct FileId;
}

// Whether the file of an item and its sidecars still have the sizes and dates stored in the catalog. If not,
// another program has changed them, and the catalog may be out of date. Any thread.
using SameMoment = std::function<bool(TMTime known, TMTime now)>;
bool isFileAsKnown(quint32 catalog, quint32 item, const QString &path,
    const SameMoment &isSameMoment = std::equal_to<TMTime>());

// Whether the catalog was made from a list of another program and never updated since. Then it can have texts
// that no file has, and lack those of its files.
bool isFromList(quint32 catalog);
KnownTexts knownTexts(const ItemReader &item); // if the file was never read, as if it said nothing
bool hasOwnTexts(const ItemReader &item); // whether they are known to differ

// Many sidecars are created later than the catalog, so it may not list them. That's why the item stores their
// sizes and dates when it takes those of its file (see dbUpdateDatesAndSizesForItem()). When an update reads
// the file again, it removes them.
// a detail of the item; this tag is far away from those that others use
constexpr quint16 knownSidecars = 0x7002;
// An item field of a file that was renamed or moved without its sidecars. Only the catalog knows what is
// written there, until the sidecars follow the file or people edit it.
constexpr quint32 leftSidecarsField = 0x4C534443; // far away from all others
struct LeftSidecarsNote {
    // Of the file, from the cataloged folder. Begins with "/", or with "/../" if the file is new there.
    QByteArray formerPath;
    QByteArray sidecars; // their sizesAndDates(); empty if none may follow

    QByteArray encode() const { return formerPath + '\0' + sidecars; }
    static LeftSidecarsNote decode(const QByteArray &field);
};
// Notes about the sidecars that files have left behind when they disappeared or were replaced, if these
// haven't changed since. `moved` tells where folders are now. Any thread, because this can take long.
QHash<quint32, LeftSidecarsNote> leftSidecarsOf(
    const std::vector<quint32> &files, const CatalogSnapshot &catalog, const QHash<quint32, QString> &moved);

QByteArray sizesAndDatesOfSidecars(const QString &path); // null if there are no sidecars
QByteArray sizesAndDates(const QStringList &files); // the same for any files
bool isAmong(QByteArrayView sizesAndDates, const platform::FileId &file);
QByteArray stateOfFiles(const QString &path); // changes whenever the file or one of its sidecars is replaced
