/*
 * Applies an edit to the items it was typed for, even if they are busy at the moment. write()
 * tries at once; if an item is being updated, a copy of the edit joins a list shared by all
 * EditedItems, and a timer tries again every half second until the list is empty. The list has no
 * lock, so use it from one thread.
 */
#include "controls/dialogs/editeditems.h"

#include "catalog/items/realitem.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/displays/transparentnotification.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"

#include <QApplication>

// In the order in which it was typed. Each answers whether it has been written.
static QList<std::function<bool()>> &waitingEdits()
{
    static QList<std::function<bool()>> edits;
    return edits;
}

static void writeLater()
{
    constexpr double secondsBetweenLooks = 0.5;
    static std::unique_ptr<QObject> waiting;
    waiting = std::make_unique<QObject>();
    RunLoop::after(secondsBetweenLooks, waiting.get(), [] {
        EditedItems::writeWhatWaits();
        if (!waitingEdits().isEmpty())
            writeLater();
    });
}

EditedItems::EditedItems(const ItemList &items)
    : m_items(items)
    , m_remembered(items)
{
}

bool EditedItems::areBeingUpdated() const
{
    return std::ranges::any_of(m_items, [](const ItemRef &item) {
        const RealItem real(*item);
        return real.isItem() && real.isBeingUpdated();
    });
}

// Keeps the positions, with null for an item that is gone: of three items without the second,
// missing() finds index 1 and names it.
ItemList EditedItems::now() const
{
    ItemList items = m_remembered.find();
    for (qsizetype i = 0; i < items.size(); ++i) {
        if (items[i] && sameToken(items[i]->realToken(), m_items[i]->realToken()))
            items[i] = m_items[i]; // which may be a hit or belong to an album
    }
    return items;
}

QString EditedItems::missing() const
{
    const qsizetype gone = now().indexOf(nullptr);
    return gone < 0 ? QString() : m_remembered.name(gone);
}

void EditedItems::write(const Write &write) const
{
    writeWhatWaits(); // or an older edit of the same value would come later
    if (tryToWrite(write))
        return;
    constexpr double secondsToRead = 4;
    if (QWidget *window = QApplication::activeWindow())
        TavTransparentNotification::showTransparentNotification(
            Text::SavedAfterUpdate(), window, secondsToRead);
    waitingEdits().append([edited = *this, write] { return edited.tryToWrite(write); });
    writeLater();
}

bool EditedItems::tryToWrite(const Write &write) const
{
    // One busy item holds back the edit for all of them. Only this case returns false; if every
    // item is gone, the edit is dropped after the message instead of being tried forever.
    if (areBeingUpdated())
        return false;
    if (const QString gone = missing(); !gone.isNull())
        displayMessage(Text::EditedItemIsGone(gone));
    ItemList items = now();
    items.removeAll(nullptr);
    if (!items.isEmpty())
        write(items);
    return true;
}

void EditedItems::writeWhatWaits()
{
    // Takes the edits out first, because the loop appends to the shared list. If only the second
    // of three is still busy, it alone remains.
    const auto edits = std::exchange(waitingEdits(), {});
    for (const std::function<bool()> &edit : edits) {
        if (!edit())
            waitingEdits().append(edit);
    }
}
