#include "inspector/editing/fieldmenus.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemwindows.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "inspector/fixtures/inspectedlibrary.h"
#include "inspector/sections/descriptions.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "support/dialogs.h"

#include <QMenu>
#include <QTest>
#include <gmock/gmock.h>

namespace {
struct FoundNames : ItemWindows {
    void runQuery(const findQueryRecord &query) override
    {
        // Clears the previous search's results first, so that names holds only what this query
        // found.
        dbFoundItemsDeleteAll();
        EXPECT_EQ(find(query, false), 0);
        names = namesOf(VextalItem::itemWithFoundSet(0)->subNodes());
    }
    QStringList names;
};

class FieldMenus : public InspectedLibrary {
protected:
    FieldMenus()
    {
        initFoundItemsEngine();
        initFindEngine();
    }
    ~FieldMenus() override
    {
        disposeFindEngine();
        disposeFoundItemsEngine();
    }

    // Runs all searches in a field's menu. They must find the field's own item, unless they look for others.
    int check(const QMenu &menu, const ItemRef &item)
    {
        int searches = 0;
        for (QAction *action : menu.actions()) {
            const QString title = action->text();
            if (!title.startsWith("Find "))
                continue;
            ++searches;
            // A marker rather than an empty list, because a search that finds nothing also leaves
            // names empty and must still end the wait below.
            window->names = {"no search"};
            // Titles ending in "..." open a dialog first. The click has to be arranged before the
            // trigger that opens it.
            if (title.endsWith("..."))
                inNextDialog([](const QWidget &dialog) { control(dialog, "Find").click(); });
            action->trigger(); // the search runs after the menu has closed
            EXPECT_TRUE(QTest::qWaitFor([&] { return window->names != QStringList("no search"); }, 30'000));
            const bool isForOthers = title.endsWith(" is empty") || title.contains(" is not '");
            EXPECT_EQ(window->names.contains(item->name()), !isForOthers) << title.toStdString();
        }
        return searches;
    }

    Installed<FoundNames> window;
};
}

TEST_F(FieldMenus, EachSearchFindsWhatItSays)
{
    QStringList rowsWithSearches;
    for (const char *name : {"photo.jpg", "song.mp3", "clip.mov"}) {
        const ItemRef item = at(name);
        for (const InspectorSection &section : describeItem(*item, VXViewStyle::List)) {
            for (const InspectorRow &row : section.rows) {
                QMenu ofTitle, ofWord;
                addFieldCommands(ofTitle, {item}, row);
                if (check(ofTitle, item))
                    rowsWithSearches << row.title;
                if (row.kind == InspectorRow::Kind::Tokens) {
                    // Takes the first line only: "sea\nsun" gives the word "sea".
                    addWordCommands(ofWord, {item}, row, row.text.section('\n', 0, 0));
                    EXPECT_EQ(check(ofWord, item), 2);
                }
            }
        }
    }
    // Guards against passing with hardly any searches run. A row title counts once per file, so
    // the same title can appear up to three times.
    EXPECT_GE(rowsWithSearches.size(), 20) << rowsWithSearches.join(", ").toStdString();
}

TEST_F(FieldMenus, StayNarrowEvenWithLongValues)
{
    // 24 characters repeated 100 times make 2400, with an ampersand and a tab, which both have a
    // special meaning in menu titles.
    const QString caption = QString("Tom & Jerry\tat the sea. ").repeated(100);
    QMenu menu;
    addFieldCommands(
        menu, {at("photo.jpg")}, {.title = "Caption", .text = caption, .tag = VXInspectorFieldTag::Caption});
    EXPECT_LT(menu.sizeHint().width(), 600);
    QStringList titles;
    for (const QAction *action : menu.actions())
        titles << action->text();
    // The ampersand must be doubled to show as one, the tab must become a space, and the value's
    // end must survive just before the closing quote.
    EXPECT_THAT(titles.join('\n').toStdString(), testing::HasSubstr("Tom && Jerry at the sea. '"));
}

TEST_F(FieldMenus, ATagEditorNeverGetsTheArchiveThatContainsASong)
{
    const auto isOffered = [this] {
        QMenu menu;
        addFieldCommands(menu, {at("song.mp3")}, {.title = "Album", .tag = VXInspectorFieldTag::Album});
        return std::ranges::any_of(
            menu.actions(), [](const QAction *action) { return action->text() == "Edit audio tags"; });
    };
    // Shows that the song gets the command at first, so its absence below comes from the Archive
    // flag.
    EXPECT_TRUE(isOffered());
    storeFlags(at("song.mp3"), ItemFlag::Archive);
    EXPECT_FALSE(isOffered());
}
