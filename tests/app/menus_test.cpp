/*
 * Builds menus inside the test process and checks their titles, shortcuts and effects, along with
 * the keys that are announced to the whole program. titles() turns a menu into one line of text,
 * which most checks here compare, and it also makes the menu fill itself as if it were opened. The
 * menu tests depend on lifetimes: commands are offered only while their rows exist, and a script
 * has to report its failure even after its menu is gone.
 */
#include "app/application.h"
#include "app/mainmenu.h"
#include "app/scriptsmenu.h"
#include "app/shell/helpcommands.h"
#include "app/tools.h"
#include "browser/mainwindowcontroller.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemmenus.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "mediatools/windows/imagecapture.h"
#include "session.h"
#include "support/alertanswers.h"

#include <QDir>
#include <QKeyEvent>
#include <gtest/gtest.h>

static std::string titles(QMenu &menu)
{
    // Some menus fill themselves only when they are about to show, so without this signal their
    // actions would be missing or old.
    Q_EMIT menu.aboutToShow();
    QStringList list;
    // A separator has no text and appears as two bars in a row; a submenu follows its title in
    // brackets, as in "Files(Save|Keep)".
    for (const QAction *item : menu.actions())
        list << (item->menu() ? item->text() + '(' + titles(*item->menu()).c_str() + ')' : item->text());
    return list.join('|').toStdString();
}

static void addScript(const QString &name, const QByteArray &text, bool executable = true)
{
    const QString path = VXAppleScriptMenu::scriptsFolderPath() + '/' + name;
    // The name may contain a folder, such as "Tools/R&D", which has to exist before the file is
    // saved.
    QDir().mkpath(QFileInfo(path).path());
    ASSERT_EQ(feSaveFile(path, text), 0);
    if (executable)
        QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
}

TEST(MainMenu, EveryItemHasACommandAndKeysOfItsOwn)
{
    // Items named here are excused from having an offered command. A new menu item needs either a
    // command or an entry in this list.
    const QStringList ofProgramFieldsOrLists = {"undo", "redo", "cut", "paste", "newCatalogFromDiskAction",
        "newCatalogFromFolderAction", "showMainWindow", "showRunningTasks", "performClose", "terminate",
        "doImportCatalogs", "imageCapture", "ingestFolder", "openTavMoreFinderInfo", "selectAllDuplicates",
        "openCatalogServerGUI"};
    // These objects and offers come before the check because the commands of the items are looked
    // up among what they offer.
    Tools tools;
    const VXMainWindowController window;
    QObject program;
    offerHelpCommands(&program);
    offerIngestCommands(&program);
    offerFindSimilarPhotos(&program);
    const MainMenu bar;
    tools.windows().addTo(bar.windowMenu());
    // Shortcuts must be unique in the whole bar, while the underlined letters below matter only
    // within one open menu and therefore start afresh for each.
    QSet<QKeySequence> shortcuts;
    for (const QAction *top : bar.actions()) {
        QSet<QKeySequence> letters;
        for (const QAction *item : top->menu()->actions()) {
            SCOPED_TRACE(item->text().toStdString());
            // Separators and items without a command have an empty name and pass.
            const QString command = item->objectName();
            EXPECT_TRUE(command.isEmpty() || Commands::isOffered(command)
                || ofProgramFieldsOrLists.contains(command));
            // Runs the same check twice: the shortcut against the set for the bar, the letter
            // against the set for this menu.
            for (const auto &[keys, taken] :
                {std::pair(item->shortcut(), &shortcuts), {QKeySequence::mnemonic(item->text()), &letters}}) {
                EXPECT_TRUE(keys.isEmpty() || !taken->contains(keys));
                taken->insert(keys);
            }
        }
    }
    // Keeps the test from passing on a bar that is empty or has lost its shortcuts.
    EXPECT_GT(shortcuts.size(), 20);
}

TEST(MainMenu, ToolsBringTheirRowsAndSubmenusToTheBarAndTheContextMenu)
{
    // Static, so that the functions below can use it without capturing anything.
    static QList<int> given;
    const auto always = [](const ItemRequest &) { return true; };
    const auto never = [](const ItemRequest &) { return false; };
    const auto note = [](const ItemRequest &request) { given << request.tag; };
    // Makes the title from the tag: the row with tag 2 reads "**".
    const auto stars = [](const ItemRequest &request, CommandState &state) {
        state.title = QString(request.tag, '*');
    };
    const MenuPlace shared(Text::Files);
    // Both tools name the same submenu "Files", where their rows must end up together. The tags 1
    // and 2 turn "rate" into a submenu with one row for each.
    const ItemCommand oneTool[] = {
        {.name = "save",
            .title = Text::Save,
            .place = shared,
            .applies = always,
            .run = note,
            .shortcut = "F7"},
        {"rate", Text::Rating, MenuPart::Tools, always, note, nullptr, stars, {1, 2}},
    };
    // The 1 puts "Add" into a later group of the submenu, which is why a separator precedes it in
    // the bar.
    const ItemCommand otherTool[] = {{"keep", Text::Keep, shared, always, note},
        {"add", Text::Add, MenuPlace(Text::Files, 1), never, note}};
    {
        // The commands are known as long as these objects live. The block ends their life, and the
        // last check of the test sees that "save" is gone.
        const ItemCommandRows rows[] = {{oneTool}, {otherTool}};
        VXMainWindowController window;
        window.show();
        const MainMenu bar;
        QMenu context;
        fillContextMenu(&context, {});
        // "Add" does not apply, so the context menu drops it together with its separator. The bar
        // keeps it, but disabled.
        EXPECT_EQ(titles(context), "Files(Save|Keep)|Rating(*|**)||&New Catalog Folder");
        // The menu is reached through a known item in it, so the test does not depend on its
        // position in the bar.
        const std::string inBar =
            titles(*qobject_cast<QMenu *>(bar.findChild<QAction *>("renameItem")->parent()));
        EXPECT_NE(inBar.find("||Files(Save|Keep||Add)|Rating(*|**)||"), std::string::npos) << inBar;
        EXPECT_EQ(bar.findChild<QAction *>("save")->shortcut(), QKeySequence("F7"));
        EXPECT_EQ(bar.enabledItem("Add", "Item"), nullptr);
        QAction *twoStars = bar.enabledItem("**", "Item");
        ASSERT_TRUE(twoStars);
        twoStars->trigger();
        EXPECT_EQ(std::exchange(given, {}), QList{2});
    }
    EXPECT_EQ(itemCommandNamed("save"), nullptr);
}

TEST(ScriptsMenu, ListsWhatCanBeRunAndNeverBringsBackWhatPeopleDeleted)
{
    VXAppleScriptMenu first;
    // The folder is deleted only after a first menu was made, so whatever that one put there must
    // not return with the second.
    QDir(VXAppleScriptMenu::scriptsFolderPath()).removeRecursively();
    VXAppleScriptMenu menu;
    EXPECT_EQ(titles(menu), "Open Scripts Folder");

    // Numbers sort by value, so "b 9" comes before "b 10". Endings are dropped, the hidden file is
    // left out, and the ampersand is doubled so that it shows as itself.
    for (const char *name : {"b 10.sh", "b 9.py", "Tools/R&D", ".hidden.sh"})
        addScript(name, {});
    // Without the right to execute, notes.txt is not listed, but A.applescript is. Report.scptd is
    // a folder and still counts as a single script.
    for (const char *name : {"A.applescript", "notes.txt", "Report.scptd/inside"})
        addScript(name, {}, false);
    EXPECT_EQ(titles(menu), "Open Scripts Folder||A|b 9|b 10|Report|Tools(R&&D)");
}

TEST(ScriptsMenu, SaysWhatWentWrongAlsoIfItsWindowWasClosed)
{
    QStringList alerts;
    const Installed<AlertAnswers> answers(
        [&](const Alert &alert) { return int(alerts.emplace_back(alert.message).size()); });
    // The third value is part of the expected complaint; none means that no alert may come. The
    // first name would do something else if a shell interpreted it, and exit code 128 counts as
    // cancelled by the person.
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"1 good; $(x).sh", "#!/bin/sh\ntrue", nullptr}, {"2 cancelled.sh", "#!/bin/sh\nexit 128", nullptr},
        {"3 bad.sh", "#!/bin/sh\necho no luck >&2; exit 1", "no luck"},
        {"4 silent.sh", "#!/bin/sh\nexit 3", "exit code 3"},
        {"5 windows.sh", "#!/bin/sh\r\ntrue\r\n", "Windows line endings"},
        {"6 headless.sh", "true", "first line"}, {"7 foreign.scpt", "", "cannot be compiled"}};
    for (const auto &[name, text, complaint] : cases) {
        auto menu = std::make_unique<VXAppleScriptMenu>();
        // Empties the folder after the menu was made, so that the added script is the last and
        // only one in the list.
        QDir(VXAppleScriptMenu::scriptsFolderPath()).removeRecursively();
        addScript(name, text);
        // Called to fill the menu; the text is not needed.
        titles(*menu);
        alerts.clear();
        menu->actions().last()->trigger();
        // The menu goes while its script may still be running, and the alert must come all the
        // same.
        menu.reset();
        EXPECT_TRUE(eventually([] { return !qApp->findChild<QProcess *>(); }));
        EXPECT_EQ(alerts.size(), complaint ? 1 : 0) << name;
        // A missing complaint becomes an empty text, which every text contains; for those cases
        // the count above is the real check.
        EXPECT_TRUE(alerts.join("").contains(complaint)) << name;
    }
}

TEST(Keys, ThreeAreAnnounced)
{
    QObject observer;
    QString heard;
    // The name is captured by value because the list it comes from is gone when the key arrives.
    for (const NotificationName &name :
        std::initializer_list<NotificationName>{Notify::TabKeyHit, Notify::CommandPlus, Notify::CommandMinus})
        Notifications::center().observe({name}, &observer, [&, name] { heard += name.text; });
    // Tab is announced but not taken, whereas plus and minus with Ctrl are both. Plain minus and
    // Ctrl with Tab stay unannounced.
    const std::tuple<Qt::Key, Qt::KeyboardModifier, const char *, bool> cases[] = {
        {Qt::Key_Tab, Qt::NoModifier, "tabKeyHit", false}, {Qt::Key_Tab, Qt::ControlModifier, "", false},
        {Qt::Key_Minus, Qt::ControlModifier, "cmdMinus", true}, {Qt::Key_Minus, Qt::NoModifier, "", false},
        {Qt::Key_Plus, Qt::ControlModifier, "cmdPlus", true}};
    for (const auto &[key, modifier, announced, taken] : cases) {
        heard.clear();
        EXPECT_EQ(announceKey(QKeyEvent(QEvent::KeyPress, key, modifier)), taken);
        EXPECT_EQ(heard.toStdString(), announced);
    }
}
