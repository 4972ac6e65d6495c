// person SITTING FOLDER: somebody at work with the real program, by its menus, windows and keys. Ends with 0
// when all that was expected has happened, else with a line that says what was waited for.
#include "app/appdelegate.h"
#include "app/application.h"
#include "app/mainmenu.h"
#include "browser/mainwindowcontroller.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/schedules/schedulelist.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/editors/tokenfield.h"
#include "core/feedback/multiprogress.h"
#include "inspector/rowview.h"
#include "mediatools/windows/imagecapture.h"
#include "mediatools/windows/renamer.h"
#include "search/windows/duplicateswindow.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTest>
#include <iostream>

namespace {
class Person {
public:
    Person(AppDelegate &program, const QString &folder)
        : m_program(program)
        , m_folder(folder)
        , m_answers([this](const Alert &alert) {
            m_heard << alert.message;
            return AlertAnswer::FirstButton;
        })
    {
    }

    void waitFor(const std::string &what, const std::function<bool()> &condition) const
    {
        constexpr int patience = 60'000; // its session waits twice as long
        if (QTest::qWaitFor(condition, patience))
            return;
        std::cerr << "waited in vain for: " << what << "; the window shows "
                  << shown().join(' ').toStdString() << std::endl;
        for (QWidget *seen : QApplication::topLevelWidgets()) {
            if (seen->isVisible())
                seen->grab().save(path(seen->windowTitle().section('/', 0, 0) + ".png"));
        }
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

    void hear(const QString &message) const
    {
        waitFor(message.toStdString(), [&] { return m_heard.contains(message); });
    }
    void showCatalog(const QString &name, const QStringList &files) const
    {
        waitFor("the catalog " + name.toStdString(), [&] {
            window().selectSourceItemByName(name);
            return shown() == files;
        });
        window().activateWindow();
        QWidget *library = window().sourceList()->actualView();
        if (!library->isVisible()) // on a small screen
            choose("View", "Library");
        waitFor("the focus", [&] {
            library->setFocus();
            return library->hasFocus();
        });
    }

    QString path(const QString &inside) const { return m_folder + '/' + inside; }
    void willChoose(const QString &folder) const // in the panel that opens next
    {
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

// A card is copied, its photos are rated, described and put on the map, gathered, renamed and shown to
// others.
void photographerComesHome(Person &me)
{
    me.willChoose("card");
    me.choose("File", "Import Photos from Folder");
    QWidget &import = TavImageCapture::folderImporterSingleton();
    me.willChoose("photos");
    me.press(import, "Choose...");
    auto &afterwards = control<QComboBox>(import, "Afterwards");
    afterwards.setCurrentIndex(afterwards.count() - 1);
    Q_EMIT afterwards.activated(afterwards.count() - 1);
    me.waitFor("photos on the card", [&] {
        control(import, "Select Today's").click();
        return control(import, "Import").isEnabled();
    });
    me.press(import, "Import");

    me.showCatalog("photos", {"a.jpg", "b.jpg", "c.jpg"});
    import.close();
    me.choose("Item", "Photos"); // of all folders
    me.see({"a.jpg", "b.jpg", "c.jpg"});
    me.window().selectAllContent();
    me.choose("Item", "★★★★☆");

    const auto keywords = [&]() -> VextalTokenField * {
        for (const RowView *row : me.window().findChildren<RowView *>()) {
            if (row->isVisible() && row->row().title.startsWith("Keywords"))
                return dynamic_cast<VextalTokenField *>(row->field());
        }
        return nullptr;
    };
    me.waitFor("the field for keywords", [&] { return keywords() != nullptr; });
    auto *line = keywords()->findChild<QLineEdit *>();
    line->setFocus();
    QTest::keyClicks(line, "harbour\r");

    inNextDialog([&](QWidget &editor) {
        const QList<QLineEdit *> fields = editor.findChildren<QLineEdit *>();
        me.type(*fields[0], "-33.5");
        me.type(*fields[1], "151.25");
        me.press(editor, "Write");
    });
    me.choose("Item", "Edit GPS Position");

    me.choose("Item", "Rename in Batch");
    me.type(control<QLineEdit>(TavRenamer::singleton(), "Template"), "trip [index]");
    me.press(TavRenamer::singleton(), "Rename");
    me.see({"trip 1.jpg", "trip 2.jpg", "trip 3.jpg"});

    me.window().selectSourceItemByName("photos");
    me.choose("File", "Update Catalog");
    me.see({"trip 1.jpg", "trip 2.jpg", "trip 3.jpg"});
    me.showCatalog("photos", {"trip 1.jpg", "trip 2.jpg", "trip 3.jpg"});
    inNextDialog([&](QWidget &dialog) {
        me.willChoose("gallery");
        me.press(dialog, "Export");
    });
    me.choose("Item", "Web Gallery");
}

// Opened with the index of a tape; then a disk comes, of which everything is wanted.
void archivistReceivesADisk(Person &me)
{
    me.showCatalog("Archive 12", {"notes.txt"});
    me.willChoose("disk");
    me.choose("File", "New Catalog from Folder");
    me.showCatalog("disk", {"Drafts", "letter.txt", "old.zip"});
    me.choose("Item", "Verify File Check");
    me.hear("The file check found no changes.");
    me.showCatalog("disk", {"Drafts", "letter.txt", "old.zip"});
    me.choose("File", "Update Automatically");
    me.waitFor("the schedule", [] {
        ScheduleList schedules;
        schedules.loadSchedules();
        return schedules.schedules().size() == 1;
    });

    me.choose("Edit", "Find Duplicates");
    me.press(me.toolWindow<QSRFindDuplicatesController>(), "Find");
    me.waitFor("the duplicates", [&] { return me.shown() == QStringList{"letter.txt"}; });

    me.showCatalog("disk", {"Drafts", "letter.txt", "old.zip"});
    inNextDialog([&](QWidget &dialog) {
        me.willChoose("list.txt");
        me.press(dialog, "Export");
    });
    me.choose("Item", "List");
    me.waitFor("the list", [&] { return QFile::exists(me.path("list.txt")); });
}

// The photos are on a shelf by now.
void photographerLooksThemUp(Person &me)
{
    me.showCatalog("photos", {"trip 1.jpg", "trip 2.jpg", "trip 3.jpg"});
    me.window().mainWindowSearchForString("harbour", true, true, false, 13000);
    me.waitFor("the hits", [&] { return me.window().rootItem()->isFoundSet() && me.shown().size() == 3; });
    me.waitFor("thumbnails", [&] { return me.window().contentSelection().first()->hasPhotoThumbnail(); });
}
}

int main(int argc, char **argv)
{
    VXApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    AppDelegate::Options opened;
    for (const QString &argument : arguments.mid(3))
        opened.addresses << addressOfArgument(argument);
    AppDelegate program;
    if (const std::optional<int> status = program.start(opened))
        return *status;
    Person me(program, arguments.value(2));
    const QMap<QString, void (*)(Person &)> sittings = {{"photographerComesHome", photographerComesHome},
        {"photographerLooksThemUp", photographerLooksThemUp},
        {"archivistReceivesADisk", archivistReceivesADisk}};
    QTimer::singleShot(0, &application, [&] {
        sittings[arguments.value(1)](me);
        me.waitFor("the end of all work", [] { return multiProgressGetProcessCount() == 0; });
        program.terminate();
    });
    VXApplication::exec();
    return EXIT_FAILURE; // nobody chose to stay
}
