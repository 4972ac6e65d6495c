#pragma once

#include "core/feedback/progressstate.h"
#include "core/text/textid.h"

#include <QByteArray>
#include <QList>

// What stands behind ListedProgress, which is what work uses.
//
// The progress of work that runs beside people's other work. Any thread may call these functions, with or
// without a window: they keep what there is to see, and Notify::ProgressChanged tells whoever shows it.
//
// Every multiProgressCreate() is matched by one multiProgressRemoveProgress() when the work ends, stopped or
// not. Work on the main thread handles pending events while it reports, so that people see it and can stop
// it.
//
// Unless it says otherwise, a function answers 0, or -1 when there is no work of that ID. IDs are never
// 0.
qint32 multiProgressCreate(const QString &title, TextID prompt, TextID buttonText, quint64 maximum,
    quint32 *progressID); // the prompt may be none; maximum 0: unknown
qint32 multiProgressRemoveProgress(quint32 progressID);

// Fit to be called for every item. Waits while people have paused the work.
qint32 multiProgressSetProgressAmount(quint32 progressID, bool *cancelled, quint64 amount);
bool multiProgressUserDidCancel(quint32 progressID); // also when there is no such work

qint32 multiProgressSetProgressMax(quint32 progressID, quint64 maximum);
qint32 multiProgressSetProgressIndeternimate(quint32 progressID, bool indeterminate);
qint32 multiProgressSetCanPause(quint32 progressID, bool canPause); // not for work on the main thread
qint32 multiProgressSetHasOwnWindow(quint32 progressID, bool has);
qint32 multiProgressShowNumberField(quint32 progressID, bool show);

// For work whose bar and number tell different things, such as bytes and files.
qint32 multiProgressSetBarOnlyMax(quint32 progressID, quint64 maximum);
qint32 multiProgressSetBarOnlyValue(quint32 progressID, quint64 value);
qint32 multiProgressSetBarOnlyNumberString(quint32 progressID, quint64 number);

// Texts that follow each other too quickly to be read are dropped, except with "Force".
qint32 multiProgressSetPrompt(quint32 progressID, const QString &text);
qint32 multiProgressSetPromptForce(quint32 progressID, const QString &text);
qint32 multiProgressSetSubPrompt(quint32 progressID, const QString &text);
qint32 multiProgressSetSubPromptForce(quint32 progressID, const QString &text);
qint32 multiProgressClearSubPrompt(quint32 progressID);

qint32 multiProgressShowHidePreview(quint32 progressID, bool show);
qint32 multiProgressSetImage(quint32 progressID, const QImage &image);
// An encoded picture; at most one a second is decoded.
qint32 multiProgressSetImageFromData(quint32 progressID, const QByteArray &data);

// For whoever shows the work, or stands in for people in front of it.
int multiProgressGetProcessCount();
QList<ProgressState> multiProgressStates(); // oldest first
qint32 multiProgressStopProgress(quint32 progressID);
qint32 multiProgressSetPaused(quint32 progressID, bool paused);
