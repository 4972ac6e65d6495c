/*
 * Keeps the list of background work, one record per row, which any thread may change by its ID.
 * The setters hand a small function to change(), which finds the record, applies the function
 * under the mutex and tells watchers after unlocking. Watchers then take copies with
 * multiProgressStates(). Frequent reports are thinned out by time. A paused worker sleeps in
 * multiProgressSetProgressAmount() until its row is continued, stopped or removed.
 */
#include "core/feedback/multiprogress.h"

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/formats/imagedata.h"
#include "core/values/dates.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <vector>

using Clock = std::chrono::steady_clock;

// At 60 ticks a second, these are about 167 and 133 milliseconds.
static constexpr quint64 ticksBetweenNumbers = 10, ticksBetweenTexts = 8; // 1/60 s
static constexpr auto timeBetweenPreviews = std::chrono::seconds(1);
static constexpr int previewSize = 256; // twice the displayed size, for high-resolution screens

namespace {
struct Work {
    ProgressState state;
    // Can differ from `state.maximum`, which the functions for the bar alone change too.
    // showAmount() compares amounts with this one.
    quint64 maximum = 0; // as the work has set it; 0 after it was reached
    quint64 numberTick = 0, textTick = 0; // when people last saw a change
    std::optional<Clock::time_point> previewTime;
};

enum class Shown {
    Nothing, // nothing changed
    Soon,
    Now, // even if the main thread is busy and doesn't return to its event loop
};

std::mutex mutex; // protects everything below; never locked while observers are called
std::condition_variable pauseEnded;
std::vector<Work> works;
// Counts up and is never set back when rows go, so a thread that still reports to a removed row
// doesn't hit a newer one.
quint32 lastID = 137;

// True while a call of tellRowWatchers() is waiting for the main thread. It is atomic because
// show() uses it without the mutex.
std::atomic<bool> willTell = false;
}

static Work *multiProgressFindRecord(quint32 progressID) // call this with the mutex locked
{
    // The pointer holds only while the mutex stays locked, because adding or erasing a record can
    // move the others.
    const auto found = std::find_if(
        works.begin(), works.end(), [=](const Work &work) { return work.state.id == progressID; });
    return found == works.end() ? nullptr : &*found;
}

static void tellRowWatchers()
{
    // Cleared before the post: a change made while watchers are reading then queues another call.
    // Cleared afterwards, that change could stay unseen.
    willTell = false;
    Notifications::center().post(Notify::ProgressChanged);
}

static void show(Shown shown)
{
    if (shown == Shown::Nothing)
        return;
    if (!RunLoop::isMainThread()) {
        // exchange() returns the old value, so of a hundred changes before the main thread gets
        // there, just the first queues a call.
        if (!willTell.exchange(true)) // once for all changes until then
            RunLoop::onMain(tellRowWatchers, false);
        return;
    }
    tellRowWatchers();
    if (shown == Shown::Now)
        RunLoop::runFor(0);
}

// Calls `change`, which returns how soon people should see the result.
template <typename Change>
static qint32 change(quint32 progressID, Change change)
{
    Shown shown = Shown::Nothing;
    {
        std::lock_guard lock(mutex);
        Work *work = multiProgressFindRecord(progressID);
        // The work may outlive its row. Then `change` isn't called, and variables it would have
        // set keep their values.
        if (!work)
            return Result::Failed;
        shown = change(*work);
    }
    // Must come after the lock is released: watchers call multiProgressStates(), which locks the
    // same mutex, and a std::mutex can't be locked twice by one thread.
    show(shown);
    return Result::Ok;
}

// Changes the bar or the number, unless the work was stopped.
template <typename Change>
static qint32 changeNumbers(quint32 progressID, Change changeState)
{
    return change(progressID, [&](Work &work) {
        // The row of stopped work keeps its last numbers while the thread is still finishing.
        if (work.state.isCancelled)
            return Shown::Nothing;
        changeState(work);
        // Also holds back the next amount from showAmount() for a moment, so that it doesn't
        // replace this change right away.
        work.numberTick = KVTickCount();
        return Shown::Now;
    });
}

static void setMaximum(Work &work, quint64 maximum)
{
    work.maximum = maximum;
    work.state.maximum = maximum;
    // A maximum of 0 means that the total is unknown.
    work.state.isIndeterminate = maximum == 0;
}

qint32 multiProgressCreate(
    const QString &title, TextID prompt, TextID buttonText, quint64 maximum, quint32 *progressID)
{
    Work work;
    work.state.title = title;
    if (prompt)
        work.state.prompt = prompt();
    work.state.buttonText = buttonText();
    setMaximum(work, maximum);
    {
        std::lock_guard lock(mutex);
        work.state.id = ++lastID;
        *progressID = work.state.id;
        works.push_back(std::move(work));
    }
    show(Shown::Soon);
    return Result::Ok;
}

qint32 multiProgressRemoveProgress(quint32 progressID)
{
    {
        std::lock_guard lock(mutex);
        if (std::erase_if(works, [=](const Work &work) { return work.state.id == progressID; }) == 0)
            return Result::Failed;
    }
    // Wakes a worker that is paused on this row; it finds the record gone and returns.
    pauseEnded.notify_all();
    show(Shown::Soon);
    return Result::Ok;
}

static Shown showAmount(Work &work, quint64 amount)
{
    Shown shown = Shown::Nothing;
    // With a maximum of 100, the amount 100 already makes the bar indeterminate. The maximum is 0
    // from then on, so this happens once until a new one is set. It comes before the time check,
    // so it isn't skipped for a report that arrives too early.
    if (work.maximum > 0 && amount >= work.maximum) { // there is more to do than expected
        setMaximum(work, 0);
        shown = Shown::Now;
    }
    // An amount that comes too early is dropped, not stored. The row catches up with the next
    // report that is late enough.
    if (work.state.isCancelled || KVTickCount() - work.numberTick <= ticksBetweenNumbers)
        return shown;
    work.state.showAmount(amount);
    work.numberTick = KVTickCount();
    return Shown::Now;
}

static void waitWhilePaused(quint32 progressID, bool *cancelled)
{
    std::unique_lock lock(mutex);
    const Work *work = nullptr;
    // Waiting releases the mutex, so that the main thread can change the row meanwhile. The record
    // is looked up again at each wake-up, because it may have moved or gone while the mutex was
    // free.
    pauseEnded.wait(lock, [&] {
        work = multiProgressFindRecord(progressID);
        return !work || !work->state.isPaused;
    });
    if (work)
        *cancelled = work->state.isCancelled;
}

qint32 multiProgressSetProgressAmount(quint32 progressID, bool *cancelled, quint64 amount)
{
    bool isPaused = false;
    // Copies the flags out while the mutex is locked; afterwards the record can't be touched any
    // more.
    const qint32 result = change(progressID, [&](Work &work) {
        const Shown shown = showAmount(work, amount);
        *cancelled = work.state.isCancelled;
        isPaused = work.state.isPaused;
        return shown;
    });
    // The main thread must not wait, because it has to handle the button that continues the work.
    if (result == Result::Ok && isPaused && !RunLoop::isMainThread())
        waitWhilePaused(progressID, cancelled);
    return result;
}

bool multiProgressUserDidCancel(quint32 progressID)
{
    std::lock_guard lock(mutex);
    const Work *work = multiProgressFindRecord(progressID);
    // A missing row counts as canceled, so that work whose row was removed comes to an end.
    return !work || work->state.isCancelled;
}

qint32 multiProgressSetProgressMax(quint32 progressID, quint64 maximum)
{
    return changeNumbers(progressID, [=](Work &work) {
        setMaximum(work, maximum);
        // Brings the number back even if multiProgressShowNumberField() has hidden it.
        work.state.isNumberShown = true;
    });
}

qint32 multiProgressSetProgressIndeternimate(quint32 progressID, bool indeterminate)
{
    // The maximum stays, so the bar can be switched back without setting it again.
    return changeNumbers(progressID, [=](Work &work) { work.state.isIndeterminate = indeterminate; });
}

qint32 multiProgressSetCanPause(quint32 progressID, bool canPause)
{
    return change(progressID, [=](Work &work) {
        work.state.canPause = canPause;
        return Shown::Soon;
    });
}

qint32 multiProgressSetHasOwnWindow(quint32 progressID, bool has)
{
    return change(progressID, [=](Work &work) {
        work.state.hasOwnWindow = has;
        return Shown::Soon;
    });
}

qint32 multiProgressShowNumberField(quint32 progressID, bool show)
{
    return change(progressID, [=](Work &work) {
        work.state.isNumberShown = show;
        return Shown::Soon;
    });
}

qint32 multiProgressSetBarOnlyMax(quint32 progressID, quint64 maximum)
{
    return changeNumbers(progressID, [=](Work &work) {
        // Leaves `work.maximum` alone. If the bar counts 5000 bytes and the work has set a maximum
        // of 20 files, showAmount() still compares with 20.
        work.state.maximum = maximum;
        work.state.isIndeterminate = false;
    });
}

qint32 multiProgressSetBarOnlyValue(quint32 progressID, quint64 value)
{
    return changeNumbers(progressID, [=](Work &work) { work.state.moveBar(value); });
}

qint32 multiProgressSetBarOnlyNumberString(quint32 progressID, quint64 number)
{
    return changeNumbers(progressID, [=](Work &work) {
        work.state.number = number;
        // The number given here counts up, so it must not be taken for what is left.
        work.state.isNumberRest = false;
        work.state.isNumberShown = true;
    });
}

static qint32 setText(quint32 progressID, QString ProgressState::*field, const QString &text, Shown shown)
{
    return change(progressID, [&](Work &work) {
        const quint64 now = KVTickCount();
        // Both texts share one time stamp: a new prompt also suppresses an item name that follows
        // within 8 ticks, and the other way round. The suppressed text is lost, so use the Force
        // functions for one that has to appear.
        if (now - work.textTick <= ticksBetweenTexts)
            return Shown::Nothing;
        work.state.*field = text;
        work.textTick = now;
        return shown;
    });
}

qint32 multiProgressSetPrompt(quint32 progressID, const QString &text)
{
    return setText(progressID, &ProgressState::prompt, text, Shown::Now);
}

qint32 multiProgressSetPromptForce(quint32 progressID, const QString &text)
{
    // Doesn't touch `textTick`, so a forced prompt neither delays nor hastens the next item name.
    return change(progressID, [&](Work &work) {
        work.state.prompt = text;
        return Shown::Now;
    });
}

qint32 multiProgressSetSubPrompt(quint32 progressID, const QString &text)
{
    return setText(progressID, &ProgressState::subPrompt, text, Shown::Soon);
}

qint32 multiProgressSetSubPromptForce(quint32 progressID, const QString &text)
{
    return change(progressID, [&](Work &work) {
        work.state.subPrompt = text;
        work.textTick = 0; // so that the next text appears at once
        return Shown::Soon;
    });
}

qint32 multiProgressClearSubPrompt(quint32 progressID)
{
    return change(progressID, [](Work &work) {
        // Avoids telling the watchers when there is nothing to clear.
        if (work.state.subPrompt.isEmpty())
            return Shown::Nothing;
        work.state.subPrompt.clear();
        work.textTick = 0;
        return Shown::Soon;
    });
}

qint32 multiProgressShowHidePreview(quint32 progressID, bool show)
{
    return change(progressID, [=](Work &work) {
        work.state.isPreviewShown = show;
        return Shown::Soon;
    });
}

qint32 multiProgressSetImage(quint32 progressID, const QImage &image)
{
    return change(progressID, [&](Work &work) {
        work.state.preview = image;
        return Shown::Soon;
    });
}

qint32 multiProgressSetImageFromData(quint32 progressID, const QByteArray &data)
{
    bool isTimeForIt = false;
    // Takes the turn under the mutex before decoding, so that two threads don't both decode a
    // preview for the same second. Data that turns out to be unreadable uses up the turn as well.
    // If the row is gone, `isTimeForIt` stays false and the failure is returned.
    const qint32 result = change(progressID, [&](Work &work) {
        const Clock::time_point now = Clock::now();
        isTimeForIt = !work.previewTime || now - *work.previewTime > timeBetweenPreviews;
        if (isTimeForIt)
            work.previewTime = now;
        return Shown::Nothing;
    });
    if (!isTimeForIt)
        return result;
    // Decoding can take a while, so it happens without the mutex, which would hold up the other
    // rows.
    const QImage image = imageFromData(data, previewSize);
    return image.isNull() ? result : multiProgressSetImage(progressID, image);
}

int multiProgressGetProcessCount()
{
    std::lock_guard lock(mutex);
    return int(works.size());
}

QList<ProgressState> multiProgressStates()
{
    std::lock_guard lock(mutex);
    QList<ProgressState> states;
    // Hands out copies, so that watchers can draw them without the mutex while work goes on.
    for (const Work &work : works)
        states.append(work.state);
    return states;
}

qint32 multiProgressStopProgress(quint32 progressID)
{
    const qint32 result = change(progressID, [](Work &work) {
        work.state.isCancelled = true;
        // Ends a pause too. Otherwise the worker would go on sleeping in waitWhilePaused() and
        // never learn that it was stopped.
        work.state.isPaused = false;
        return Shown::Soon;
    });
    pauseEnded.notify_all();
    return result;
}

qint32 multiProgressSetPaused(quint32 progressID, bool paused)
{
    const qint32 result = change(progressID, [=](Work &work) {
        // A pause is accepted only if the row allows it and the work isn't stopped; otherwise the
        // row counts as running. Continuing works in any case.
        work.state.isPaused = paused && work.state.canPause && !work.state.isCancelled;
        return Shown::Soon;
    });
    // Also sent when a pause begins. A worker that is woken without reason checks its row and goes
    // back to sleep.
    pauseEnded.notify_all();
    return result;
}
