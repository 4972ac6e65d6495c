/*
 * Plays a user inside the program's own process: it triggers menu items, clicks buttons, types
 * keys and reads back the names in the content area. Most steps go through waitFor, which keeps
 * events running until a condition holds and ends the process if it never does, so callers have no
 * result to check. Alerts are answered by a handler that notes their messages in m_heard, where
 * hear looks for them. The answer to a folder panel has to be arranged with willChoose before the
 * command that opens the panel.
 */
#pragma once

#include "app/appdelegate.h"
#include "app/mainmenu.h"
#include "browser/mainwindowcontroller.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"

#include <QLineEdit>
#include <QTest>
#include <iostream>

// A user who works with the real program's menus, windows and keys.
class Person {
public:
    Person(AppDelegate &program, const QString &folder)
        : m_program(program)
        , m_folder(folder)
        , m_answers([this](const Alert &alert) {
            m_heard << alert.message;
            // indexOf gives -1 when there is no Quit button, and max turns that into 0, the first
            // button. With the buttons Cancel and Quit the answer is FirstButton + 1.
            const qsizetype quits = alert.buttons.indexOf("Quit");
            return AlertAnswer::FirstButton + int(std::max<qsizetype>(quits, 0));
        })
    {
    }

    void waitFor(const std::string &what, const std::function<bool()> &condition) const
    {
        constexpr int patience = 60'000; // the session that started this program waits twice as long
        if (QTest::qWaitFor(condition, patience))
            return;
        std::cerr << "waited in vain for: " << what << "; the window shows "
                  << shown().join(' ').toStdString() << std::endl;
        for (QWidget *seen : QApplication::topLevelWidgets()) {
            // Only the title's part before the first slash is used, since a slash would make the
            // file name point into a subfolder.
            if (seen->isVisible())
                seen->grab().save(path(seen->windowTitle().section('/', 0, 0) + ".png"));
        }
        // _Exit runs no destructors or exit handlers, so work that is stuck can't hold up the
        // failure code.
        std::_Exit(EXIT_FAILURE);
    }

    void choose(const QString &menu, const QString &title) const
    {
        waitFor((menu + " > " + title).toStdString(),
            [&] { return m_program.mainMenu().enabledItem(title, menu) != nullptr; });
        m_program.mainMenu().enabledItem(title, menu)->trigger();
    }
    void press(const QWidget &window, const QString &button) const
    {
        waitFor("the button " + button.toStdString(), [&] {
            const QAbstractButton *found = findControl(window, button);
            return found && found->isEnabled();
        });
        control(window, button).click();
    }
    void type(QLineEdit &field, const QString &text) const
    {
        field.clear();
        QTest::keyClicks(&field, text);
    }

    // If several visible windows have the type, the last one in the list is returned.
    template <typename Window>
    Window &toolWindow() const
    {
        Window *found = nullptr;
        waitFor("a window", [&] {
            for (QWidget *widget : QApplication::topLevelWidgets()) {
                if (auto *window = dynamic_cast<Window *>(widget); window && window->isVisible())
                    found = window;
            }
            return found != nullptr;
        });
        return *found;
    }
    VXMainWindowController &window() const { return m_program.mainWindow(); }
    // Reads the content area by selecting all of it, so an earlier selection is lost. The names
    // come back sorted, therefore the lists given to see and showCatalog must be sorted too.
    QStringList shown() const
    {
        window().selectAllContent();
        QStringList names;
        for (const ItemRef &item : window().contentSelection())
            names << item->name();
        names.sort();
        return names;
    }
    void see(const QStringList &names) const
    {
        waitFor("the files " + names.join(' ').toStdString(), [&] { return shown() == names; });
    }

    // Messages are kept, so an alert shown before this call counts as well.
    void hear(const QString &message) const
    {
        waitFor(message.toStdString(), [&] { return m_heard.contains(message); });
    }
    void showCatalog(const QString &name, const QStringList &files) const
    {
        // Selects again at each poll, because the catalog may not be in the list yet.
        waitFor("the catalog " + name.toStdString(), [&] {
            window().selectSourceItemByName(name);
            return shown() == files;
        });
        window().activateWindow();
        QWidget *library = window().sourceList()->actualView();
        if (!library->isVisible()) // the library is hidden on a small screen
            choose("View", "Library");
        waitFor("the focus", [&] {
            library->setFocus();
            return library->hasFocus();
        });
    }

    QString path(const QString &inside) const { return m_folder + '/' + inside; }
    void willChoose(const QString &folder) const // in the panel that opens next
    {
        // The lambda holds its own copy of the full path, as it runs only when the panel opens.
        // accept is called by name because QWidget has no such member.
        inNextDialog([folder = path(folder)](QWidget &panel) {
            panel.findChild<QLineEdit *>("fileNameEdit")->setText(folder);
            QMetaObject::invokeMethod(&panel, "accept");
        });
    }

private:
    AppDelegate &m_program;
    const QString m_folder;
    const Installed<AlertAnswers> m_answers;
    QStringList m_heard;
};

// Starts a command. In the middle of its work, quits the program or changes the database folder.
void interruptWork(
    Person &me, AppDelegate &program, const QString &work, const QString &way, int milliseconds);
