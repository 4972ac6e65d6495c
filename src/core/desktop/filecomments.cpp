/*
 * Keeps a file's comment in an extended attribute of its own and falls back to the one from a Mac
 * if that attribute is absent. Writing leaves the Mac's attribute alone, so an own one that is
 * present but empty means that the comment was deleted. The quarantine mark, which the last
 * function removes, is an extended attribute too.
 */
#include "core/base/results.h"
#include "core/desktop/desktop.texts.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "platform/files/attributes.h"

#include <QFileInfo>
#include <cerrno>

static const QByteArray commentAttribute = "user.xdg.comment";

// The attribute is a string, or a dictionary with the string as "value".
static QString macComment(const QByteArray &path)
{
    const auto bytes = platform::macAttribute(path, "com.apple.metadata:kMDItemFinderComment");
    const QVariant value = bytes ? readPropertyList(*bytes) : QVariant();
    return value.typeId() == QMetaType::QVariantMap ? value.toMap().value("value").toString()
                                                    : value.toString();
}

QString feCopyFinderComment(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return {};
    const std::optional<QByteArray> own = platform::readAttribute(bytes, commentAttribute);
    const QString comment = own ? QString::fromUtf8(*own) : macComment(bytes);
    return comment.isEmpty() ? QString() : comment;
}

Result feWriteFinderComment(const QString &path, const QString &comment, bool showErrors)
{
    if (path.isEmpty())
        return Result::NoPath;
    const QByteArray bytes = fileSystemPath(path);
    // If the Mac's comment is "Draft" and people clear it, an empty attribute is written, and
    // feCopyFinderComment() then returns null. Without a Mac comment, removing the attribute gives
    // the same result.
    const bool isRemoved =
        comment.isEmpty() && macComment(bytes).isEmpty(); // an empty comment is only needed to hide the Mac's
    const int error = bytes.isNull() ? ENOENT
        : isRemoved                  ? platform::removeAttribute(bytes, commentAttribute)
                                     : platform::writeAttribute(bytes, commentAttribute, comment.toUtf8());
    if (error == 0 || !showErrors)
        return desktopResult(error);
    // The alert needs the system's own error number, so desktopResult() converts it just for the
    // return value.
    runAlert({qt_error_string(error), Text::ErrorWithNumber(error, QFileInfo(path).fileName()), {},
        AlertStyle::Critical});
    return desktopResult(error);
}

Result feClearQBitForExecutable(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoPath;
    const QByteArray mark = "user.com.apple.quarantine";
    // A file without the mark counts as cleared, so the result is 0.
    return platform::readAttribute(bytes, mark) ? platform::removeAttribute(bytes, mark) : 0;
}
