#include "cataloging/update/archivekinds.h"

#include "cataloging/update/scansource.h"
#include "core/files/fileengine.h"

namespace {
struct ArchiveFormat {
    ArchiveKind kind;
    const char *logLabel;
    bool catSettingsBlock::*isWanted;
    QByteArrayList suffixes; // in lower or upper case
};

const ArchiveFormat archiveFormats[] = {
    {ArchiveKind::Tar, "TAR Archive:", &catSettingsBlock::tarArchives, {"tar", "tgz"}},
    {ArchiveKind::Zip, "ZIP Archive:", &catSettingsBlock::zipArchives, {"zip", "cbz", "ipa", "jar"}},
    {ArchiveKind::Rar, "RAR Archive:", &catSettingsBlock::rarArchives, {"rar", "cbr"}},
    {ArchiveKind::StuffItX, "StuffIt Deluxe:", &catSettingsBlock::stuffItArchives, {"sitx"}},
    {ArchiveKind::StuffIt, "StuffIt Archive:", &catSettingsBlock::stuffItArchives, {"sit"}},
    {ArchiveKind::DiskImage, "Mounting DMG:", &catSettingsBlock::diskImages,
        {"dmg", "img", "sparseimage", "sparsebundle", "iso", "cdr"}},
};
}

ArchiveKind caIsArchiveFile(QByteArrayView name, const ScanSource &source)
{
    const qsizetype dot = name.lastIndexOf('.');
    const QByteArray written = name.sliced(dot + 1).toByteArray(), suffix = written.toLower();
    if (dot < 0 || (suffix == "jar" && !source.settings.jarIsZip)
        || (suffix == "cdr" && !source.opensCdrImages))
        return ArchiveKind::None;
    for (const ArchiveFormat &format : archiveFormats) {
        if (source.settings.*format.isWanted && format.suffixes.contains(suffix)
            && (written == suffix || written == suffix.toUpper())
            && !source.database.dbSettingsIgnoreMetadataFileName(fileNameText(name.toByteArray())))
            return format.kind;
    }
    return ArchiveKind::None;
}

bool isSparseBundleName(QByteArrayView name)
{
    return name.endsWith(".sparsebundle") || name.endsWith(".SPARSEBUNDLE");
}

const char *archiveLogLabel(ArchiveKind kind)
{
    return std::ranges::find(archiveFormats, kind, &ArchiveFormat::kind)->logLabel;
}
