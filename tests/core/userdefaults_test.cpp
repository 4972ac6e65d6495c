/*
 * Checks the settings in memory against the file they are stored in. The tests share one
 * UserDefaults object and one file, so they use different keys. They set values, call
 * synchronize() to exchange them with the file, and read the file with QSettings as a second
 * opinion. Other programs, a deleted file, a full write limit and several threads come in between.
 * The last two tests call changeSettingsFile() directly on files in a folder of their own.
 */
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/preferences/settingsfile.h"
#include "core/preferences/userdefaults.h"
#include "support/privatemounts.h"

#include <QDir>
#include <QSettings>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <thread>

static UserDefaults &defaults = UserDefaults::standard();

// Writes the file like another program would, and waits until it has a different date.
static void writeFromOutside(const QString &key, const QVariant &value)
{
    // The destructor writes the value when the function ends, so the file is complete for the
    // caller.
    QSettings file(UserDefaults::filePath(), QSettings::IniFormat);
    file.setValue(key, value);
}

TEST(UserDefaults, StoredValuesOverrideDefaultsWhichAreNeverWritten)
{
    defaults.registerDefaults({{"size", 640}, {"name", "Disk"}});
    defaults.set("size", 320);
    EXPECT_EQ(defaults.value("size"), 320);
    EXPECT_EQ(defaults.value("name"), "Disk");
    EXPECT_FALSE(defaults.hasStored("name"));
    defaults.synchronize();
    const QSettings file(UserDefaults::filePath(), QSettings::IniFormat);
    // An INI file holds text, so the number is compared as a string.
    EXPECT_EQ(file.value("size").toString(), "320");
    EXPECT_FALSE(file.contains("name"));
    // Takes away the stored value, and the default beneath it shows again.
    defaults.remove("size");
    EXPECT_EQ(defaults.value("size"), 640);
    EXPECT_FALSE(defaults.value("unknown").isValid());
}

TEST(UserDefaults, EveryKindOfValueCanBeReadBack)
{
    const QVariantMap map = {{"depth", 3}, {"names", QStringList{"a", "b"}}};
    // These are hard to tell apart in an INI file: an empty text and an empty list, a list of one
    // text with a comma, quotes and line ends, and "@Invalid()", which QSettings itself writes for
    // a missing value. The byte array needs its length because it starts with a zero.
    const QVariant values[] = {QString(""), QString(" a, \"b\"; c=\\d\n\u00e9 "), QString("@Invalid()"),
        QByteArray("\0\xff,", 3), QVariantList(), QVariantList{"one, only"}, QVariantList{"x", "y, z"},
        QVariantList{map, map}, map};
    int index = 0;
    for (const QVariant &value : values)
        defaults.set("kind" + QString::number(index++), value);
    defaults.synchronize(); // reads the file again
    // Counts from 0 again to arrive at the same keys as above.
    index = 0;
    for (const QVariant &value : values) {
        const QString key = "kind" + QString::number(index++);
        EXPECT_TRUE(defaults.hasStored(key));
        EXPECT_EQ(defaults.value(key), value) << qPrintable(key);
    }
}

TEST(UserDefaults, ObserversAreToldOnlyOfChanges)
{
    QObject owner;
    int heard = 0;
    defaults.registerDefaults({{"color", "red"}});
    defaults.observe("color", &owner, [&] { ++heard; });
    // Equals the default, so the value that callers get doesn't change and nobody is told.
    defaults.set("color", "red");
    EXPECT_EQ(heard, 0);
    defaults.set("color", "blue");
    defaults.set("color", "blue");
    defaults.set("other", "blue");
    EXPECT_EQ(heard, 1);
    // Is heard because the value goes from blue back to the default red.
    defaults.remove("color");
    EXPECT_EQ(heard, 2);
}

TEST(UserDefaults, ValuesWrittenByAnotherProgramAreReadAndKept)
{
    defaults.set("mine", "1");
    writeFromOutside("theirs", "2");
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    // There was no synchronize() since the other program wrote, so reading has to notice the new
    // file by itself. Its own unsaved value must survive that.
    EXPECT_EQ(defaults.value("theirs"), "2");
    EXPECT_EQ(defaults.value("mine"), "1");
    writeFromOutside("theirs", "3");
    defaults.synchronize();
    EXPECT_EQ(defaults.value("theirs"), "3");
    EXPECT_EQ(QSettings(UserDefaults::filePath(), QSettings::IniFormat).value("mine"), "1");
}

TEST(UserDefaults, ADeletedFileIsWrittenAgainCompletely)
{
    defaults.set("old", "1");
    defaults.synchronize();
    ASSERT_TRUE(QFile::remove(UserDefaults::filePath()));
    // Just one key changes, but the file is gone. Writing only the changes would lose "old", which
    // by now exists in memory alone.
    defaults.set("new", "2");
    EXPECT_EQ(defaults.value("old"), "1");
    defaults.synchronize();
    EXPECT_EQ(QSettings(UserDefaults::filePath(), QSettings::IniFormat).value("old"), "1");
}

TEST(UserDefaults, TheOldFileIsKeptIfTheNewOneIsIncomplete)
{
    defaults.set("long", QString(3000, 'x'));
    defaults.synchronize();
    QByteArray before, after;
    ASSERT_EQ(feLoadFile(UserDefaults::filePath(), &before), 0);

    rlimit usual = {};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    // The file already holds 3000 characters, so writing it again stops after 1000 bytes. The hard
    // limit stays as it was, because a process without privileges can't raise it again.
    const rlimit little = {1000, usual.rlim_max};
    // Going over the limit sends this signal, which would end the program. When it is ignored, the
    // write fails with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ASSERT_EQ(::setrlimit(RLIMIT_FSIZE, &little), 0);
    for (const int tries : {1, 2}) {
        defaults.set("tries", tries);
        defaults.synchronize();
    }
    ::setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    ASSERT_EQ(feLoadFile(UserDefaults::filePath(), &after), 0);
    // The failed tries must leave the old file whole, to the last byte.
    EXPECT_EQ(after, before);

    struct Counter : AlertPresenter {
        // Counts the alert and answers it at once, so the test doesn't wait for anybody.
        int present(const Alert &) override { return ++told, AlertAnswer::FirstButton; }
        int told = 0;
    };
    Installed<Counter> people;
    RunLoop::runFor(0.05);
    // Two tries failed but people are told once, and only when the event loop runs.
    EXPECT_EQ(people->told, 1);
    // Nothing was set since the failure. The value 2 is still waiting and is written now that the
    // limit is lifted.
    defaults.synchronize();
    EXPECT_EQ(QSettings(UserDefaults::filePath(), QSettings::IniFormat).value("tries").toInt(), 2);
}

TEST(UserDefaults, ThreadsCanReadAndWriteAtTheSameTime)
{
    constexpr int threadCount = 6, rounds = 200;
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i) {
        threads.emplace_back([i] {
            const QString key = "thread" + QString::number(i);
            for (int n = 0; n < rounds; ++n) {
                defaults.set(key, n);
                // Threads 0 to 5 each get here 4 times in 200 rounds, at rounds i, i + 50, i + 100
                // and i + 150, so writing the file mixes with the changes of the others.
                if (n % 50 == i)
                    defaults.synchronize();
                EXPECT_EQ(defaults.value(key).toInt(), n);
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    defaults.synchronize();
    const QSettings file(UserDefaults::filePath(), QSettings::IniFormat);
    // Each thread wrote its own key, so its last value, 199, must have reached the file. A lower
    // one would mean that a thread saved an outdated state over it.
    for (int i = 0; i < threadCount; ++i)
        EXPECT_EQ(file.value("thread" + QString::number(i)).toInt(), rounds - 1);
}

TEST(UserDefaults, ReportWhyTheyCannotBeWritten)
{
    const QTemporaryDir home;
    // The order matters: mount() runs only if the process has its own mounts. Where either is
    // refused the test is skipped and doesn't fail.
    if (!hasPrivateMounts() || ::mount("none", home.path().toUtf8(), "tmpfs", MS_RDONLY, nullptr) != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    const auto write = [&](const QString &name) {
        return changeSettingsFile(home.filePath(name), [](QVariantHash &values) { values["a"] = 1; });
    };
    // Here folders have to be created first, and that gives the error of the read-only disk.
    // Below, the folder exists and the file itself is refused.
    EXPECT_EQ(write("config/Tavrolind/Tavrolind.ini"), EROFS) << "not that the disk is full";
    EXPECT_EQ(write("Tavrolind.ini"), Result::AccessDenied);
}

TEST(UserDefaults, KeepACopyOfADamagedFile)
{
    const QTemporaryDir home;
    const QString path = home.filePath("Tavrolind.ini");
    const auto copyOf = [&](const QByteArray &content) {
        EXPECT_EQ(feSaveFile(path, content), 0);
        QString damaged;
        // The change must succeed even if the file is damaged. The path of the copy arrives in
        // `damaged`, which stays empty if none was needed, so the load below may fail and leave
        // `copy` empty.
        EXPECT_EQ(changeSettingsFile(
                      path, [](QVariantHash &values) { values["a"] = 1; }, &damaged),
            0);
        QByteArray copy;
        feLoadFile(damaged, &copy);
        return copy;
    };
    // Comments, spaces around "=", a repeated key and an escaped group name are unusual but
    // readable, so no copy is made.
    EXPECT_EQ(copyOf("; as people write it\r\n[General]\r\na = 2\r\na=3\r\n\r\n[%General]\r\nb/c=d\r\n"), "");
    // The first has a quote that isn't closed and would swallow the lines after it, the second
    // ends in a line without "=". The copy must hold the exact old bytes, so that people can still
    // rescue their values.
    for (const char *damaged : {"[General]\na=\"2\nb=3\nc=4\n", "[General]\na=2\ndbFold"})
        EXPECT_EQ(copyOf(damaged), damaged);
}
