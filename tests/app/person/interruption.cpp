/*
 * Starts a command in the running program and interrupts it a given time after its work has begun,
 * by quitting, by a signal or by changing the database folder. interruptWork() finds the command
 * in a table that says what to select and which button to press, and then begin() sets it going.
 * Two timers act meanwhile: Hurry accepts the dialogs that open, and a second one watches for work
 * and interrupts it. Both must be running before begin(), because a command may stay inside a
 * modal dialog.
 */
#include "app/person/person.h"
#include "catalog/database/database.h"
#include "controls/commands/commands.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/preferences/preferences.h"
#include "mediatools/windows/renamer.h"

#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFileDialog>
#include <csignal>

namespace {
// Work that a command starts once its dialogs are answered.
struct LongWork {
    QString command;
    // For Catalog the selection ends with the catalog in the sidebar; for Files its whole content
    // is selected too.
    enum Selected { Catalog, Files } selected = Files;
    QString button = {}; // in a window that stays open
    // Passed on to the command; 4 asks setStarRating for four stars.
    int tag = 0;
    QString folder = "target"; // chosen in every panel that asks for a file or folder
};

// Values left out take the defaults, so "rotateLeft" alone works on the files, presses no button
// and uses the folder "target".
const LongWork kinds[] = {
    {"newCatalogFromFolderAction", LongWork::Catalog, {}, 0, "more"},
    {"updateCatalogsAction", LongWork::Catalog},
    {"relodDatabase", LongWork::Catalog},
    {"exportWebGallery", LongWork::Catalog},
    {"exportAction", LongWork::Catalog},
    {"verifyFileCheck", LongWork::Catalog},
    {"findFacesAction", LongWork::Catalog},
    {"analyzeImages", LongWork::Catalog},
    {"openFindDuplicates", LongWork::Catalog, "Find"},
    {"ingestFolder", LongWork::Catalog, "Import", 0, "more"},
    {"gpsKMZExport"},
    {"exportPhoto", LongWork::Files, "Export"},
    {"movieContactSheet"},
    {"photoContactSheet"},
    {"convertVideo"},
    {"convertAudio"},
    {"saveCopyAs"},
    {"renameFiles", LongWork::Files, "Rename"},
    {"setStarRating", LongWork::Files, {}, 4},
    {"rotateLeft"},
    {"writeMetadataBackToFile"},
    {"updateMetadata"},
    {"findSimilarPhotos", LongWork::Files, "Find"},
    {"runSlideShow"},
};

// Accepts each dialog as it opens.
class Hurry : public QObject {
public:
    explicit Hurry(QString folder)
        : m_folder(std::move(folder))
    {
        m_look.callOnTimeout([this] { look(); });
        m_look.start(10);
    }

private:
    void look();

    const QString m_folder;
    // The dialog answered last, so that it is not accepted twice while it closes. The pointer
    // clears itself when the dialog is deleted, so a later one at the same address is not mistaken
    // for it.
    QPointer<QWidget> m_done;
    QTimer m_look;
};

void Hurry::look()
{
    QWidget *dialog = QApplication::activeModalWidget();
    if (!dialog || dialog == m_done)
        return;
    if (auto *panel = qobject_cast<QFileDialog *>(dialog)) {
        m_done = panel;
        // A panel that allows a name not yet in use is asking where to save and gets a file in the
        // folder; others get the folder itself.
        const bool isFile = panel->fileMode() == QFileDialog::AnyFile;
        panel->findChild<QLineEdit *>("fileNameEdit")->setText(isFile ? m_folder + "/made" : m_folder);
        // Called by name because accept() is protected in QFileDialog.
        QMetaObject::invokeMethod(panel, "accept");
        return;
    }
    for (const auto *box : dialog->findChildren<QDialogButtonBox *>()) {
        for (QAbstractButton *button : box->buttons()) {
            // If no accepting button is enabled yet, m_done stays as it is and the next tick tries
            // again.
            if (box->buttonRole(button) != QDialogButtonBox::AcceptRole || !button->isEnabled())
                continue;
            // The click is put off until look() has returned. Clicked directly, a button that
            // opens another modal dialog would hold look() until that dialog closed, and nobody
            // would answer it.
            m_done = dialog;
            return QTimer::singleShot(0, button, &QAbstractButton::click); // may open another dialog
        }
    }
}

bool isWorking()
{
    return multiProgressGetProcessCount() > 0 || VXModalProgress::sharedProgress().isVisible();
}

QAbstractButton *buttonInAnyWindow(const QString &title)
{
    for (const QWidget *window : QApplication::topLevelWidgets()) {
        QAbstractButton *found = window->isVisible() ? findControl(*window, title) : nullptr;
        if (found && found->isEnabled())
            return found;
    }
    return nullptr;
}

void selectFor(Person &me, const LongWork &work)
{
    // Selects again at each try, because the catalog may not have been read yet.
    me.waitFor("the catalog", [&] {
        me.window().selectSourceItemByName("media");
        return !me.shown().isEmpty();
    });
    me.showCatalog("media", me.shown());
    if (work.selected == LongWork::Catalog)
        return;
    me.window().selectAllContent();
    me.choose("Go", "Content");
}

void begin(Person &me, const LongWork &work)
{
    // Tried until the command accepts, since it may not be available right after the selection.
    me.waitFor(work.command.toStdString(), [&] { return Commands::run(work.command, work.tag); });
    if (work.command == "renameFiles")
        me.type(control<QLineEdit>(TavRenamer::singleton(), "Template"), "new [index]");
    if (work.button.isNull())
        return;
    // Import windows enable their button only with photos selected, so each try also selects them
    // where that is offered.
    me.waitFor(work.button.toStdString(), [&] {
        if (QAbstractButton *all = buttonInAnyWindow("Select Today's"))
            all->click();
        return buttonInAnyWindow(work.button) != nullptr;
    });
    buttonInAnyWindow(work.button)->click();
}
}

void interruptWork(
    Person &me, AppDelegate &program, const QString &command, const QString &way, int milliseconds)
{
    const auto *work = std::ranges::find(kinds, command, &LongWork::command);
    // Stops at once, so that a misspelt command cannot look like a successful run.
    if (work == std::end(kinds))
        qFatal("no work %s", qPrintable(command));
    selectFor(me, *work);

    // Lives until the end of the function, so it also accepts dialogs that the interruption itself
    // brings up.
    const Hurry hurry(me.path(work->folder));
    constexpr int mostWaiting = 5000;
    QTimer look;
    QElapsedTimer sinceBegin, sinceWork;
    sinceBegin.start();
    look.callOnTimeout([&] {
        // The clock starts when work is first seen, so the time spent in dialogs does not count.
        if (!sinceWork.isValid() && isWorking())
            sinceWork.start();
        // With 200 milliseconds and work first seen after one second, the interruption comes at
        // about 1.2 seconds. If no work is ever seen, it comes after five.
        if (sinceWork.isValid() ? !sinceWork.hasExpired(milliseconds) : !sinceBegin.hasExpired(mostWaiting))
            return;
        // Stopped before interrupting, because quitting may run the event loop and this would fire
        // again. The wait at the end also takes it as the sign that the interruption has happened.
        look.stop();
        std::cerr << command.toStdString() << (isWorking() ? " goes on" : " is over") << std::endl;
        if (way == "quit")
            program.terminate();
        else if (way == "signal")
            std::raise(SIGTERM);
        else
            VXPrefsManager::singleton().prefSetDatabaseFolderPath(me.path("other"));
    });
    look.start(1);
    begin(me, *work);
    // Looking at the work alone could end this wait before the work had begun.
    me.waitFor("the end", [&] { return !look.isActive() && !isWorking(); });
    me.waitFor("the other database", [] { return VXCoreDatabase::instance()->doneLoading(); });
    program.terminate();
}
