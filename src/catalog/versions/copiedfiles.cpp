#include "catalog/versions/copiedfiles.h"
#include "core/files/fileengine.h"

#include <algorithm>
#include <ranges>

// Photos of a camera that doesn't compress them have the same size, so their pictures count, too. So do the
// titles and the sound of songs.
std::vector<ComparedItem> copiesOf(const ComparedItem &file)
{
    std::vector<ComparedItem> found = file.otherVersion().withFactsOf(file);
    std::erase_if(found, [own = file.shot()](const ComparedItem &copy) {
        const Shot other = copy.shot();
        return haveDifferentDates(own, other)
            || (own.thumbnail && other.thumbnail && !own.hasThumbnailOf(other))
            || (own.sound && own.title != other.title) || !own.hasContentOf(other);
    });
    return found;
}

bool hasCopy(const ComparedItem &file)
{
    return !copiesOf(file).empty();
}

bool isRenamedCopy(const ComparedItem &file)
{
    const std::vector<ComparedItem> found = copiesOf(file);
    return file->size() > 0 && !found.empty()
        && std::ranges::none_of(found, [&](const ComparedItem &copy) { return copy.name() == file.name(); });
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
                return own.hasDateOf(other.shot()) && certainlyShowTheSame(file, other);
            });
}

// Whether programs add this to the names of backups.
static bool isAddedToBackups(const QByteArray &ending)
{
    return !ending.isEmpty() && QByteArrayView("._-~ (").contains(ending.front())
        && (ending.size() < 2 || ending[1] < '0' || ending[1] > '9');
}

QByteArray nameInBackup(const QByteArray &backup, const QByteArray &extension)
{
    const qsizetype end = backup.lastIndexOf(extension) + extension.size();
    return !extension.isEmpty() && end > extension.size() && isAddedToBackups(backup.sliced(end))
        ? backup.first(end)
        : QByteArray();
}

bool isBackupOf(const ComparedItem &copy, const ComparedItem &file, const ComparedItem &edited)
{
    const auto extensionOf = [](const QByteArray &name) { return name.sliced(extensionStart(name)); };
    const QByteArray extension = extensionOf(edited.name());
    const bool isSameKind = extension.compare(extensionOf(file.name()), Qt::CaseInsensitive) == 0
        || file.shot().hasKindOf(edited.shot()); // "photo.jpeg" may have become "photo.jpg"
    if (!isSameKind) // such as a raw photo and its JPEG
        return false;
    return isNamedAfter(copy, file, edited)
        || (!hasSameContent(file, edited) && !nameInBackup(copy.name(), extension).isEmpty());
}

bool isNamedAfter(const ComparedItem &backup, const ComparedItem &file, const ComparedItem &edited)
{
    return isNameOfBackup(backup.name(), file.name()) || isNameOfBackup(backup.name(), edited.name());
}

bool isNameOfBackup(const QByteArray &backup, const QByteArray &name)
{
    const QByteArray stem = name.first(extensionStart(name));
    return !name.startsWith(backup) && backup.startsWith(stem)
        && isAddedToBackups(backup.sliced(stem.size()));
}

bool areUnrelatedNames(const QByteArray &a, const QByteArray &b)
{
    return a != b && !isNameOfBackup(a, b) && !isNameOfBackup(b, a);
}

bool mayBeBackup(const ComparedItem &moved, const ComparedItem &file)
{
    return mayBeNameOfBackup(moved.name(), file.name());
}

bool mayBeNameOfBackup(const QByteArray &moved, const QByteArray &name)
{
    const QByteArray now = moved.toLower(), before = name.toLower();
    return now.contains("original") || now.contains("backup")
        || now.contains(before.first(extensionStart(before)));
}
