/*
 * Interrupts one kind of work per test case and checks what is left. The fixture fills a session's
 * folders with media, the separate person program starts the work and breaks it off, and then a
 * fresh start of the real program reads the same database folder. The catalog must still list what
 * the media folder holds, and no hidden or temporary file may remain.
 */
#include "session.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <QDirIterator>
#include <gtest/gtest.h>

namespace {
struct Interruption {
    const char *command; // starts the work (person/interruption.cpp)
    const char *way;
};

// GoogleTest finds this overload by argument type and prints the command and way when a case
// fails.
void PrintTo(const Interruption &interruption, std::ostream *out)
{
    *out << interruption.command << ' ' << interruption.way;
}

class Quitting : public testing::TestWithParam<Interruption> {
protected:
    Quitting();
    // Nothing else is hidden or left in the temporary folder.
    QStringList leftovers() const;

    Session session;
};

Quitting::Quitting()
{
    for (const char *folder : {"media", "more", "target", "other", "Desktop", "tmp"})
        session.makeFolder(folder, {});
    // One encoded picture is written 120 times, 60 to each folder, so it is made only once.
    const QByteArray photo = savedAs(quarteredPicture(900, 600), "jpg");
    for (int i = 0; i < 60; ++i) {
        writeFile(session.path(QString("media/%1.jpg").arg(i)), photo);
        writeFile(session.path(QString("more/%1.jpg").arg(i)), photo);
    }
    madeByFfmpeg(session.path("media/song.wav"), "-f lavfi -i sine=d=600");
}

QStringList Quitting::leftovers() const
{
    QStringList found;
    for (QDirIterator walk(session.path(""), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
             QDirIterator::Subdirectories);
         walk.hasNext();) {
        const QString path = QDir(session.path("")).relativeFilePath(walk.next());
        // The tmp folder itself has the relative path "tmp", without the slash, and is not
        // counted.
        if (walk.fileName().startsWith('.') || path.startsWith("tmp/"))
            found << path;
    }
    return found;
}
}

TEST_P(Quitting, InTheMiddleOfWorkLosesNothingAndLeavesNothingBehind)
{
    const QString person = QCoreApplication::applicationDirPath() + "/person";
    // Gives a path-like argument such as "exportPhoto/signal/0".
    const QString sitting = QString("%1/%2/%3").arg(GetParam().command, GetParam().way).arg(0);
    QProcessEnvironment changes;
    // Sends temporary files into the session's own tmp folder, where leftovers looks for them.
    changes.insert("TMPDIR", session.path("tmp"));
    ASSERT_EQ(
        session.runToEnd(person, {sitting, session.path(""), session.path("media")}, nullptr, changes), 0);
    // Processes started by the work may outlive the person program for a moment, so the folder is
    // searched only when they are gone.
    EXPECT_TRUE(eventually([&] { return session.processes().isEmpty(); }));
    EXPECT_EQ(leftovers(), QStringList());

    session.start();
    session.call("SetDatabaseFolderPath", {session.databaseFolder()});
    session.call("RunQuery", {""}); // returns when its catalogs have been read
    const QString catalog = session.elements("", "catalogList").value(0);
    EXPECT_EQ(session.names(session.elements(catalog, "allFiles")),
        QDir(session.path("media")).entryList(QDir::Files, QDir::Name));
}

// The commands also serve as test names, which must be unique, so a command can appear only once
// here.
INSTANTIATE_TEST_SUITE_P(Any, Quitting,
    testing::Values(Interruption{"newCatalogFromFolderAction", "signal"},
        Interruption{"updateCatalogsAction", "folder"}, Interruption{"exportWebGallery", "quit"},
        Interruption{"exportPhoto", "signal"}, Interruption{"photoContactSheet", "signal"},
        Interruption{"convertAudio", "quit"}, Interruption{"saveCopyAs", "folder"},
        Interruption{"ingestFolder", "signal"}, Interruption{"setStarRating", "signal"}),
    [](const auto &info) { return std::string(info.param.command); });
