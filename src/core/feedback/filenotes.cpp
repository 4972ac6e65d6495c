/*
 * Turns a list of notes about files into a single message. One file is named in the message
 * itself; several are counted there and listed below it.
 */
#include "core/feedback/filenotes.h"

#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"

void tellAboutFiles(
    const QList<FileNote> &notes, TextID aboutOne, TextID aboutSeveral, const QString &details)
{
    constexpr qsizetype mostShown = 8;
    if (notes.isEmpty())
        return;
    QStringList lines;
    for (const FileNote &note : notes)
        lines << (note.text.isEmpty() ? note.name
                                      : note.name + ": " + QString(note.text).replace('\n', ", "));
    const bool isOne = notes.size() == 1;
    const QString message = isOne ? aboutOne(notes.first().name) : aboutSeveral(notes.size());
    // The log gets the full list before it is cut. Of 10 notes, 7 stay and the eighth line stands
    // for the other 3, so the line never speaks of just one file.
    if (notes.size() > mostShown) {
        TavForceLog(message + '\n' + lines.join('\n'));
        lines = lines.first(mostShown - 1) << Text::MoreFilesInLog(notes.size() - mostShown + 1);
    }
    QStringList information = isOne ? QStringList{notes.first().text} : lines;
    // The line break in front of the list leaves an empty line after `details`.
    if (!details.isEmpty())
        information = {details, isOne ? information.first() : '\n' + information.join('\n')};
    // Drops the empty text of a single note, which would leave a blank line.
    information.removeAll(QString());
    displayMessageAndInformation(message, information.join('\n'));
}
