// person SITTING FOLDER: works with the real program like a user, with its menus, windows and keys. Exits
// with 0 if everything happened as expected. If not, its last line says what it was waiting for.
// person COMMAND/WAY/MILLISECONDS FOLDER: starts the command and interrupts it after that time with "quit",
// "signal" or "folder".
#include "app/application.h"
#include "app/person/person.h"
#include "cataloging/schedules/schedulelist.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/editors/tokenfield.h"
#include "core/feedback/multiprogress.h"
#include "inspector/rowview.h"
#include "mediatools/windows/imagecapture.h"
#include "mediatools/windows/renamer.h"
#include "search/windows/duplicateswindow.h"

#include <QComboBox>

namespace {
// Copies a card; rates the photos, gives them keywords and a position, renames them and exports a web
// gallery.
void photographerComesHome(Person &me)
{
    me.willChoose("card");
    me.choose("File", "Import Photos from Folder");
    QWidget &import = TavImageCapture::folderImporterSingleton();
    me.willChoose("photos");
    me.press(import, "Choose...");
    auto &afterwards = control<QComboBox>(import, "After the import");
    afterwards.setCurrentIndex(afterwards.count() - 1);
    Q_EMIT afterwards.activated(afterwards.count() - 1);
    me.waitFor("photos on the card", [&] {
        control(import, "Select Today's").click();
        return control(import, "Import").isEnabled();
    });
    me.press(import, "Import");

    me.showCatalog("photos", {"a.jpg", "b.jpg", "c.jpg"});
    import.close();
    me.choose("Item", "Photos"); // from all folders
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
    me.waitFor("the keyword", [&] {
        return std::ranges::all_of(me.window().contentSelection(),
            [](const ItemRef &photo) { return photo->xmpMixedKeywordsForDisplay().contains("harbour"); });
    });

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

// The program was opened with the index of a tape. Then a disk arrives: it is cataloged, checked, scheduled
// for updates, searched for duplicates and exported as a list.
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

// Meanwhile the disk with the photos was put on a shelf.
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
        if (const QStringList parts = arguments.value(1).split('/'); parts.size() == 3)
            return interruptWork(me, program, parts[0], parts[1], parts[2].toInt());
        sittings[arguments.value(1)](me);
        me.waitFor("the end of all work", [] { return multiProgressGetProcessCount() == 0; });
        program.terminate();
    });
    VXApplication::exec();
    return EXIT_FAILURE; // the program should have quit by itself
}
