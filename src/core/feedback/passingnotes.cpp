/*
 * Passes short notes from any thread to the PassingNotes hook on the main thread; the closure
 * keeps its own copy of the text.
 */
#include "core/feedback/passingnotes.h"

#include "core/base/runloop.h"

#include <QDir>

void tellInPassing(const QString &text)
{
    RunLoop::onMain([text] { ask<PassingNotes>()->tell(text); }, false);
}

void tellWhereFilesAre(qsizetype count, const QString &folder, TextID aboutOne, TextID aboutSeveral)
{
    const QString name = QDir(folder).dirName();
    if (count > 0)
        tellInPassing(count == 1 ? aboutOne(name) : aboutSeveral(count, name));
}
