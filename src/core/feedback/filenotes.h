#pragma once

#include "core/text/textid.h"

#include <QList>

// What people should know about one of many files, such as why a command left it out.
struct FileNote {
    QString name;
    QString text = {}; // if empty, the message says everything
};

// Shows one message about all of them after the work, and nothing if there are none. Use this for files that
// were left out or are incomplete, so that nobody takes the result for complete. `aboutOne` has a placeholder
// for the name, `aboutSeveral` for the number of files. `details` holds for all of them.
void tellAboutFiles(
    const QList<FileNote> &notes, TextID aboutOne, TextID aboutSeveral, const QString &details = {});
