// The names of the icons for items.
#include "catalog/items/realitem.h"

#include "catalog/hooks/volumes.h"
#include "catalog/library/folderdata.h"
#include "catalog/media/filekinds.h"
#include "catalog/media/kindtext.h"
#include "catalog/records/catalogprefs.h"

#include <QHash>

namespace {

const QString archiveIcon = QStringLiteral("ArchiveFolder");
const QString folderIcon = QStringLiteral("plainFolder");
const QString lockBadge = QStringLiteral("lock");
const QString onlineBadge = QStringLiteral("green.checkmark");

// Files that our readers can't tell apart.
QHash<QString, QString> iconsBySuffix()
{
    // Write the suffixes in small letters, because iconOfFile() converts the extension before it
    // looks here. Put exactly one space between them: split() keeps empty parts, so a double space
    // would add an empty suffix to the table. If a suffix is listed twice, the later row wins.
    constexpr std::pair<const char *, const char *> kinds[] = {
        {"FileText", "txt text md rtf doc docx odt pages tex log epub htm html indd"},
        {"FileTable", "csv tsv xls xlsx ods numbers"},
        {"FileSlides", "ppt pptx odp key"},
        {"FileArchive", "iso dmg img deb rpm"},
        {"FileCode", "xml xmp json plist yaml yml c cpp h hpp py js ts sh css java rs go"},
        {"FilePhoto", "svg xcf"},
    };
    QHash<QString, QString> icons;
    for (const auto &[icon, suffixes] : kinds) {
        for (const QString &suffix : QString(suffixes).split(' '))
            icons.insert(suffix, icon);
    }
    return icons;
}

QString iconOfFile(const QString &name)
{
    // The first row that matches wins, so the order decides for a file with several kinds: one
    // that is both Pdf and Photo gets "FilePDF".
    constexpr std::pair<quint32, const char *> kinds[] = {
        {FileKind::Pdf, "FilePDF"},
        {FileKind::Photo | FileKind::Photoshop | FileKind::Eps, "FilePhoto"},
        {FileKind::Movie, "FileMovie"},
        {FileKind::Song, "FileSong"},
        {FileKind::Font, "FileFont"},
        {FileKind::Archive, "FileArchive"},
    };
    const quint32 kindsOfFile = fileKinds(name);
    for (const auto &[kind, icon] : kinds) {
        if (kindsOfFile & kind)
            return icon;
    }
    // Built at the first call and then only read, so several threads can share it.
    static const QHash<QString, QString> bySuffix = iconsBySuffix();
    return bySuffix.value(pathExtension(name).toString().toLower(), "FileGeneric");
}

QString iconOfFolder(const RealItem &real, const QString &name)
{
    // This comes before the test of the name, so a folder "Film.dvdmedia" inside an archive gets
    // the archive icon, not the disc.
    if (real.attribute(ItemAttribute::ArchiveFile) || real.attribute(ItemAttribute::InsideArchive))
        return archiveIcon;
    return name.endsWith(u".dvdmedia", Qt::CaseInsensitive) ? "DiskIconCD" : folderIcon;
}

}

QImage VextalItem::customIcon() const
{
    const RealItem real(*this);
    if (real.isCatalog())
        return dbGetEmbeddedCatalogIcon(real.catID);
    return real.isCatalogFolder() ? dbGetCatFolderIcon(real.catID) : QImage();
}

QString VextalItem::iconName() const
{
    // Uses the real token, so a hit for a catalog gets the icon of that catalog.
    const RealItem real(*this);
    switch (real.theClass) {
    case ItemClass::Catalog:
        return dbGetCatalogIconName(real.catID);
    case ItemClass::CatalogFolder:
        return real.catID ? "CatalogFolder" : QString();
    case ItemClass::FoundSet:
        return "magnifying-glass";
    }
    if (!isCatalogItem() && !isFoundItem())
        return {};
    if (isFolder())
        return iconOfFolder(real, fileName());
    // The attribute goes first because the name of a track may say nothing about its kind: a track
    // "Intro" without an extension would otherwise end up as "FileGeneric".
    return real.attribute(ItemAttribute::AudioTrack) ? "FileSong" : iconOfFile(fileName());
}

QString VextalItem::badgeName() const
{
    if (!isCatalog())
        return hasGeotag() ? "GPS_Pin" : QString();
    // A catalog of a single folder is marked with a folder, except when it is a canister.
    const bool isOfFolder =
        dbGetCatalogIsJustFolder(itemID()) && !dbHasCatalogFeature(itemID(), CatalogFeature::Canister);
    return isOfFolder ? folderIcon : QString();
}

// There is room for one badge only, so the order of the tests is the priority: for a catalog, the
// lock hides the online mark; for a file, online comes before alias, and alias before archive.
QString VextalItem::secondBadgeName() const
{
    if (isCatalogFolder())
        return dbGetCatFolderLocked(itemID()) ? lockBadge : QString();
    if (isCatalog()) {
        if (dbGetCatalogLocked(itemID()))
            return lockBadge;
        return ask<Volumes>()->mountedPath(itemID()).isNull() ? QString() : onlineBadge;
    }
    const RealItem real(*this);
    if (!real.isItem())
        return {};
    // The setting is tested first, so the volume isn't looked up when people don't want the mark.
    if (Prefs::markOnline.get() && isOnlineNow())
        return onlineBadge;
    if (real.attribute(ItemAttribute::Alias))
        return "AliasBadge";
    // Folders inside an archive are left out because iconOfFolder() already gives them this
    // picture as their main icon.
    return !isFolder() && fileIsInsideArchive() ? archiveIcon : QString();
}
