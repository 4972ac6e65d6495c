/*
 * Copies the texts of a JSON sidecar into an item's details. The table links each key to its
 * detail; a key that the file lacks leaves the existing detail untouched.
 */
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "metadata/readers/readers.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

static QString textOf(const QJsonValue &value)
{
    // For a value that is no array, toArray() is empty and the loop does nothing. An array such as
    // ["a", "b"] becomes two lines.
    QStringList lines;
    for (const QJsonValue &line : value.toArray())
        lines.append(line.toVariant().toString());
    return value.isArray() ? lines.join(u'\n') : value.toVariant().toString();
}

void miReadVeridaneTaggerFile(const QString &path, ItemDetails &details)
{
    static constexpr struct {
        const char *key;
        quint16 detail;
    } table[] = {
        {"description", ItemDetail::SidecarDescription},
        {"speakers", ItemDetail::SidecarSpeakers},
        {"tags", ItemDetail::SidecarTags},
        {"transcription", ItemDetail::SidecarTranscription},
        {"author", ItemDetail::SidecarAuthor},
    };
    constexpr quint64 largestFile = 64 << 20;
    const qsizetype dot = path.lastIndexOf(u'.');
    QByteArray content;
    const QString own = path + ".vtag"; // another file of that name may use the shorter one
    const QString sidecar = feFileExists(own) ? own : path.left(dot) + ".vtag";
    // The last dot must belong to the file name. In "/a.b/song" it is at 2, before the slash at 4,
    // so nothing is read.
    if (dot <= path.lastIndexOf(u'/') || leadsElsewhere(sidecar)
        || feLoadFile(sidecar, &content, largestFile) != 0)
        return;
    QJsonParseError error;
    // If parsing fails, the object is empty: the error is logged and the loop below sets nothing.
    const QJsonObject object = QJsonDocument::fromJson(content, &error).object();
    if (error.error != QJsonParseError::NoError)
        TavLog("error " + error.errorString() + " in miReadVeridaneTaggerFile, trying to read " + path);
    for (const auto &row : table) {
        if (object.contains(QLatin1String(row.key)))
            details.setText(row.detail, textOf(object[QLatin1String(row.key)]));
    }
}
