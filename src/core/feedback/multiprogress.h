#pragma once

#include "core/feedback/progressstate.h"
#include "core/text/textid.h"

#include <QByteArray>
#include <QList>

// The implementation of ListedProgress. Use that class instead of these functions.
//
// This is the progress of work that runs in the background. Any thread can call these functions, with or
// without a window: they store what there is to show, and Notify::ProgressChanged tells the windows that show
// it.
//
// Every multiProgressCreate() needs one multiProgressRemoveProgress() when the work ends, even if it was
// stopped. Work on the main thread handles pending events while it reports, so that people see its progress
// and can stop it.
//
// Unless noted otherwise, a function returns 0, or -1 if no work has that ID. IDs are never 0.
qint32 multiProgressCreate(const QString &title, TextID prompt, TextID buttonText, quint64 maximum,
    quint32 *progressID); // the prompt is optional; maximum 0: unknown
qint32 multiProgressRemoveProgress(quint32 progressID);

// Fast enough to be called for every item. Waits while people have paused the work.
qint32 multiProgressSetProgressAmount(quint32 progressID, bool *cancelled, quint64 amount);
bool multiProgressUserDidCancel(quint32 progressID); // also true if no work has this ID

qint32 multiProgressSetProgressMax(quint32 progressID, quint64 maximum);
qint32 multiProgressSetProgressIndeternimate(quint32 progressID, bool indeterminate);
qint32 multiProgressSetCanPause(quint32 progressID, bool canPause); // only for work off the main thread
qint32 multiProgressSetHasOwnWindow(quint32 progressID, bool has);
qint32 multiProgressShowNumberField(quint32 progressID, bool show);

// For work whose bar and number count different things, such as bytes and files.
qint32 multiProgressSetBarOnlyMax(quint32 progressID, quint64 maximum);
qint32 multiProgressSetBarOnlyValue(quint32 progressID, quint64 value);
qint32 multiProgressSetBarOnlyNumberString(quint32 progressID, quint64 number);

// Texts that follow each other too quickly to be read are skipped, except by the "Force" functions.
qint32 multiProgressSetPrompt(quint32 progressID, const QString &text);
qint32 multiProgressSetPromptForce(quint32 progressID, const QString &text);
qint32 multiProgressSetSubPrompt(quint32 progressID, const QString &text);
qint32 multiProgressSetSubPromptForce(quint32 progressID, const QString &text);
qint32 multiProgressClearSubPrompt(quint32 progressID);

qint32 multiProgressShowHidePreview(quint32 progressID, bool show);
qint32 multiProgressSetImage(quint32 progressID, const QImage &image);
// Takes an encoded picture, such as JPEG data. At most one a second is decoded.
qint32 multiProgressSetImageFromData(quint32 progressID, const QByteArray &data);

// For code that shows or stops the work.
int multiProgressGetProcessCount();
QList<ProgressState> multiProgressStates(); // oldest first
qint32 multiProgressStopProgress(quint32 progressID);
qint32 multiProgressSetPaused(quint32 progressID, bool paused);
