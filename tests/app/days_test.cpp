#include "session.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <QDirIterator>
#include <gtest/gtest.h>

// What somebody does with the program from morning to evening; other tools look at what has come of it.
static void work(const Session &session, const QString &sitting, const QStringList &opened = {})
{
    const QString person = QCoreApplication::applicationDirPath() + "/person";
    ASSERT_EQ(session.runToEnd(person, QStringList{sitting, session.path("")} + opened), 0)
        << qPrintable(sitting);
}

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

    ASSERT_TRUE(QDir().rename(session.path("photos"), session.path("shelf")));
    work(session, "photographerLooksThemUp");
    EXPECT_TRUE(session.processes().isEmpty());
}
