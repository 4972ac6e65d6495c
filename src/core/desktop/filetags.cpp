/*
 * Keeps a file's tags as one comma-separated text in an extended attribute and uses a Mac's list
 * while that attribute is absent. Reading goes through tagsOf() and writing through writeTags(),
 * which replaces the whole list. Adding or removing a tag is therefore a read followed by a write,
 * and the first such write copies the Mac's remaining tags into the own attribute, which counts
 * from then on.
 */
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "core/text/stringutils.h"
#include "platform/files/attributes.h"

#include <cerrno>

static const QByteArray tagsAttribute = "user.xdg.tags";
static const QString macTagsName = "com.apple.metadata:_kMDItemUserTags";
static const QString olderTagsName = "com.apple.metadata:kMDItemOMUserTags";

// A Mac adds a line break and the number of the tag's color to the name.
static QStringList namesOfMacTags(const QVariant &list)
{
    QStringList names;
    // "Red\n6" becomes "Red", and a tag without a line break stays as it is.
    for (const QString &tag : list.toStringList())
        names.append(tag.section('\n', 0, 0));
    names.removeAll(QString());
    return names;
}

static QVariant macValue(const QString &name, const QByteArray &path)
{
    const std::optional<QByteArray> bytes = platform::macAttribute(path, name.toUtf8());
    return bytes ? readPropertyList(*bytes) : QVariant();
}

static QStringList tagsOf(const QByteArray &path)
{
    const std::optional<QByteArray> own = platform::readAttribute(path, tagsAttribute);
    // An attribute that is present but empty doesn't get here: it means that there are no tags,
    // whatever the Mac's list says.
    if (!own)
        return namesOfMacTags(macValue(macTagsName, path));
    QStringList tags;
    for (const QString &tag : QString::fromUtf8(*own).split(','))
        tags.append(tag.trimmed());
    // Splitting an empty text gives one empty entry, which has to go for the list to be empty.
    tags.removeAll(QString());
    return tags;
}

static int writeTags(const QByteArray &path, QStringList tags)
{
    tags.removeAll(QString());
    // All tags are checked before anything is written, so a rejected list leaves the file as it
    // was.
    for (const QString &tag : tags) {
        if (tag.contains(','))
            return Result::CommaInTag;
    }
    // If the last tag is removed and the Mac's list still has "Red", an empty attribute must be
    // written, or "Red" would come back at the next read.
    const bool isRemoved = tags.isEmpty() && namesOfMacTags(macValue(macTagsName, path)).isEmpty();
    const int error = isRemoved // an empty list hides the Mac's tags
        ? platform::removeAttribute(path, tagsAttribute)
        : platform::writeAttribute(path, tagsAttribute, tags.join(',').toUtf8());
    // This error gets its own result because the file system doesn't support such attributes.
    return error == EOPNOTSUPP ? int(Result::CannotHoldTags) : desktopResult(error);
}

QString feCopyItemTags(const QString &path, bool includeOlder)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return {};
    QStringList tags = tagsOf(bytes);
    // The older tags are added even if the file has its own attribute.
    if (includeOlder)
        tags = arrayWithNoDuplicateStrings(tags + namesOfMacTags(macValue(olderTagsName, bytes)));
    return tags.isEmpty() ? QString() : tags.join('\r');
}

Result feWriteItemTags(const QString &path, const QString &tags)
{
    const QByteArray bytes = fileSystemPath(path);
    // An empty text splits into one empty tag, which writeTags() drops, so it deletes all tags.
    return bytes.isNull() ? int(Result::Failed) : writeTags(bytes, tags.split('\r'));
}

namespace KVFileManager {

QVariant valueForAttribute(const QString &name, const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (name.isEmpty() || bytes.isNull())
        return {};
    // The Mac's name for tags gives the tags in effect, which may come from the own attribute.
    // Other names give what the Mac stored.
    const QVariant value = name == macTagsName ? QVariant(tagsOf(bytes)) : macValue(name, bytes);
    // Strings are left out here, so an empty string is returned as it is, while an empty list or
    // dictionary becomes null.
    const bool isCollection = value.typeId() != QMetaType::QString && value.canConvert<QVariantList>();
    const bool isEmpty = (isCollection && value.toList().isEmpty())
        || (value.typeId() == QMetaType::QVariantMap && value.toMap().isEmpty());
    return isEmpty ? QVariant() : value;
}

Result appendFinderTags(const QStringList &tags, const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::FileNotFound;
    return writeTags(bytes, arrayWithNoDuplicateStrings(tagsOf(bytes) + tags));
}

Result writeFinderTags(const QStringList &tags, const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    return bytes.isNull() ? int(Result::FileNotFound) : writeTags(bytes, tags);
}

Result removeFinderTags(const QStringList &tags, const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::FileNotFound;
    QStringList left = tagsOf(bytes);
    if (left.isEmpty())
        return 0;
    // The rest is written even if no tag matched.
    left.removeIf([&](const QString &tag) { return tags.contains(tag); });
    return writeTags(bytes, left);
}
}
