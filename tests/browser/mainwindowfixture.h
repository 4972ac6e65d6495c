/*
 * Drives a complete main window with the clicks and keys a user would send, then lets tests
 * compare what it shows as plain strings. The constructor resets the preferences and starts both
 * engines before it opens the window, and the destructor closes the window before it stops them.
 * click() and press() end with settle(), but type() doesn't, so a test that types has to wait by
 * itself, for example with eventually().
 */
#pragma once

#include "browser/itemwindow/contentpane.h"
#include "browser/mainwindowcontroller.h"
#include "browser/quickfindfield.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "catalog/fixtures/samplelibrary.h"
#include "controls/maps/mapprefs.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/runloop.h"
#include "core/preferences/preferences.h"
#include "search/findengine.h"
#include "search/found/founditems.h"

#include <QTest>
#include <gtest/gtest.h>

// The real main window, active and with an empty library.
class MainWindowFixture : public testing::Test {
protected:
    MainWindowFixture()
    {
        VXPrefsManager::singleton().setupDefaults();
        Prefs::mapTileAddress.set({});
        initFoundItemsEngine();
        initFindEngine();
        openWindow();
        library = std::make_unique<SampleLibrary>();
        settle();
    }

    ~MainWindowFixture() override
    {
        // The window goes first, while both engines still run. The library is a member, so it
        // outlives this body.
        window.reset();
        disposeFindEngine();
        disposeFoundItemsEngine();
    }

    void openWindow()
    {
        // Without this the second window would be built while the first still exists, as an
        // assignment destroys the old one last.
        window.reset();
        window = std::make_unique<VXMainWindowController>();
        window->showWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(window.get()));
    }

    // One report can cause another in the next turn of the event loop.
    static void settle()
    {
        // At least 24 ms in all, enough for a short chain of reports. Slower work needs
        // eventually().
        for (int turn = 0; turn < 4; ++turn)
            QTest::qWait(6);
    }
    static bool eventually(const std::function<bool()> &isSo) { return QTest::qWaitFor(isSo, 60'000); }

    template <class Widget>
    Widget *find(const QString &accessibleName = {}) const
    {
        // The first match wins. A null name accepts any widget of the type, while an empty one
        // that isn't null would match only widgets without an accessible name.
        for (QWidget *widget : window->findChildren<QWidget *>()) {
            auto *found = dynamic_cast<Widget *>(widget);
            if (found && (accessibleName.isNull() || found->accessibleName() == accessibleName))
                return found;
        }
        // Throwing fails the test, so callers can use the result without a null check.
        throw std::runtime_error("the window has no such widget: " + accessibleName.toStdString());
    }

    // Clicks and keys go to the window, as the desktop sends them, so the focus moves and hidden controls
    // aren't hit.
    QPoint inWindow(const QWidget *widget, const QPoint &point) const
    {
        return widget->mapTo(window.get(), point);
    }
    void click(const QPoint &point, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(window->windowHandle(), Qt::LeftButton, keys, point);
        settle();
    }
    void clickButton(const QString &name)
    {
        const QWidget *button = find<QAbstractButton>(name);
        click(inWindow(button, button->rect().center()));
    }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(window->windowHandle(), key, modifiers);
        settle();
    }
    void type(const QByteArray &text)
    {
        for (const char letter : text)
            QTest::keyClick(window->windowHandle(), letter);
    }

    void show(const ItemRef &root)
    {
        // Reports still under way are handled first, so they can't disturb the new selection.
        settle();
        window->selectSourceItemFor(root, true);
        settle();
    }

    VextalViewControllerProtocol &view() const { return *window->theViewController(); }
    std::string shown() const
    {
        ItemList items;
        for (int index = 0; index < view().numItemsInView(); ++index)
            items << view().tavrolindItemAtIndex(index);
        return names(items);
    }
    static std::string names(const ItemList &items) { return namesOf(items).join(' ').toStdString(); }
    std::string selected() const { return names(window->contentSelection()); }
    std::string title() const { return find<ContentPane>()->title().toStdString(); }
    std::string emptyState() const { return find<ContentPane>()->emptyState().title.toStdString(); }

    std::unique_ptr<SampleLibrary> library;
    std::unique_ptr<VXMainWindowController> window;
};
