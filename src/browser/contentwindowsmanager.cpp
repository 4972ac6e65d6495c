/*
 * Keeps one window per root and carries the list of roots over to the next start. Windows are held
 * weakly, so one that is deleted elsewhere leaves a null entry, which openWindows() passes over
 * along with hidden windows. At quit, the persistent IDs of the open roots go into a preference,
 * from which reloadOpenWindows() opens them again through openOrShowContentWindowForItem().
 */
#include "browser/contentwindowsmanager.h"

#include "browser/contentwindowcontroller.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QMenuBar>

static const Pref<QStringList> rootsAtQuit{"cntntWinPersIDList"};

VXContentWindowsManager::VXContentWindowsManager(ItemWindowCalls calls)
    : m_calls(std::move(calls))
{
    Notifications::center().observe(Notify::Quitting, this, [this] { appWillQuit(); });
}

VXContentWindowsManager::~VXContentWindowsManager()
{
    for (const QPointer<VXContentWindowController> &window : m_windows)
        delete window;
}

QList<VXContentWindowController *> VXContentWindowsManager::openWindows()
{
    QList<VXContentWindowController *> open;
    for (const QPointer<VXContentWindowController> &window : m_windows) {
        if (window && !window->isHidden())
            open.append(window);
    }
    return open;
}

void VXContentWindowsManager::openOrShowContentWindowForItem(const ItemRef &item)
{
    for (VXContentWindowController *window : openWindows()) {
        if (window->rootItem()->sameItem(*item))
            return window->showWindow();
    }
    auto *window = new VXContentWindowController(item, m_calls);
    if (makeMenuBar)
        window->setMenuBar(makeMenuBar());
    // Entries of deleted windows are cleared out here, so the list doesn't grow with each window
    // that was ever opened.
    m_windows.removeAll(nullptr);
    m_windows.append(window);
    window->showWindow();
}

void VXContentWindowsManager::reloadOpenWindows()
{
    if (std::exchange(m_wasReloaded, true))
        return;
    for (const QString &id : rootsAtQuit.get()) {
        const ItemRef root = VextalItem::itemWithPersistentID(id);
        if (root && root->canExpand()) // after another computer's update, the ID may belong to a file
            openOrShowContentWindowForItem(root);
    }
}

void VXContentWindowsManager::appWillQuit()
{
    // Saving now would replace the saved roots with whatever is open at the moment.
    if (!m_wasReloaded) // the windows of the last run haven't been reopened yet
        return;
    QStringList roots;
    for (const VXContentWindowController *window : openWindows()) {
        window->saveWindowMetrics();
        // A root without a persistent ID couldn't be looked up at the next start, so it's left
        // out.
        if (const QString id = window->rootItem()->persistentID(); !id.isEmpty())
            roots.append(id);
    }
    rootsAtQuit.set(roots);
}
