/*
 * Tests the program from outside, as scripts and other programs use it over D-Bus. Each test has
 * its own Session, usually starts the program in it, catalogs small folders and compares replies,
 * signals and files on disk. Replies are compared as plain values, with a refused request showing
 * up as the last part of its error name. Signals are kept until nextSignal takes them, oldest
 * first, so a test must take the ones it has caused before it waits for a later one of the same
 * name.
 */
#include "session.h"

#include "app/busobject.h"
#include "support/sourcefolder.h"
#include "support/volumetable.h"

#include <QDBusArgument>
#include <QDBusVariant>
#include <QDir>
#include <QSettings>
#include <QUrl>
#include <QXmlStreamReader>
#include <gtest/gtest.h>

static const QString application = "org.freedesktop.Application.";
// A reply without a value arrives as an invalid QVariant, so comparing with nothing means that the
// request succeeded and returned no result. An error arrives as a string such as "InvalidArgs".
static const QVariant nothing, invalidArguments = "InvalidArgs";

// Makes the value travel with the D-Bus type variant instead of its own type, as SetValue is given
// it throughout these tests.
static QVariant boxed(const QVariant &value)
{
    return QVariant::fromValue(QDBusVariant(value));
}

static QStringList found(const Session &session)
{
    return session.names(session.get("foundItemList").toStringList());
}

TEST(Scripting, AShortScriptCatalogsFindsAndQuits)
{
    Session session;
    const QString folder = session.makeFolder("Letters", {"to Anna.txt", "old/from Anna.txt", "to Bert.txt"});
    QByteArray output;
    const QString script = sourceFolder() + "/tests/app/catalog-and-find.sh";
    // The session doesn't start the program here; the script is handed its path. The expected
    // sizes follow from makeFolder, which writes each file's relative path as its content:
    // "old/from Anna.txt" has 17 bytes and "to Anna.txt" has 11.
    EXPECT_EQ(session.runToEnd(script, {Session::programPath(), folder, "anna"}, &output), 0);
    EXPECT_EQ(
        output.toStdString(), "(0,)\n(<'from Anna.txt'>,) (<int64 17>,)\n(<'to Anna.txt'>,) (<int64 11>,)\n");
}

TEST(Scripting, ASecondCatalogOfAFolderNeedsAFlag)
{
    Session session;
    session.start();
    const QString folder = session.makeFolder("Photos", {"one.txt"});
    // A relative path and a missing folder are both refused with -35, before anything is
    // catalogued.
    EXPECT_EQ(session.call("SimpleCatalog", {"Photos", QVariantMap()}), QVariant(-35));
    EXPECT_EQ(session.call("CatalogDisk", {session.path("missing")}), QVariant(-35));
    EXPECT_EQ(session.call("SimpleCatalog", {folder, QVariantMap()}), QVariant(0));
    const QVariantList done = session.nextSignal("CatalogingDone");
    const QString catalog = session.elements("", "catalogList").value(0);
    // The signal carries the folder, a result code and the catalog's UUID. Later comparisons with
    // done therefore also prove that the same catalog was updated and no second one was made.
    EXPECT_EQ(done, QVariantList({folder, 0, session.call("GetValue", {catalog, "UUID"})}));
    // The folder has a catalog by now, and without a flag the request gives -128.
    EXPECT_EQ(session.call("SimpleCatalog", {folder, QVariantMap()}), QVariant(-128));

    session.makeFolder("Photos", {"two.txt"});
    // With both flags set, update wins: the same UUID comes back and the catalog gains two.txt.
    EXPECT_EQ(session.call("SimpleCatalog", {folder, QVariantMap{{"update", true}, {"duplicate", true}}}),
        QVariant(0));
    EXPECT_EQ(session.nextSignal("CatalogingDone"), done);
    EXPECT_EQ(session.names(session.elements(catalog, "allFiles")), QStringList({"one.txt", "two.txt"}));

    // makeFolder leaves existing files alone, so the folder now holds three files.
    session.makeFolder("Photos", {"three.txt"});
    EXPECT_EQ(session.call("UpdateCatalog", {catalog}), QVariant(0));
    EXPECT_EQ(session.nextSignal("CatalogingDone"), done);
    EXPECT_EQ(session.call("GetValue", {catalog, "catNumberOfFiles"}), QVariant(3LL));
    EXPECT_EQ(session.call("UpdateCatalog", {"VXCatalog-999"}), QVariant(-2));
    session.call("SimpleFind", {"photos", QVariantMap()});
    // UpdateCatalog also takes the id of a found item, not just one from catalogList.
    EXPECT_EQ(session.call("UpdateCatalog", {session.elements("", "foundItemList").value(0)}), QVariant(0));
    EXPECT_EQ(session.nextSignal("CatalogingDone"), done);

    // duplicate alone makes a second catalog, hence two files in the database folder. With quit
    // the program ends by itself, so no Quit call follows.
    EXPECT_EQ(session.call("SimpleCatalog", {folder, QVariantMap{{"duplicate", true}, {"quit", true}}}),
        QVariant(0));
    EXPECT_EQ(session.waitForEnd(), 0);
    EXPECT_EQ(QDir(session.databaseFolder()).entryList({"*.tavrolind7"}).size(), 2);
}

TEST(Scripting, FindsWaitForTheDatabaseAndForEachOther)
{
    Session session;
    session.start();
    session.catalog(session.makeFolder("North", {"lake.txt", "hill.txt"}));
    session.catalog(session.makeFolder("South", {"lakeside.txt"}));
    session.call("Quit");
    ASSERT_EQ(session.waitForEnd(), 0);
    // Without the cache folder the next start can't use anything kept there from the first run.
    QDir(session.path("cache")).removeRecursively();

    // Doesn't wait for DatabaseLoaded, so that the finds can arrive while the database is still
    // being read.
    session.start({}, false);
    // Each pair holds the options and the number of hits expected for "lake". Without options both
    // lake.txt and lakeside.txt match. Catalog names ignore case, may be one string or a list, and
    // count once when repeated; unknown names are skipped. An empty list means no catalog, not all
    // of them.
    const std::pair<QVariantMap, uint> finds[] = {{{}, 2}, {{{"catalogs", "south"}}, 1},
        {{{"catalogs", QStringList{"West", "North", "north"}}}, 1}, {{{"catalogs", "West"}}, 0},
        {{{"catalogs", QStringList()}}, 0}, {{{"catalogs", QStringList{"North"}}}, 1}};
    QList<QDBusPendingCall> calls;
    // ask returns at once, so all the finds are sent before the first answer is awaited.
    for (const auto &[options, hits] : finds)
        calls << session.ask("SimpleFind", {"lake", options});
    EXPECT_EQ(Session::answer(calls.last()), nothing);
    EXPECT_EQ(session.get("findInProgress"), QVariant(false));
    // Only the hits of the last find remain, and that one was limited to North.
    EXPECT_EQ(found(session), QStringList("lake.txt"));
    // nextSignal takes the oldest signal first, so this loop also checks that the finds ran in the
    // order they were sent.
    for (const auto &[options, hits] : finds)
        EXPECT_EQ(session.nextSignal("SearchDone"), QVariantList{hits})
            << QDebug::toString(options).toStdString();

    EXPECT_EQ(session.call("RunQuery", {"no query"}), invalidArguments);
    // The refused query has left the earlier result in place.
    EXPECT_EQ(session.get("numFoundItems"), QVariant(1u));
    // The pattern "[" is an unclosed bracket and not a valid regular expression.
    EXPECT_EQ(session.call("RunQuery",
                  {"<VextalQuery><numParams>1</numParams><row><kind>Name</kind><operator>regex</operator>"
                   "<valueClass>string</valueClass><value>[</value></row></VextalQuery>"}),
        invalidArguments);
}

TEST(Scripting, ItemsAnswerAndChangeTheirValues)
{
    Session session;
    session.start();
    const QString catalog = session.catalog(session.makeFolder("Work", {"a/one.txt", "a/two.txt", "b.txt"}));
    const auto value = [&](const QString &id, const char *key) {
        return session.call("GetValue", {id, key});
    };
    const QStringList files = session.elements(catalog, "allFiles");
    // The folder "a" is an element too, next to the three files.
    ASSERT_EQ(files.size(), 4);
    // A range that reaches past the end is cut off: of the elements 3 to 7 only number 3 exists.
    EXPECT_EQ(session.elements(catalog, "allFiles", 3, 5), files.mid(3));
    // In 32 bits, 0xFFFFFFFF + 5 wraps round to 4. A start this far out must give an empty list
    // and not elements from the beginning.
    EXPECT_EQ(session.elements(catalog, "allFiles", 0xFFFFFFFF, 5), QStringList());
    EXPECT_EQ(session.names(session.elements(catalog, "subNodes")), QStringList({"a", "b.txt"}));

    const QString file =
        *std::ranges::find_if(files, [&](const QString &id) { return value(id, "name") == "one.txt"; });
    EXPECT_EQ(value(catalog, "POSIXPath"), QVariant(session.path("Work")));
    // The content is the relative path "a/one.txt", which has 9 bytes.
    EXPECT_EQ(value(file, "size"), QVariant(9LL));
    EXPECT_EQ(value(file, "POSIXPath"), QVariant(session.path("Work/a/one.txt")));
    // The first 16 characters end with the minutes, so seconds and anything after them are not
    // compared.
    EXPECT_EQ(value(file, "modificationDate").toString().left(16),
        QFileInfo(session.path("Work/a/one.txt")).lastModified().toString("yyyy-MM-ddTHH:mm"));
    // A known key that has no value for this file gives an empty string, while an unknown key, an
    // unknown id or a missing argument is an error.
    EXPECT_EQ(value(file, "EXIFCrDate"), QVariant(""));
    EXPECT_EQ(value(file, "noSuchKey"), invalidArguments);
    EXPECT_EQ(value(file + "00", "name"), invalidArguments);
    EXPECT_EQ(session.call("GetValue", {file}), invalidArguments);

    EXPECT_EQ(session.call("SetValue", {file, "comment", boxed("Zürich")}), nothing);
    EXPECT_EQ(session.call("SetValue", {catalog, "name", boxed("Play")}), nothing);
    EXPECT_EQ(session.call("SetValue", {catalog, "labelIndexNumber", boxed(3)}), nothing);
    // Uses ask because the test needs the error's message, and Session::answer keeps only its
    // name. The label stays 3, as the last check of this test shows.
    QDBusPendingCall change = session.ask("SetValue", {catalog, "labelIndexNumber", boxed(16)});
    change.waitForFinished();
    EXPECT_TRUE(change.error().message().startsWith("Not changed: -50."))
        << qPrintable(change.error().message());
    EXPECT_EQ(session.call("SetValue", {catalog, "size", boxed(1)}), invalidArguments);
    EXPECT_NE(session.call("SetValue", {file, "IPTCCaption", boxed("x")}), nothing); // not in a text file
    EXPECT_EQ(value(file, "comment"), QVariant("Zürich"));
    const QString tooLong(100'000, 'x'); // for an extended attribute
    // Linux limits the value of one extended attribute to 64 KiB, so 100,000 bytes can't be stored
    // with the file. The catalog still takes the comment, which the message reports and the next
    // GetValue confirms.
    change = session.ask("SetValue", {file, "comment", boxed(tooLong)});
    change.waitForFinished();
    EXPECT_TRUE(
        change.error().message().startsWith("Only partly changed: 23002. The comment is in the catalog"))
        << qPrintable(change.error().message());
    EXPECT_EQ(value(file, "comment"), QVariant(tooLong));
    EXPECT_EQ(value(catalog, "name"), QVariant("Play"));
    EXPECT_EQ(value(catalog, "labelIndexNumber"), QVariant(3LL));
}

TEST(Scripting, HitsOfTheLiveSearchAnswerAndLeaveTheirFilesAlone)
{
    const VolumeTable volumes;
    // Written before the program starts, so the table is there from its first moment.
    volumes.write(R"([{"mountPath": "/"}])");
    Session session;
    session.start();
    const QString path = session.makeFolder("Loose", {"lake.txt"}) + "/lake.txt";
    // searchSpotlight asks for the live search. The folder was never catalogued, so the hit can't
    // come from a catalog.
    session.call("RunQuery",
        {"<VextalQuery><numParams>1</numParams><searchSpotlight>1</searchSpotlight><source>all</source><row>"
         "<kind>Name</kind><operator>contains</operator><valueClass>string</valueClass><value>lake</value></"
         "row></VextalQuery>"});
    const QString hit = session.elements("", "foundItemList").value(0);
    EXPECT_EQ(session.call("GetValue", {hit, "POSIXPath"}), QVariant(path));
    EXPECT_EQ(session.call("GetValue", {hit + "00", "name"}), invalidArguments);
    for (const char *key : {"allFiles", "subNodes", "Annotations"})
        EXPECT_EQ(session.elements(hit, key), QStringList()) << key;
    // A hit can't be renamed through SetValue, and the file on disk must keep its name.
    EXPECT_NE(session.call("SetValue", {hit, "name", boxed("other.txt")}), nothing);
    EXPECT_TRUE(QFile::exists(path));
}

TEST(Scripting, PropertiesAreDescribedReadAndWritten)
{
    Session session;
    session.start();
    QXmlStreamReader description(session.call("org.freedesktop.DBus.Introspectable.Introspect").toString());
    QStringList described;
    while (!description.atEnd()) {
        if (description.readNext() == QXmlStreamReader::StartElement && description.name() == u"property")
            described << description.attributes().value("name").toString();
    }
    EXPECT_FALSE(description.hasError());
    // Pins the number of column properties, so adding or removing a column means changing it here
    // too.
    EXPECT_EQ(described.filter("ColumnListView").size(), 79);
    const auto all =
        qdbus_cast<QVariantMap>(session.call("org.freedesktop.DBus.Properties.GetAll", {Bus::Scripting}));
    // Properties whose names end in "List" are described but left out of GetAll. A name like
    // showSizeColumnListView ends in "View" and is included.
    for (const QString &name : described)
        EXPECT_EQ(all.contains(name), !name.endsWith("List")) << qPrintable(name);

    EXPECT_EQ(session.get("showSizeColumnListView"), QVariant(true));
    EXPECT_EQ(session.set("showSizeColumnListView", false), nothing);
    EXPECT_EQ(session.get("showSizeColumnListView"), QVariant(false));
    // A string is not converted to a boolean but refused.
    EXPECT_EQ(session.set("showSizeColumnListView", "yes"), invalidArguments);
    EXPECT_EQ(session.set("numCatalogs", 1u), QVariant("PropertyReadOnly"));

    session.catalog(session.makeFolder("Work", {"one.txt"}));
    // The path of a file is not accepted as a database folder, and the current folder stays in
    // use.
    EXPECT_EQ(session.call("SetDatabaseFolderPath", {session.path("Work/one.txt")}), QVariant(-50));
    EXPECT_EQ(session.get("databaseFolderPath"), QVariant(session.databaseFolder()));
    EXPECT_EQ(session.set("databaseFolderPath", session.makeFolder("Other", {})), nothing);
    // The count of catalogs belongs to the new folder only after this signal, so each change of
    // folder waits for it.
    session.nextSignal("DatabaseLoaded");
    EXPECT_EQ(session.get("numCatalogs"), QVariant(0u));
    EXPECT_EQ(session.call("SetDatabaseFolderPath", {session.databaseFolder()}), QVariant(0));
    session.nextSignal("DatabaseLoaded");
    EXPECT_EQ(session.get("numCatalogs"), QVariant(1u));
}

TEST(Scripting, LinksFilesAndServicesComeFromOtherPrograms)
{
    Session session;
    session.start();
    // The space, the number sign and the percent sign have a meaning in URLs. toEncoded turns the
    // name into "Odd%20%231%20100%25", and the signal must report the plain path again.
    const QString folder = session.makeFolder("Odd #1 100%", {"lake.txt", "hill.txt", "my.profile"});
    session.call(application + "Open", {QStringList(QUrl::fromLocalFile(folder).toEncoded()), QVariantMap()});
    EXPECT_EQ(session.nextSignal("CatalogingDone").value(0), QVariant(folder));

    // Each entry holds a method, its arguments and the single file it must find. serviceFindFile
    // looks for the name and not the path: lake.jpg finds lake.txt in spite of the other
    // extension, and .profile, with nothing before its dot, finds my.profile.
    const std::tuple<QString, QVariantList, QString> requests[] = {
        {application + "Open", {QStringList("tavrolind://find/file/&begins&name=la"), QVariantMap()},
            "lake.txt"},
        {application + "Open", {QStringList("tavrolind://find/b64quickfind/&name=aGlsbA=="), QVariantMap()},
            "hill.txt"},
        {"Service", {"serviceFindFile", QStringList("/elsewhere/lake.jpg")}, "lake.txt"},
        {"Service", {"serviceFindFile", QStringList("/elsewhere/.profile")}, "my.profile"},
        {"Service", {"serviceFindText", QStringList("hill")}, "hill.txt"},
    };
    for (const auto &[method, arguments, hit] : requests) {
        EXPECT_EQ(session.call(method, arguments), nothing);
        session.nextSignal("SearchDone");
        EXPECT_EQ(found(session), QStringList(hit));
    }
    EXPECT_EQ(session.call("Service", {"noSuchService", QStringList()}), invalidArguments);
    EXPECT_EQ(session.call("NoSuchMethod"), QVariant("UnknownMethod"));

    const QString file = session.path("Lent.tavrolind7");
    ASSERT_TRUE(QFile::copy(QCoreApplication::applicationDirPath() + "/Sample Catalog.tavrolind7", file));
    session.call(application + "Open", {QStringList(QUrl::fromLocalFile(file).toEncoded()), QVariantMap()});
    EXPECT_TRUE(eventually([&] { return session.get("numCatalogs") == 2u; }));
}

TEST(Scripting, AnOpenedToastFileBecomesACatalogAndCanBeKept)
{
    Session session;
    QSettings settings(session.path("config/Tavrolind/Tavrolind.ini"), QSettings::IniFormat);
    settings.setValue("copyToastCatFile", 1);
    // Puts the setting on disk before the program starts and reads it.
    settings.sync();
    const QString folder = session.makeFolder("Discs", {});
    QDir().mkpath(session.path("Desktop"));
    QFile list(folder + "/disc");
    ASSERT_TRUE(list.open(QFile::WriteOnly));
    list.write(
        "<plist><dict><key>Contents</key><array><dict><key>Name</key><string>Disc</string></dict></array>"
        "</dict></plist>");
    list.close();
    // gzip replaces the file disc by disc.ToastCat, which is then handed to the program as an
    // argument.
    ASSERT_EQ(session.runToEnd("gzip", {"-S", ".ToastCat", list.fileName()}), 0);
    session.start({folder + "/disc.ToastCat"});
    EXPECT_TRUE(eventually([&] { return session.get("numCatalogs") == 1u; }));
    EXPECT_TRUE(eventually([&] { return QFile::exists(session.path("Desktop/disc.ToastCat")); }));
}

TEST(Scripting, TheLogNamesWhatADelayedScriptReplaces)
{
    Session session;
    session.start();
    session.catalog(session.makeFolder("Work", {"one.txt", "two.txt"}));
    // Asks for the ids anew at each use, since the program is restarted and reads the catalog
    // again during this test.
    const auto file = [&](int index) {
        return session.elements(session.get("catalogList").toStringList().value(0), "allFiles").value(index);
    };
    const auto comment = [&](int index, const QString &text) {
        return session.ask("SetValue", {file(index), "comment", boxed(text)});
    };
    const auto saved = [&] {
        return QDir(session.databaseFolder()).entryInfoList({"*.tavrolind7"}).value(0);
    };
    const QString theirs = session.path("theirs");
    // The first round leaves a catalog file with the comment "from another computer", which is
    // copied to theirs. The second round saves "from here" in the database folder, so the two
    // files differ in this comment.
    for (const char *text : {"from another computer", "from here"}) {
        comment(0, text).waitForFinished();
        session.call("Quit");
        ASSERT_EQ(session.waitForEnd(), 0);
        // QFile::copy doesn't overwrite, so the second round leaves the copy as it is.
        QFile::copy(saved().filePath(), theirs); // only the first
        session.start();
    }
    ASSERT_EQ(session.call("GetValue", {file(0), "comment"}), QVariant("from here"));

    session.call("SelectCatalogByName", {"Work"});
    session.call("SelectContentItemByName", {"two.txt"});
    // The open question holds up changes, while reading requests are still answered.
    session.call("RunMenuCommand", {"Remove from Catalog", "Item"});
    const QStringList buttons = session.nextSignal("AlertShown").value(2).toStringList();
    const QDBusPendingCall delayed = comment(0, "by a script");
    // std::rename replaces the existing catalog file in one step; QFile::rename would refuse.
    ASSERT_EQ(std::rename(theirs.toUtf8(), saved().filePath().toUtf8()), 0);
    const QDBusPendingCall next = comment(1, "more"); // has the catalog read again
    EXPECT_TRUE(eventually([&] {
        return session.call("GetValue", {file(0), "comment"}) == QVariant("from another computer");
    }));
    // Answers are numbered from 1000 in the order of the buttons. Once the question is closed the
    // delayed change runs, and the log must name the comment it really replaced and not the "from
    // here" that was there when the script asked.
    session.call("AnswerAlert", {1000 + int(buttons.indexOf("Cancel"))});
    EXPECT_TRUE(eventually([&] {
        QFile log(session.path("data/Tavrolind/Tavrolind.log.txt"));
        return log.open(QFile::ReadOnly) && log.readAll().contains("replaced: from another computer");
    }));
}

TEST(Scripting, TheWindowIsDrivenAndItsQuestionsAreAnswered)
{
    Session session;
    session.start();
    const QString catalog = session.catalog(session.makeFolder("Work", {"one.txt", "two.txt"}));
    const auto selected = [&] { return session.names(session.get("selectItemList").toStringList()); };
    session.call("SelectCatalogByName", {"Work"});
    EXPECT_EQ(selected(), QStringList("Work"));
    EXPECT_EQ(session.call("RunMenuCommand", {"As List", "View"}), nothing);
    session.call("RunMenuCommand", {"Content", "Go"});
    session.call("SelectAllContent");
    EXPECT_EQ(selected(), QStringList({"one.txt", "two.txt"}));
    session.call("SelectViewStyle", {0});
    session.call("SelectContentItemByName", {"two.txt"});
    EXPECT_EQ(selected(), QStringList("two.txt"));
    EXPECT_EQ(session.call("RunMenuCommand", {"No Such Item", "View"}), invalidArguments);

    // A name that isn't found clears the selection instead of leaving the old one, so a script
    // can't go on to work with the wrong items.
    for (const char *select : {"SelectContentItemByName", "SelectCatalogByName"}) {
        EXPECT_EQ(session.call(select, {"no such name"}), invalidArguments);
        EXPECT_EQ(selected(), QStringList()) << select;
    }
    EXPECT_EQ(
        session.call("SelectContentItemByName", {"two.txt"}), invalidArguments); // of the catalog before
    session.call("SelectCatalogByName", {"Work"});
    session.call("SelectContentItemByName", {"two.txt"});

    session.call("RunMenuCommand", {"Remove from Catalog", "Item"});
    const QStringList buttons = session.nextSignal("AlertShown").value(2).toStringList();
    EXPECT_EQ(session.call("AnswerAlert", {1002}), invalidArguments);
    // Picks the button that isn't Cancel: 1001 if Cancel comes first, otherwise 1000. There are
    // two buttons, which is why 1002 was refused.
    EXPECT_EQ(session.call("AnswerAlert", {1000 + int(buttons.indexOf("Cancel") == 0)}), nothing);
    EXPECT_TRUE(eventually([&] { return session.elements(catalog, "allFiles").size() == 1; }));
    // Removing an item from the catalog leaves its file on disk.
    EXPECT_TRUE(QFile::exists(session.path("Work/two.txt")));
}

TEST(Scripting, RequestsThatAreStillWaitingFailWhenTheProgramQuits)
{
    Session session;
    session.start();
    const QString catalog = session.catalog(session.makeFolder("Work", {"one.txt"}));
    session.call("SelectCatalogByName", {"Work"});
    session.call("SelectContentItemByName", {"one.txt"});
    session.call("RunMenuCommand", {"Remove from Catalog", "Item"});
    session.nextSignal("AlertShown");
    const QDBusPendingCall waiting = session.ask("SetValue", {catalog, "comment", boxed("later")});
    // The reply to this later request shows that the program has already read the earlier one from
    // the connection.
    session.call("GetValue", {catalog, "comment"}); // so that the program has received it
    session.signalProgram(SIGTERM);
    EXPECT_EQ(Session::answer(waiting), "Failed");
    // The exit code 0 shows that SIGTERM led to an orderly end; a process killed by the signal
    // would give -1.
    EXPECT_EQ(session.waitForEnd(), 0);
}

TEST(Scripting, TheBundledScriptUpdatesAllCatalogs)
{
    Session session;
    session.start();
    const QString north = session.catalog(session.makeFolder("North", {"one.txt"}));
    const QString south = session.catalog(session.makeFolder("South", {"one.txt"}));
    session.makeFolder("North", {"two.txt"});
    session.makeFolder("South", {"two.txt"});
    EXPECT_EQ(session.call("RunMenuCommand", {"Update all catalogs", "Scripts"}), nothing);
    // One signal for each catalog. Those from the first cataloguing were already taken by
    // session.catalog.
    session.nextSignal("CatalogingDone");
    session.nextSignal("CatalogingDone");
    EXPECT_EQ(session.elements(north, "allFiles").size() + session.elements(south, "allFiles").size(), 4);
}
