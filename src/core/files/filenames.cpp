/*
 * Makes and checks file names, and finds the sidecars of a file. A sidecar is named in one of two
 * ways: the short name replaces the file's extension and can be shared by several files, while the
 * appended name follows the whole file name. sidecarsThatFollow() collects what has to move along
 * with a file, and sidecarAfterRenaming() then derives the new name of each from the file's old
 * and new paths. Functions that find nothing return a null string, which their callers test for.
 */
#include "core/base/results.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/filesinfolder.h"
#include "core/files/sidecars.h"

#include <QRegularExpression>
#include <algorithm>
#include <filesystem>

// Returns a name that this volume accepts, with a number if it is taken.
static QString freeName(const QString &folder, const QString &base, const QString &ending)
{
    const QString wanted = feAcceptedPath(folder + '/' + base + ending);
    // If "IMG.jpg" is taken, "IMG 1.jpg" and then "IMG 2.jpg" are tried. Each attempt starts from
    // `wanted`, so the numbers don't pile up. The position is counted from the end, which relies
    // on feAcceptedPath() leaving the length of the ending as it is.
    QString path = wanted;
    for (int n = 1; feFileExists(path); ++n)
        path = QString(wanted).insert(wanted.size() - ending.size(), ' ' + QString::number(n));
    return path.sliced(folder.size() + 1);
}

QString feGetUniqueFileName(const QString &folder, const QString &base, const QString &extension)
{
    // Callers may give the extension with or without its period. An empty one adds no period.
    const bool complete = extension.isEmpty() || extension.startsWith('.');
    return freeName(folder, base, complete ? extension : '.' + extension);
}

QString feGetUniqueFolderName(const QString &folder, const QString &name)
{
    return freeName(folder, name, {});
}

int feCheckFileNameRef(QString &name)
{
    // The name ends at the first null character. If nothing is left, the function fails, and so
    // front() and back() below always have a character.
    name.truncate(name.indexOf(QChar(0)) < 0 ? name.size() : name.indexOf(QChar(0)));
    if (name.isEmpty())
        return Result::Failed;
    // Each character is replaced by exactly one other, so the length stays the same: "a/b:c?"
    // becomes "a-b;c-".
    for (QChar &c : name) {
        if (QStringView(u"\"*/<>?\\|").contains(c))
            c = '-';
        else if (c == ':')
            c = ';';
    }
    // A period in front would hide the file. For "..", this line gives "-." and the next check
    // "--".
    if (name.front() == '.')
        name.front() = '-';
    if (name.back() == '.' || name.back() == ' ')
        name.back() = '-';
    return 0;
}

template <typename Text>
static qsizetype startOfExtension(Text path)
{
    const qsizetype name = path.lastIndexOf('/') + 1;
    const qsizetype point = path.lastIndexOf('.');
    // The period must come after the first character of the name. In "/a/b.c", it is at 4 and the
    // name at 3, so the result is 4. In "/a/.b" it begins the name, and in "/a.b/c" it belongs to
    // a folder, so both give the length of the path.
    return point > name ? point : path.size();
}

qsizetype extensionStart(QStringView path)
{
    return startOfExtension(path);
}

qsizetype extensionStart(QByteArrayView path)
{
    return startOfExtension(path);
}

QString feCreateSidecarFilePath(const QString &path, const QString &extension)
{
    return path.first(extensionStart(path)) + '.' + extension;
}

// On disks that ignore case, such as exFAT, the system may still find photo.XMP for a second after photo.xmp
// was renamed, but their folder doesn't list it.
static bool isThere(const QString &sidecar, const QString &extension)
{
    // The given spelling of the extension is accepted as soon as the file is found. The upper-case
    // one must also be in the folder's list, which is compared with exact case.
    return feFileExists(sidecar)
        && (sidecar.endsWith(extension)
            || FilesInFolder::singleton().beginningWith(sidecar).contains(sidecar));
}

// Finds a sidecar whose name contains the whole file name ("IMG_1.CR2.xmp"), so it can't belong to another
// file.
static QString appendedSidecar(const QString &path, const QString &extension)
{
    for (const QString &spelling : {extension, extension.toUpper()}) {
        if (const QString sidecar = path + '.' + spelling; isThere(sidecar, extension))
            return sidecar;
    }
    return {};
}

// Finds a sidecar that other files can share ("IMG_1.xmp").
static QString shortSidecar(const QString &path, const QString &extension, bool checkOwnership)
{
    for (const QString &spelling : {extension, extension.toUpper()}) {
        const QString sidecar = feCreateSidecarFilePath(path, spelling);
        // Ownership is asked for last, and only for a sidecar that is really there.
        if (isThere(sidecar, extension) && (!checkOwnership || ask<Sidecars>()->belongsTo(sidecar, path)))
            return sidecar;
    }
    return {};
}

QString feCopySidecarPath(const QString &path, const QString &extension, bool checkOwnership)
{
    // These sidecars only exist with the whole file name, so the short name isn't tried and
    // ownership needs no check.
    if (extension.compare("phos", Qt::CaseInsensitive) == 0) {
        const QString appended = path + '.' + extension;
        return feFileExists(appended) ? appended : QString();
    }
    // The short name wins here. The appended one is looked for only if there is no short one that
    // may be used.
    const QString sidecar = shortSidecar(path, extension, checkOwnership);
    return sidecar.isNull() ? appendedSidecar(path, extension) : sidecar;
}

static constexpr const char *extensionsWithValues[] = {"vtag", "phos", "xmp"};
// Other programs keep their edits of photo.cr2 in photo.cr2.dop (DxO PhotoLab), photo.cr2.pp3 (RawTherapee,
// which also describes exported pictures) or photo.cr2.arp (ART) ...
static constexpr const char *extensionsOfEdits[] = {"dop", "pp3", "out.pp3", "arp"};
// ... or in photo.aae (Apple), photo.acr (Adobe) or photo.on1 (ON1).
static constexpr const char *extensionsOfSharedEdits[] = {"aae", "acr", "on1"};

bool isSidecar(QByteArrayView name)
{
    const auto isEnd = [&](QByteArrayView extension) {
        const qsizetype point = name.size() - extension.size() - 1;
        // Something must stand before the period: for ".xmp", `point` is 0, so it isn't a sidecar.
        // Comparing the whole end also handles extensions with a period inside, such as "out.pp3".
        return point > 0 && name[point] == '.'
            && name.sliced(point + 1).compare(extension, Qt::CaseInsensitive) == 0;
    };
    return std::ranges::any_of(extensionsWithValues, isEnd) || std::ranges::any_of(extensionsOfEdits, isEnd)
        || std::ranges::any_of(extensionsOfSharedEdits, isEnd);
}

QStringList sidecarsWithValues(const QString &path)
{
    QStringList sidecars;
    for (const QString extension : extensionsWithValues) {
        if (extension != u"phos") // these always have the whole name
            sidecars << shortSidecar(path, extension, extension == u"xmp");
        sidecars << appendedSidecar(path, extension); // if there are two, readers use this one
    }
    // If `path` is itself a sidecar such as "a.xmp", its short name for "xmp" is the same path. It
    // must not become its own sidecar.
    sidecars.removeIf([&](const QString &sidecar) { return sidecar.isNull() || sidecar == path; });
    // For a file without an extension, the short and the appended name are equal, so the same
    // sidecar is found twice.
    sidecars.removeDuplicates();
    return sidecars;
}

bool isOfDarktableDuplicate(const QString &sidecar, const QString &file)
{
    static const QRegularExpression number("^_[0-9]{2,4}$");
    const qsizetype stem = extensionStart(file);
    const QString end = file.sliced(stem) + ".xmp";
    // What is left between the stem and the end must be the number. For "IMG_1.cr2" and
    // "IMG_1_02.cr2.xmp", that is 16 - 5 - 8 = 3 characters, "_02". The length is checked first,
    // because sliced() can't take a negative one.
    const qsizetype length = sidecar.size() - stem - end.size();
    return length > 0 && sidecar.startsWith(QStringView(file).first(stem)) && sidecar.endsWith(end)
        && number.match(sidecar.sliced(stem, length)).hasMatch();
}

static QStringList sidecarsOfDarktableDuplicates(const QString &path)
{
    if (!ask<Sidecars>()->mayHaveOne(path))
        return {};
    QStringList sidecars = FilesInFolder::singleton().beginningWith(path.first(extensionStart(path)) + '_');
    sidecars.removeIf([&](const QString &sidecar) {
        // If "IMG_1_02.cr2" exists, "IMG_1_02.cr2.xmp" is the sidecar of that file and not of a
        // duplicate of "IMG_1.cr2".
        return !isOfDarktableDuplicate(sidecar, path) || feFileExists(sidecar.first(extensionStart(sidecar)));
    });
    return sidecars;
}

QString companionOfMac(const QString &path)
{
    // Without a slash, lastIndexOf() gives -1, so the prefix goes to the very beginning.
    return QString(path).insert(path.lastIndexOf('/') + 1, "._");
}

QStringList sidecarsThatFollow(const QString &path)
{
    QStringList sidecars = sidecarsWithValues(path) + sidecarsOfDarktableDuplicates(path);
    for (const QString extension : extensionsOfEdits)
        sidecars << appendedSidecar(path, extension);
    // "photo.aae" could belong to photo.jpg or photo.heic, so the short name is taken only if the
    // sidecar belongs to this file.
    for (const QString extension : extensionsOfSharedEdits)
        sidecars << shortSidecar(path, extension, true) << appendedSidecar(path, extension);
    if (const QString companion = companionOfMac(path); feFileExists(companion))
        sidecars << companion;
    sidecars.removeIf([&](const QString &sidecar) { return sidecar.isNull() || sidecar == path; });
    return sidecars;
}

QString sidecarAfterRenaming(const QString &sidecar, const QString &file, const QString &renamed)
{
    // The companion's name begins with "._" and not with the file's stem, so the calculation below
    // wouldn't fit it.
    if (sidecar == companionOfMac(file))
        return companionOfMac(renamed);
    const qsizetype stem = extensionStart(file), newStem = extensionStart(renamed);
    QString end = sidecar.sliced(stem); // such as ".xmp", ".jpg.xmp" or "_01.jpg.xmp"
    // If a.jpg becomes b.png, "a_01.jpg.xmp" has the end "_01.jpg.xmp", which turns into
    // "_01.png.xmp", and the result is "b_01.png.xmp". The end of "a.xmp" doesn't contain ".jpg.",
    // so it stays and gives "b.xmp". The sidecar must begin with the file's path up to its
    // extension.
    end.replace(file.sliced(stem) + '.', renamed.sliced(newStem) + '.');
    return renamed.first(newStem) + end;
}

// Calls `take` with the names of regular files, in the file system's order, until it returns true.
static QString findFile(const QString &folder, const std::function<bool(const QString &name)> &take)
{
    namespace fs = std::filesystem;
    std::error_code error;
    fs::directory_iterator item(fileSystemPath(folder).constData(), error);
    for (; !error && item != fs::directory_iterator(); item.increment(error)) {
        const QString name = fileNameText(item->path().filename().c_str());
        // Links are passed over, even those to regular files, because symlink_status() doesn't
        // follow them.
        if (fs::is_regular_file(item->symlink_status(error)) && take(name))
            return name;
    }
    return {};
}

QString feGetFirstFilePathInFolderWithSuffix(const QString &folder, const QString &extension)
{
    const QString name = findFile(folder, [&](const QString &name) {
        // `extension` has no period, and case matters: "jpg" doesn't find "photo.JPG".
        return extensionStart(name) < name.size() && name.sliced(extensionStart(name) + 1) == extension;
    });
    return name.isNull() ? QString() : folder + '/' + name;
}

QString feGetNthFileNameFromFolder(const QString &folder, int n)
{
    // Counts from 1. If `n` is 0 or less, or larger than the number of files, the result is null.
    return findFile(folder, [&n](const QString &) { return --n == 0; });
}
