/*
 * Checks that desktop entries carry names and arguments unchanged to a program, and which programs
 * are offered for a file. The first test starts a script that writes down its arguments, through
 * GLib's gio tool and then through platform::launch. The second fills a private data folder with
 * two entries and asks for the programs that open a Java archive.
 */
#include "platform/desktop/applications.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

// GLib reads the desktop entry that we write, and starts the program with the original arguments.
TEST(DesktopEntries, UnusualNamesAndArgumentsReachTheProgram)
{
    const QTemporaryDir home;
    const QString program = home.filePath("a \"b\" $HOME `c` \\d.sh"), heard = home.filePath("heard");
    // The %u inside this text must arrive literally, whereas the separate argument "%u" in the
    // entry below is replaced by the address.
    const QString argument = "x; $(y) %u\\n 'z'";
    const auto write = [](const QString &path, const QByteArray &content) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    // The script writes to another name and then renames the file, so the waiting test can't read
    // half an answer.
    write(program,
        "#!/bin/sh\nprintf '%s|' \"$@\" >'" + heard.toUtf8() + ".new'\nmv '" + heard.toUtf8() + ".new' '"
            + heard.toUtf8() + "'\n");
    const QString entry = home.filePath("entry.desktop");
    write(entry,
        "[Desktop Entry]\nType=Application\nName=Odd\n" + platform::entryLine("TryExec", program) + '\n'
            + platform::entryLine("Exec", platform::entryCommand({program, argument, "%u"})) + '\n');
    EXPECT_EQ(QProcess::execute("desktop-file-validate", {entry}), 0);
    EXPECT_EQ(QProcess::execute("gio", {"launch", entry, "tavrolind://launch"}), 0);
    // Waits because the launched program runs on its own. Removing the answer afterwards keeps the
    // next call from reading the old one.
    const auto hears = [&](const QString &arguments) {
        ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::exists(heard); }, 30'000));
        QFile answer(heard);
        ASSERT_TRUE(answer.open(QFile::ReadOnly));
        EXPECT_EQ(answer.readAll(), arguments.toUtf8());
        answer.remove();
    };
    hears(argument + "|tavrolind://launch|");
    // %c becomes the entry's name, and %U becomes the files, with "/a b" staying one argument.
    EXPECT_TRUE(platform::launch({"Odd", {}, {program, "-title", "%c", "%U"}}, {"/a b"}));
    hears("-title|Odd|/a b|");
}

TEST(DesktopEntries, ProgramsThatWouldRunTheFileAreNotOffered)
{
    const QTemporaryDir data;
    ASSERT_TRUE(QDir(data.path()).mkpath("applications"));
    // The entries differ in name and type. A .jar file is also a zip archive, so "Archives" may
    // open it, while the program for the Java type would run it.
    for (const auto &[name, kind] : {std::pair("Java", "x-java-archive"), std::pair("Archives", "zip")}) {
        QFile entry(data.filePath("applications/" + QString(name) + ".desktop"));
        ASSERT_TRUE(entry.open(QFile::WriteOnly));
        entry.write(QByteArray("[Desktop Entry]\nExec=sh %f\nName=") + name + "\nMimeType=application/" + kind
            + ";\n");
    }
    qputenv("XDG_DATA_HOME", data.path().toUtf8());
    QStringList names;
    for (const platform::Application &application : platform::applicationsFor("game.jar"))
        names << application.name;
    EXPECT_TRUE(names.contains("Archives"));
    EXPECT_FALSE(names.contains("Java"));
}
