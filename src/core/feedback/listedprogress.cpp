/*
 * Passes the reports of a Progress on to the row that multiprogress keeps under `m_id`. The object
 * holds nothing but this ID, and the row's data is protected by the mutex there, so the working
 * thread can report while the main thread shows the row or stops it.
 */
#include "core/feedback/listedprogress.h"

#include "core/feedback/multiprogress.h"

static quint32 addRow(const ProgressLook &look, ListedProgress::Pause pause)
{
    quint32 id = 0;
    multiProgressCreate(look.title, look.caption, look.stopButton, look.total, &id);
    multiProgressSetCanPause(id, pause == ListedProgress::Pause::Possible);
    return id;
}

ListedProgress::ListedProgress(const ProgressLook &look, Pause pause)
    : m_id(addRow(look, pause))
{
}

void ListedProgress::remove()
{
    // From now on the ID finds no row: reports change nothing, isCancelled() returns true, and the
    // second call from the destructor has no effect.
    multiProgressRemoveProgress(m_id);
}

bool ListedProgress::isCancelled() const
{
    return multiProgressUserDidCancel(m_id);
}

void ListedProgress::cancel()
{
    multiProgressStopProgress(m_id);
}

void ListedProgress::setDone(quint64 done)
{
    bool cancelled = false;
    // On a thread other than the main thread, this blocks while the row is paused. The flag isn't
    // needed, since the work asks isCancelled().
    multiProgressSetProgressAmount(m_id, &cancelled, done);
}

void ListedProgress::setTotal(quint64 total)
{
    multiProgressSetProgressMax(m_id, total);
}

void ListedProgress::setIndeterminate(bool indeterminate)
{
    multiProgressSetProgressIndeternimate(m_id, indeterminate);
}

void ListedProgress::setCaption(const QString &caption)
{
    multiProgressSetPromptForce(m_id, caption);
}

void ListedProgress::setPicture(const QImage &picture)
{
    multiProgressSetImage(m_id, picture);
}

void ListedProgress::setPictureData(const QByteArray &data)
{
    multiProgressSetImageFromData(m_id, data);
}

void ListedProgress::hidePictureAndNumber()
{
    multiProgressShowHidePreview(m_id, false);
    multiProgressShowNumberField(m_id, false);
}

void ListedProgress::setBar(quint64 done, quint64 total)
{
    // Leaves the maximum that setDone() checks against as it is.
    multiProgressSetBarOnlyMax(m_id, total);
    multiProgressSetBarOnlyValue(m_id, done);
}

void ListedProgress::setNumber(quint64 number)
{
    multiProgressSetBarOnlyNumberString(m_id, number);
}

void ListedProgress::showItemName(const QString &name, Shown shown)
{
    // Without AtOnce, a name that follows too soon after another is dropped, not shown later.
    if (name.isEmpty())
        multiProgressClearSubPrompt(m_id);
    else if (shown == Shown::AtOnce)
        multiProgressSetSubPromptForce(m_id, name);
    else
        multiProgressSetSubPrompt(m_id, name);
}
