/*
 * Chooses the kind of archive from a file's name and the settings, without looking into the file.
 * One table holds the log label, the switch in the settings and the suffixes of each kind, and
 * both the search by name and the search for a label go through it.
 */
#include "cataloging/update/archivekinds.h"

#include "cataloging/update/scansource.h"
#include "core/files/fileengine.h"

namespace {
struct ArchiveFormat {
    ArchiveKind kind;
    const char *logLabel;
    bool catSettingsBlock::*isWanted;
    QByteArrayList suffixes; // also found in upper case
};

const ArchiveFormat archiveFormats[] = {
    {ArchiveKind::Tar, "TAR Archive:", &catSettingsBlock::tarArchives,
        {"tar", "tar.gz", "tgz", "tar.bz2", "tbz", "tbz2", "tar.xz", "txz", "tar.zst", "tzst", "tar.lz",
            "tar.lzma", "tar.Z"}},
    {ArchiveKind::Zip, "ZIP Archive:", &catSettingsBlock::zipArchives, {"zip", "cbz", "ipa", "jar"}},
    {ArchiveKind::Rar, "RAR Archive:", &catSettingsBlock::rarArchives, {"rar", "cbr"}},
    {ArchiveKind::StuffItX, "StuffIt Deluxe:", &catSettingsBlock::stuffItArchives, {"sitx"}},
    {ArchiveKind::StuffIt, "StuffIt Archive:", &catSettingsBlock::stuffItArchives, {"sit"}},
    {ArchiveKind::DiskImage, "Mounting DMG:", &catSettingsBlock::diskImages,
        {"dmg", "img", "sparseimage", "sparsebundle", "iso", "cdr"}},
};

// The suffix must follow a dot: for "a.tar.gz" and "tar.gz", that dot is at 8 - 6 - 1 = 1. The
// position is negative if the name is too short, so it is tested before name[dot] is read.
bool hasSuffix(QByteArrayView name, const QByteArray &suffix)
{
    const qsizetype dot = name.size() - suffix.size() - 1;
    return dot >= 0 && name[dot] == '.' && (name.endsWith(suffix) || name.endsWith(suffix.toUpper()));
}
}

ArchiveKind caIsArchiveFile(QByteArrayView name, const ScanSource &source)
{
    // The table lists these suffixes unconditionally, so they have to be turned away before the
    // search.
    if ((!source.settings.jarIsZip && hasSuffix(name, "jar"))
        || (!source.opensCdrImages && hasSuffix(name, "cdr")))
        return ArchiveKind::None;
    const auto isOfName = [name](const QByteArray &suffix) { return hasSuffix(name, suffix); };
    for (const ArchiveFormat &format : archiveFormats) {
        // The database comes last, so that only names with a wanted suffix are converted and
        // looked up.
        if (source.settings.*format.isWanted && std::ranges::any_of(format.suffixes, isOfName)
            && !source.database.dbSettingsIgnoreMetadataFileName(fileNameText(name.toByteArray())))
            return format.kind;
    }
    return ArchiveKind::None;
}

bool isSparseBundleName(QByteArrayView name)
{
    return name.endsWith(".sparsebundle") || name.endsWith(".SPARSEBUNDLE");
}

// None has no row in the table, so it must not be passed here.
const char *archiveLogLabel(ArchiveKind kind)
{
    return std::ranges::find(archiveFormats, kind, &ArchiveFormat::kind)->logLabel;
}
