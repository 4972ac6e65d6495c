/*
 * Each test lays out files in a fresh session folder, lets the separate person program work
 * through a named sitting there, and then inspects what is left on disk. Nothing is handed back in
 * memory: settings, catalogs, photos and exported lists in the session folder carry the results
 * from one step to the next. The folders and files must exist before work() is called, because the
 * sittings pick them by name.
 */
#include "session.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <QDirIterator>
#include <gtest/gtest.h>

// Somebody's whole day with the program. Afterwards, other tools check the results.
static void work(const Session &session, const QString &sitting, const QStringList &opened = {})
{
    // The session folder goes second on the command line; what follows it is opened by the program
    // as it starts, like the tape index below.
    const QString person = QCoreApplication::applicationDirPath() + "/person";
    ASSERT_EQ(session.runToEnd(person, QStringList{sitting, session.path("")} + opened), 0)
        << qPrintable(sitting);
}

// Gives one line per file. With -n exiftool prints plain numbers, and the fixed order by name lets
// a test compare the whole output with one text.
static QByteArray tagsOf(const Session &session, const QString &folder)
{
    QByteArray tags;
    EXPECT_EQ(session.runToEnd("exiftool",
                  {"-r", "-q", "-n", "-p", "$FileName: $XMP:Rating $XMP:Subject $GPSLatitude $GPSLongitude",
                      "-fileOrder", "FileName", folder},
                  &tags),
        0);
    return tags;
}

TEST(Days, APhotographerFindsTheTripAgainWhenItsDiskIsAway)
{
    Session session;
    for (const char *folder : {"card/DCIM", "photos", "gallery"})
        session.makeFolder(folder, {});
    for (const char *name : {"a", "b", "c"}) {
        const QString photo = session.path(QString("card/DCIM/%1.jpg").arg(name));
        writeFile(photo, savedAs(quarteredPicture(800, 600), "jpg"));
    }
    work(session, "photographerComesHome");
    EXPECT_EQ(tagsOf(session, session.path("photos")),
        "trip 1.jpg: 4 harbour -33.5 151.25\ntrip 2.jpg: 4 harbour -33.5 151.25\n"
        "trip 3.jpg: 4 harbour -33.5 151.25\n");
    QDirIterator pages(session.path("gallery"), {"index.html"}, QDir::Files, QDirIterator::Subdirectories);
    EXPECT_TRUE(pages.hasNext());

    // The photos survive under another name, but their cataloged path is gone, so the next sitting
    // must get its hits and thumbnails from what the first one stored.
    ASSERT_TRUE(QDir().rename(session.path("photos"), session.path("shelf")));
    work(session, "photographerLooksThemUp");
    EXPECT_TRUE(eventually([&] { return session.processes().isEmpty(); }));
}

TEST(Days, AnArchivistKeepsTapesAndDisksTogether)
{
    Session session;
    QFile settings(session.path("config/Tavrolind/Tavrolind.ini"));
    // Append keeps settings that are already in the file. It has to be closed before work() so
    // that the program reads the new lines.
    ASSERT_TRUE(settings.open(QFile::Append));
    settings.write("catalogZIP=true\ncatalogFileCheck=true\n");
    settings.close();
    session.makeFolder("disk", {"letter.txt"});
    // The same name in two folders is what the sitting's search for duplicates expects to find:
    // letter.txt.
    session.makeFolder("disk/Drafts", {"letter.txt"});
    session.makeFolder("packed", {"1998.txt"});
    // The folder "packed" lies outside "disk", so 1998.txt can reach the exported list only
    // through the zip, and only if the program looks into archives.
    ASSERT_EQ(
        session.runToEnd("zip", {"-qj", session.path("disk/old.zip"), session.path("packed/1998.txt")}), 0);
    // The sitting looks for a catalog called "Archive 12", which is the name of this file without
    // its ending, not the "Reels" inside it.
    writeFile(session.path("Archive 12.schema"),
        "<?xml version='1.0'?><ltfsindex version='2.2.0'><creator>LTFS</creator>"
        "<volumeuuid>5d217f76-53e5-4d6f-91d1-c4213d94a742</volumeuuid><generationnumber>3</generationnumber>"
        "<directory><name>Reels</name><contents><file><length>7</length><name>notes.txt</name></file>"
        "</contents></directory></ltfsindex>");
    work(session, "archivistReceivesADisk", {session.path("Archive 12.schema")});

    QFile list(session.path("list.txt"));
    ASSERT_TRUE(list.open(QFile::ReadOnly));
    const QByteArray names = list.readAll();
    for (const char *name : {"letter.txt", "Drafts", "old.zip", "1998.txt"})
        EXPECT_TRUE(names.contains(name)) << name;
}
