/*
 * Builds one message about files with lost texts, either as notes for people or as a line for the
 * log, ending both times with the same advice.
 */
#include "cataloging/folders/losttexts.h"

#include "cataloging/folders/folders.texts.h"
#include "core/feedback/filenotes.h"

void tellLostTexts(const QStringList &files)
{
    QList<FileNote> notes;
    for (const QString &file : files)
        notes << FileNote{file};
    tellAboutFiles(notes, Text::FileLostTexts, Text::FilesLostTexts, Text::CatalogKeepsTexts());
}

QString lostTextsForLog(const QStringList &files)
{
    // One file is named in the sentence itself. Otherwise the number comes first, then the names.
    const QString message = files.size() == 1 ? Text::FileLostTexts(files.first())
                                              : Text::FilesLostTexts(files.size()) + ' ' + files.join(", ");
    return message + ' ' + Text::CatalogKeepsTexts();
}
