#include "catalog/versions/copiedfiles.h"

#include "core/files/backupnames.h"
#include "core/files/fileengine.h"

#include <algorithm>
#include <ranges>

// Photos of a camera that doesn't compress them have the same size, so their pictures count, too.
std::vector<ComparedItem> copiesOf(const ComparedItem &file)
{
    std::vector<ComparedItem> found = file.otherVersion().withFactsOf(file);
    std::erase_if(found, [&](const ComparedItem &copy) {
        return haveDifferentDates(file.shot(), copy.shot())
            || (file.thumbnail() && copy.thumbnail() && !hasSameThumbnail(file, copy));
    });
    return found;
}

bool isCopiedPhoto(const ComparedItem &file)
{
    constexpr int most = 1000; // limits the time for thousands of files with the same size
    const Shot own = file.shot();
    ComparedVersion &others = file.otherVersion();
    return own.captured
        && std::ranges::any_of(
            others.ofSize(file->size()) | std::views::take(most), [&](const ComparedVersion::Entry &entry) {
                const ComparedItem other = others.item(entry.item);
                return own.hasDateOf(other.shot()) && showTheSame(file, other);
            });
}

bool isRenamedCopy(const ComparedItem &file)
{
    const std::vector<ComparedItem> copies = copiesOf(file);
    const auto isRestored = [&, name = file.name()](const ComparedItem &copy) {
        return copy.name() == name || areFileAndBackup(copy.name(), name)
            || copy.thumbnail() != file.thumbnail(); // scans can share their size and date
    };
    return file->size() > 0 && !copies.empty() && std::ranges::none_of(copies, isRestored);
}

bool isBackupOf(const ComparedItem &copy, const ComparedItem &file, const ComparedItem &edited)
{
    const auto endOf = [](const QByteArray &name) { return name.sliced(extensionStart(name)).toLower(); };
    const bool isSameKind = endOf(edited.name()) == endOf(file.name())
        || file.shot().hasKindOf(edited.shot()); // "photo.jpeg" may have become "photo.jpg"
    return isSameKind // unlike a raw photo and its JPEG
        && (isNamedAfter(copy, file, edited)
            || (!hasSameContent(file, edited) && isBackupName(copy.name())
                && (file.shot().hasDateOf(edited.shot())
                    || (endOf(copy.name()) != endOf(file.name()) && showTheSame(file, edited)))));
}

bool isNamedAfter(const ComparedItem &backup, const ComparedItem &file, const ComparedItem &edited)
{
    return isNameOfBackup(backup.name(), file.name()) || isNameOfBackup(backup.name(), edited.name());
}
