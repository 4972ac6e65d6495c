#include "typing/storededits.h"

#include "catalog/storage/catalogfolders.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "typing/editkind.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDateTime>
#include <QDir>

// This doesn't call VXCoreDatabase::databasePath(), which asks people for a missing folder before their text
// is written.
static QString nameOfUnsavedEdits()
{
    const QByteArray path = CatalogFolders::singleton().databasePath().toUtf8();
    const QByteArray name = QCryptographicHash::hash(path, QCryptographicHash::Sha1).toHex();
    return "Unsaved Edits " + name;
}

QString fileOfUnsavedEdits()
{
    static const QString start = QString::number(QDateTime::currentMSecsSinceEpoch());
    return tavLogAppSupportFolderPath() + '/' + nameOfUnsavedEdits() + ' ' + start;
}

QStringList filesOfEarlierRuns()
{
    const QDir folder(tavLogAppSupportFolderPath());
    QStringList files;
    for (const QString &file : folder.entryList({nameOfUnsavedEdits() + '*'}, QDir::Files, QDir::Name))
        files << folder.filePath(file);
    files.removeOne(fileOfUnsavedEdits());
    return files;
}

// A QDataStream of Qt 6.0: for each edit the name of its kind, the items and what was typed. The last value
// of the items is a list of what they said before. Older versions ignore that list, and didn't write it.
static constexpr auto formatOfUnsavedEdits = QDataStream::Qt_6_0;

Result saveEdits(const QString &path, const QList<StoredEdit> &edits)
{
    if (edits.isEmpty())
        return feFileExists(path) ? feDeleteFileAtPath(path) : Result(Result::Ok);
    QByteArray content;
    QDataStream stream(&content, QIODevice::WriteOnly);
    stream.setVersion(formatOfUnsavedEdits);
    for (const StoredEdit &edit : edits)
        stream << edit.kind << edit.items + QVariantList{edit.before} << edit.typed;
    return feSaveFile(path, content);
}

Result loadEdits(const QString &path, QList<StoredEdit> *edits)
{
    QByteArray content;
    const Result error = feLoadFile(path, &content);
    QDataStream stream(content);
    stream.setVersion(formatOfUnsavedEdits);
    while (!error && !stream.atEnd()) {
        StoredEdit edit;
        stream >> edit.kind >> edit.items >> edit.typed;
        if (stream.status() != QDataStream::Ok || !EditKind::named(edit.kind))
            return Result::Failed; // the file stays
        if (!edit.items.isEmpty() && edit.items.last().typeId() == QMetaType::QStringList)
            edit.before = edit.items.takeLast().toStringList();
        edits->append(edit);
    }
    return error;
}
