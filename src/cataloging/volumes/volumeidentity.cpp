#include "cataloging/volumes/volumeidentity.h"

#include "cataloging/volumes/diskid.h"
#include "core/desktop/fileinfo.h"
#include "core/text/strings.h"
#include "platform/volumes/volumes.h"

#include <QUrl>
#include <optional>

VolumeIdentity identityOf(const Catalog &catalog)
{
    const dbmemCatBlock block = catalog.block();
    const QByteArray name = catalog.field(CatalogField::VolumeName);
    VolumeIdentity identity;
    identity.name = catalog.usesUtf8() ? PMRStringFromUTF8(name) : PMRStringFromMacRoman(name);
    identity.isNamedAfterComputer = identity.name == PMRStringFromUTF8(catalog.field(CatalogField::MoreText));
    identity.diskID = PMRStringFromUTF8(catalog.field(CatalogField::DiskId));
    identity.uuid = PMRStringFromUTF8(catalog.field(CatalogField::VolumeUuid));
    identity.created = convRemoveSecondsFromMacDate(block.mVolumeCreated);
    identity.size = block.mSizeOfVolume;
    identity.address = PMRStringFromUTF8(catalog.field(CatalogField::VolumeAlias));
    return identity;
}

VolumeIdentity identityOf(const platform::Volume &volume)
{
    feVolumeInfoBlock info;
    feDescribeVolume(volume, &info);
    VolumeIdentity identity;
    identity.name = volume.name;
    identity.isNamedAfterComputer = volume.mountPath == "/";
    identity.diskID = soCopyDeviceIDString(volume.mountPath);
    identity.uuid = volume.uuid;
    identity.created = convRemoveSecondsFromMacDate(info.creationDate);
    identity.size = info.totalCapacity;
    identity.address = volume.remountUrl;
    // The size of a CD depends on its files. Write-protected floppies without a UUID all have the same.
    const bool isToldApart = volume.readOnly && (volume.optical || !volume.uuid.isEmpty());
    identity.isOneOfMany = volume.ejectable && !volume.network && !isToldApart;
    return identity;
}

// As text: the UUID, the creation date, the address and the name, one per line. The new volume has a copy of
// the disk ID.
void rememberAsFormer(const VolumeIdentity &volume, CatalogFields &fields)
{
    const QStringList lines{volume.uuid, QString::number(volume.created), volume.address, volume.name};
    fields.insert(CatalogField::FormerVolume, lines.join('\n').toUtf8());
}

VolumeIdentity formerIdentityOf(const Catalog &catalog)
{
    const QString lines = PMRStringFromUTF8(catalog.field(CatalogField::FormerVolume));
    VolumeIdentity identity;
    if (lines.isEmpty())
        return identity;
    identity.diskID = PMRStringFromUTF8(catalog.field(CatalogField::DiskId));
    identity.uuid = lines.section('\n', 0, 0);
    identity.created = lines.section('\n', 1, 1).toUInt();
    identity.address = lines.section('\n', 2, 2);
    identity.name = lines.section('\n', 3);
    return identity;
}

// Dates are stored as local time, so the same moment looks different after a trip to another time zone.
static bool mayBeSameMoment(MacSeconds one, MacSeconds other)
{
    constexpr MacSeconds zoneStep = 15 * 60, farthestZones = 26 * 60 * 60;
    const MacSeconds distance = qMax(one, other) - qMin(one, other);
    return distance <= farthestZones && distance % zoneStep == 0;
}

static constexpr quint64 roundedSize = 2048;

static quint64 differenceInSize(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    return qMax(catalog.size, volume.size) - qMin(catalog.size, volume.size);
}

// Null if one of them is unknown.
static std::optional<bool> haveSameUuid(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    if (catalog.uuid.isEmpty() || volume.uuid.isEmpty())
        return {};
    return catalog.uuid.compare(volume.uuid, Qt::CaseInsensitive) == 0;
}

bool haveSameName(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    const QString localized = ".localized";
    return PMRStringCompare(catalog.name, volume.name, false) == 0
        || (catalog.name.endsWith(localized)
            && PMRStringCompare(catalog.name.chopped(localized.size()), volume.name, false) == 0)
        || (catalog.isNamedAfterComputer && volume.isNamedAfterComputer
            && haveSameUuid(catalog, volume) == true);
}

// People can mount a share under another name, and its server can get another address. So it's another share
// only if its name and its path on the server both differ.
static bool isOtherShare(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    const QString known = QUrl(catalog.address).path(), found = QUrl(volume.address).path();
    return !haveSameName(catalog, volume) && known.compare(found, Qt::CaseInsensitive) != 0;
}

// Compares what a disk keeps until it is formatted. The size of a network share can change every day, and
// some servers report changing dates.
static bool wasFormattedApart(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    if (!volume.address.isEmpty())
        return isOtherShare(catalog, volume);
    const std::optional<bool> sameUuid = haveSameUuid(catalog, volume);
    if (sameUuid == false)
        return true;
    if (catalog.created && volume.created)
        return !mayBeSameMoment(catalog.created, volume.created);
    return !sameUuid && volume.isOneOfMany && catalog.size && volume.size
        && differenceInSize(catalog, volume) >= roundedSize;
}

Likeness likeness(const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    const bool hasName = haveSameName(catalog, volume);
    if (!catalog.diskID.isEmpty() && !volume.diskID.isEmpty()) {
        if (catalog.diskID.compare(volume.diskID, Qt::CaseInsensitive) != 0)
            return Likeness::None;
        if (wasFormattedApart(catalog, volume))
            return Likeness::CopiedDiskID;
        return hasName ? Likeness::DiskIDAndName : Likeness::DiskID;
    }
    const std::optional<bool> sameUuid = haveSameUuid(catalog, volume);
    if (!hasName || sameUuid == false) // a backup can have the same name, size and date
        return Likeness::None;
    if (catalog.created && volume.created) {
        if (!mayBeSameMoment(catalog.created, volume.created))
            return Likeness::None;
        if (catalog.created == volume.created || sameUuid == true) // the time zone may have changed
            return Likeness::Date;
    }
    const bool hasSize = volume.size || volume.address.isEmpty(); // otherwise, compares the address
    const bool isAlike =
        hasSize ? differenceInSize(catalog, volume) < roundedSize : catalog.address == volume.address;
    return isAlike ? Likeness::Size : Likeness::Name;
}

bool isCertain(Likeness likeness, const VolumeIdentity &catalog, const VolumeIdentity &volume)
{
    // If the catalog's volume had an ID and this one has none, it's probably not the same.
    const bool sizeTells = catalog.diskID.isEmpty() && !volume.isOneOfMany;
    return likeness >= Likeness::Date || (likeness == Likeness::Size && sizeTells);
}
