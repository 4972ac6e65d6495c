#include "platform/filelayer.h"
#include "platform/files.h"
#include "platform/hangingservers.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>
#include <QUrl>
#include <cerrno>

namespace platform {

// For a link, Qt looks for the Trash on the target's disk, and fails if that's another disk or if the target
// is gone.
static int moveLinkToTrash(const QByteArray &path, const QDir &trash, QByteArray *inTrash)
{
    const QFileInfo link(QString::fromUtf8(path));
    if (!trash.mkpath("files") || !trash.mkpath("info"))
        return EACCES;
    QString name = link.fileName();
    QByteArray note;
    int file, error = EEXIST;
    for (int n = 2; error == EEXIST; ++n) {
        note = trash.filePath("info/" + name + ".trashinfo").toUtf8();
        error = createFile(note, 0600, &file);
        if (error == EEXIST)
            name = link.fileName() + ' ' + QString::number(n);
    }
    if (error)
        return error;
    const QByteArray text = "[Trash Info]\nPath=" + QUrl::toPercentEncoding(link.absoluteFilePath(), "/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString("yyyy-MM-ddThh:mm:ss").toUtf8() + '\n';
    error = writeAt(file, 0, text.constData(), text.size());
    fileLayer().close(file);
    *inTrash = trash.filePath("files/" + name).toUtf8();
    if (!error)
        error = renameNoReplace(path, *inTrash);
    if (error)
        fileLayer().remove(note.constData());
    return error == EXDEV ? EACCES : error;
}

// The file in which the Trash stores an item's old path.
static QString noteOf(const QString &inTrash)
{
    const QFileInfo item(inTrash);
    return item.path() + "/../info/" + item.fileName() + ".trashinfo";
}

// Some versions of Qt don't encode the old path, so file managers can't put back a file such as "50%
// off.jpg".
static void encodeOldPath(const QString &path, const QString &inTrash)
{
    static const QRegularExpression form(
        "\nPath=(.+)\nDeletionDate=", QRegularExpression::DotMatchesEverythingOption);
    const QString note = noteOf(inTrash);
    QFile file(note);
    QString text = file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    const QRegularExpressionMatch old = form.match(text);
    const QString encoded = QUrl::toPercentEncoding(old.captured(1), "/");
    QSaveFile changed(note);
    if (!old.hasMatch() || encoded == old.captured(1) || !path.endsWith(old.captured(1))
        || !changed.open(QFile::WriteOnly))
        return;
    text.replace(old.capturedStart(1), old.capturedLength(1), encoded);
    changed.write(text.toUtf8());
    changed.commit();
}

int moveToTrash(const QByteArray &path, QByteArray *inTrash)
{
    FileId item;
    if (const int error = fileId(path, &item))
        return error;
    if (!mayChange(path))
        return errno;
    // Without this folder, Qt would use the current folder as the Trash.
    const QDir trash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash");
    if (!trash.mkpath("."))
        return EACCES;
    QByteArray unused;
    QByteArray *place = inTrash ? inTrash : &unused;
    if (item.isLink())
        return moveLinkToTrash(path, trash, place);
    const QString moved = QString::fromUtf8(path);
    QString movedTo;
    if (!QFile::moveToTrash(moved, &movedTo))
        return EACCES;
    encodeOldPath(moved, movedTo);
    *place = movedTo.toUtf8();
    return 0;
}

int putBackFromTrash(const QByteArray &inTrash, const QByteArray &path)
{
    if (const int error = renameNoReplace(inTrash, path))
        return error;
    QFile::remove(noteOf(QString::fromUtf8(inTrash)));
    return 0;
}
}
