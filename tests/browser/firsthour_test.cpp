/*
 * Walks through the first use of an empty library: a folder is dropped on the window, cataloged,
 * sorted, filtered, searched, and a hit is opened in another program. Each test drops the folder
 * and waits until its names appear, because the helpers find an item on the screen by the position
 * of its name among those shown. From there, events go to the window or a view at computed points,
 * and the results are read from the title, the inspector, the selection or the pixels.
 */
#include "cataloging/modelservices.h"
#include "cataloging/volumes/mountcache.h"
#include "controls/commands/commands.h"
#include "controls/editors/tokenfield.h"
#include "controls/iconview/iconview.h"
#include "inspector/rowview.h"
#include "mainwindowfixture.h"
#include "support/pictures.h"
#include "support/volumetable.h"

#include <QApplication>
#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <QTextEdit>
#include <QTimer>
#include <QTreeView>

namespace {
// A card with photos, and an xdg-open that writes down what it is asked to open. The tests do everything else
// with the mouse and the keyboard.
class FirstHour : public MainWindowFixture {
protected:
    // Fills the card first, then starts the services, and reports the mount last, so that the
    // services exist and the card is complete when the notice goes out.
    FirstHour()
    {
        m_volumes.makeFolder("card/Holidays/More");
        m_volumes.write(R"([{"mountPath": "DIR/card", "name": "Card", "fileSystem": "ext4",
            "totalBytes": 5000000, "freeBytes": 1000000}])");
        // The picture sizes differ so that sorting by size gives another order than sorting by
        // name: city.jpg is the smallest and beach.jpg the largest.
        writeFile(photo("beach.jpg"), savedAs(quarteredPicture(1600, 1200), "jpg"));
        writeFile(photo("city.jpg"), savedAs(quarteredPicture(200, 150), "jpg"));
        writeFile(photo("forest.jpg"), savedAs(quarteredPicture(800, 600), "jpg"));
        writeFile(photo("More/dunes.jpg"), savedAs(quarteredPicture(400, 300), "jpg"));
        // Just forest.jpg gets a camera model and just dunes.jpg a keyword, so either text
        // identifies its photo in the inspector or in a search.
        setTags(photo("forest.jpg"), {"-IFD0:Make=Maker", "-IFD0:Model=Pinhole 9"});
        setTags(photo("More/dunes.jpg"), {"-XMP:Subject=sunset"});
        m_services.emplace();
        soMountOrUnmountHappened();

        // $0 is the path of the script, so the note lands beside it as xdg-open.asked. printf %s
        // adds no line break, which lets the note equal the bare path.
        writeFile(m_volumes.path("xdg-open"), "#!/bin/sh\nprintf %s \"$1\" >\"$0.asked\"\n");
        QFile::setPermissions(m_volumes.path("xdg-open"), QFile::ReadOwner | QFile::ExeOwner);
        // Placed in front, this folder wins over the one with the system's own xdg-open.
        qputenv("PATH", m_volumes.path({}).toUtf8() + ':' + qgetenv("PATH"));
        if (!qEnvironmentVariableIsSet("DISPLAY"))
            qputenv("DISPLAY", ":none");
    }

    QString photo(const QString &name) const { return m_volumes.path("card/Holidays/" + name); }
    // Gives an empty string until the script has run, so it can be polled.
    QString openedFile() const
    {
        QFile note(m_volumes.path("xdg-open.asked"));
        return note.open(QFile::ReadOnly) ? note.readAll() : QString();
    }

    // Sends the enter event before the drop, as in a real drag, and both to the window handle, so
    // that Qt itself looks for the widget under the point.
    void dropOnWindow(const QString &path) const
    {
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(path)});
        const QPoint point = window->rect().center();
        QDragEnterEvent enter(point, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QDropEvent drop(point, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(window->windowHandle(), &enter);
        QApplication::sendEvent(window->windowHandle(), &drop);
        EXPECT_TRUE(drop.isAccepted());
        // The drag offers moving too, but accepting a move would invite the source to delete the
        // folder after it was merely cataloged.
        EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
    }

    // The names are split at blanks, so a name that contains one cannot be located, and the name
    // must be among those shown, or the index is -1.
    QPoint placeOf(const QString &name) const
    {
        const int index = int(QString::fromStdString(shown()).split(' ').indexOf(name));
        if (const auto *list = qobject_cast<QTreeView *>(view().actualView())) {
            const QRect cell = list->visualRect(list->model()->index(index, 0));
            // Aims 30 pixels in from the left edge, as the middle of a wide column can lie beyond
            // the end of a short name.
            return inWindow(list->viewport(), {cell.left() + 30, cell.center().y()});
        }
        const auto *grid = dynamic_cast<QSRIconView *>(view().actualView());
        return inWindow(grid->viewport(), grid->rectForItemAtIndex(index).center());
    }

    // Grabs a square that reaches 70 pixels above the middle of the item and 30 below: around
    // (200, 300) it covers x from 150 to 249 and y from 230 to 329.
    std::string pictureOf(const QString &name) const
    {
        return quarterColors(window->grab({placeOf(name) - QPoint(50, 70), QSize(100, 100)}).toImage());
    }

    void choose(const QString &button, const QString &title)
    {
        // The click at the end does not return while the menu is open, so the choice is queued
        // beforehand and runs while the menu waits for input.
        QTimer::singleShot(0, window.get(), [title] {
            auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            for (QAction *item : menu->actions()) {
                if (item->text() == title)
                    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(item).center());
            }
            // Also reached if no title matched; without it the click below would wait for ever.
            menu->close();
        });
        clickOn(window->findChild<QWidget *>(button)); // returns when the menu has closed
    }

    void clickOn(const QWidget *widget) { click(inWindow(widget, widget->rect().center())); }

    // Looks the rows up anew at each try, so rows made while the inspector is still filling are
    // seen too. A hidden row does not count, even if it holds the text.
    bool inspectorShows(const QString &text) const
    {
        return eventually([&] {
            return std::ranges::any_of(window->findChildren<RowView *>(), [&](const RowView *row) {
                const auto *value = qobject_cast<QTextEdit *>(row->field());
                const auto *words = dynamic_cast<VextalTokenField *>(row->field());
                return row->isVisible()
                    && ((value && value->toPlainText().contains(text))
                        || (words && words->tokens().contains(text)));
            });
        });
    }

private:
    // Members are destroyed in reverse order, so the services end while the volume table still
    // exists. The optional delays their start until the constructor has filled the card.
    VolumeTable m_volumes;
    std::optional<ModelServices> m_services;
};
}

TEST_F(FirstHour, FromAFolderOfPhotosToAnOpenedHit)
{
    EXPECT_EQ(emptyState(), "Your library is empty");
    dropOnWindow(photo({}));
    ASSERT_TRUE(eventually([&] { return shown() == "beach.jpg city.jpg forest.jpg More"; })) << shown();
    EXPECT_EQ(title(), "Holidays");
    // The picture can arrive later than the name, hence a second wait.
    EXPECT_TRUE(eventually([&] { return pictureOf("city.jpg") == "rgbw"; })) << pictureOf("city.jpg");

    choose("navSortPopupMenu", "Size");
    // More holds one picture of 400 by 300, so it belongs between city.jpg with 200 by 150 and
    // forest.jpg with 800 by 600.
    EXPECT_EQ(shown(), "city.jpg More forest.jpg beach.jpg");

    clickOn(find<ContentPane>()->findChild<QLineEdit *>());
    type("jpg");
    // The filter hides the folder More, whose name lacks these letters, and keeps the order by
    // size.
    ASSERT_TRUE(eventually([&] { return shown() == "city.jpg forest.jpg beach.jpg"; })) << shown();

    click(placeOf("forest.jpg"));
    EXPECT_TRUE(inspectorShows("Pinhole 9"));
    // In the order by size city.jpg is the left neighbor of forest.jpg.
    press(Qt::Key_Left);
    EXPECT_TRUE(inspectorShows("city.jpg"));

    clickButton("Show as list");
    // The list is sorted by name and does not take over the order chosen for the icons, while
    // filter and selection carry over.
    EXPECT_EQ(shown(), "beach.jpg city.jpg forest.jpg");
    EXPECT_EQ(selected(), "city.jpg");
    // Moves the selection from city.jpg to forest.jpg; the click with Control then adds beach.jpg
    // to it.
    press(Qt::Key_Down);
    click(placeOf("beach.jpg"), Qt::ControlModifier);
    EXPECT_EQ(selected(), "beach.jpg forest.jpg");

    clickOn(find<QuickFindField>());
    // The word stands in no file name, just in the tags of a photo in the subfolder.
    type("sunset");
    ASSERT_TRUE(eventually([&] { return shown() == "dunes.jpg"; })) << shown();
    EXPECT_TRUE(inspectorShows("sunset"));
    QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {}, placeOf("dunes.jpg"));
    EXPECT_TRUE(eventually([&] { return openedFile() == photo("More/dunes.jpg"); }));

    const auto *source = qobject_cast<QTreeView *>(window->sourceList()->actualView());
    click(inWindow(source->viewport(), source->visualRect(source->currentIndex()).center()));
    // The filter typed before the search is in force again, hence the addition to the title.
    EXPECT_EQ(title(), "Holidays  (filtered)") << "clicking the selected catalog goes back";
}

TEST_F(FirstHour, ANameWithColonsIsFoundAndTheSearchIsNamed)
{
    writeFile(photo("12:30:45.txt"), "noon");
    dropOnWindow(photo({}));
    ASSERT_TRUE(eventually([&] { return shown().starts_with("12:30:45.txt "); })) << shown();
    click(placeOf("beach.jpg"));
    // Takes the one selected item out again, as updating must be possible with nothing selected.
    click(placeOf("beach.jpg"), Qt::ControlModifier);
    EXPECT_EQ(view().numSelected(), 0);
    EXPECT_TRUE(Commands::state("updateCatalogsAction").enabled);

    // A slash in the filter has to match a colon in the name.
    find<ContentPane>()->findChild<QLineEdit *>()->setText("12/30");
    EXPECT_TRUE(eventually([&] { return shown() == "12:30:45.txt"; })) << shown();
    find<ContentPane>()->findChild<QLineEdit *>()->clear();

    window->mainWindowSearchForString("12:30", true, true, true, 0);
    EXPECT_TRUE(eventually([&] { return shown() == "12:30:45.txt"; })) << shown();
    EXPECT_TRUE(title().ends_with(" for “12:30”")) << title();
    window->mainWindowSearchForString("yeti", true, true, true, 0);
    // Emptying the field right after the search began must not take the word out of the message.
    find<QuickFindField>()->clear();
    EXPECT_TRUE(eventually([&] { return emptyState() == "Nothing was found for “yeti”."; })) << emptyState();
}

TEST_F(FirstHour, TheInspectorShowsTheItemOfAnOpenContextMenu)
{
    dropOnWindow(photo({}));
    ASSERT_TRUE(eventually([&] { return shown().starts_with("beach.jpg"); })) << shown();
    // Selects another photo first, so that city.jpg can reach the inspector just by way of the
    // menu.
    click(placeOf("beach.jpg"));
    QWidget *viewport = dynamic_cast<QSRIconView *>(view().actualView())->viewport();
    // placeOf answers in window coordinates, whereas the event needs the point in those of the
    // viewport and of the screen.
    const QPoint point = viewport->mapFrom(window.get(), placeOf("city.jpg"));
    QContextMenuEvent event(QContextMenuEvent::Mouse, point, viewport->mapToGlobal(point));
    QApplication::sendEvent(viewport, &event);
    EXPECT_TRUE(inspectorShows("city.jpg"));
    ASSERT_TRUE(QApplication::activePopupWidget());
    // The menu did not block the event above and is still open, so it is closed by hand.
    QApplication::activePopupWidget()->close();
}
