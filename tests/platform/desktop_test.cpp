/*
 * Runs the desktop functions against a D-Bus service that the test controls: it replies from the
 * tables answers and errors, and it records calls and arguments. Answers are therefore set before
 * the function is called, and results that arrive later need QTest::qWaitFor, which runs the event
 * loop. Where programs are started instead of services, shell scripts in a temporary folder at the
 * front of PATH take the calls and leave files as evidence.
 */
#include "platform/desktop/desktop.h"
#include "platform/desktop/panel.h"

#include "platform/desktop/darkmode.h"
#include "platform/desktop/netservice.h"
#include "platform/volumes/volumes.h"
#include "support/desktopservices.h"
#include "support/privatemounts.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusUnixFileDescriptor>
#include <QDBusVariant>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTest>
#include <cerrno>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace platform;

TEST_F(Desktop, ShowsFilesInTheFileManager)
{
    offer("org.freedesktop.FileManager1");
    EXPECT_TRUE(revealFiles({"/home/ann/50% #1.jpg"}));
    ASSERT_TRUE(QTest::qWaitFor([&] { return service.wasCalled("ShowItems"); }));
    // The path has to become a URL: % turns into %25, the space into %20 and # into %23. A bare #
    // would start a fragment and cut off the name.
    EXPECT_EQ(
        service.arguments["ShowItems"][0].toStringList(), QStringList("file:///home/ann/50%25%20%231.jpg"));
}

TEST_F(Desktop, NotificationsArePlainText)
{
    offer("org.freedesktop.Notifications");
    // A service with body-markup reads the text as markup, so <b> would vanish unless it is
    // escaped.
    service.answers["GetCapabilities"] = QStringList{"body", "body-markup"};
    EXPECT_TRUE(notify("Done", "<b> & more"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return service.wasCalled("Notify"); }));
    const QVariantList arguments = service.arguments["Notify"];
    // Checked with ASSERT because the lines below index the list: summary at 3 and body at 4.
    ASSERT_EQ(arguments.size(), 8);
    EXPECT_EQ(arguments[3], "Done");
    EXPECT_EQ(arguments[4], "&lt;b&gt; &amp; more");
}

TEST_F(Desktop, SaysWhetherWindowsAreDark)
{
    const auto choice = [](uint value) { return QVariant::fromValue(QDBusVariant(value)); };
    offer("org.freedesktop.portal.Desktop");
    service.answers["Read"] = choice(1);
    EXPECT_EQ(desktopIsDark(), true);
    // Here the value 2 sits in two variants, one inside the other. Both forms of the reply must be
    // understood.
    service.answers["Read"] = QVariant::fromValue(QDBusVariant(choice(2)));
    EXPECT_EQ(desktopIsDark(), false);
    service.answers["Read"] = choice(0);
    EXPECT_EQ(desktopIsDark(), std::nullopt);

    QObject context;
    int changes = 0;
    watchDesktopIsDark(&context, [&] { ++changes; });
    // Only the second signal is about dark windows, so the first must not be counted.
    for (const char *key : {"accent-color", "color-scheme"}) {
        QDBusMessage news = QDBusMessage::createSignal(
            "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged");
        news << "org.freedesktop.appearance" << key << choice(1);
        QDBusConnection("services").send(news);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return changes > 0; }));
    // Gives a surplus call time to arrive; without this, the count could be read too early.
    QTest::qWait(20);
    EXPECT_EQ(changes, 1);
}

TEST_F(Desktop, NoticesWhenThePanelStartsToAcceptIcons)
{
    QObject context;
    int begins = 0;
    EXPECT_FALSE(panelTakesIcons());
    watchPanelTakesIcons(&context, [&] { ++begins; });
    // The answer is ready before the name appears on the bus, and no signal follows. The
    // appearance of the service has to be enough to notice the change.
    service.answers["IsStatusNotifierHostRegistered"] = true;
    offer("org.kde.StatusNotifierWatcher");
    EXPECT_TRUE(QTest::qWaitFor([&] { return begins > 0; }, 30'000));
}

TEST_F(Desktop, StaysAwakeDuringLongWork)
{
    offer("org.freedesktop.login1");
    // The pipe shows how long the lock is held: its read end reports a hang-up as soon as no copy
    // of the write end is open.
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    service.answers["Inhibit"] = QVariant::fromValue(QDBusUnixFileDescriptor(ends[1]));
    {
        const StayAwake awake("Cataloging");
        EXPECT_TRUE(awake.works());
        // The stored answer and the recorded arguments may hold duplicates of the descriptor. They
        // and our own write end must go, so that only the StayAwake object keeps the pipe open.
        service.answers.clear();
        service.arguments.clear();
        close(ends[1]);
        struct pollfd end = {ends[0], POLLIN, 0};
        EXPECT_EQ(poll(&end, 1, 0), 0) << "still held";
    }
    struct pollfd end = {ends[0], POLLIN, 0};
    // poll reports the hang-up although only POLLIN was requested. The timeout allows for a
    // release that takes a moment.
    EXPECT_EQ(poll(&end, 1, 5000), 1) << "let go";
    close(ends[0]);
}

TEST_F(Desktop, EjectsThroughTheDiskService)
{
    const char *folder = "/media/stick";
    // The tmpfs is given /dev/sdz1 as its source, so the mount table names a device although none
    // is needed.
    if (!hasPrivateMounts() || mount("none", "/media", "tmpfs", 0, "size=1m") != 0 || mkdir(folder, 0700) != 0
        || mount("/dev/sdz1", folder, "tmpfs", 0, "size=1m") != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    offer("org.freedesktop.UDisks2");
    service.answers["ResolveDevice"] =
        QVariant::fromValue(QList<QDBusObjectPath>{QDBusObjectPath("/block/sdz1")});
    // The path "/" stands for no object in UDisks: the volume is not an unlocked encrypted one.
    service.answers["CryptoBackingDevice"] = QVariant::fromValue(QDBusObjectPath("/"));
    service.answers["Drive"] = QVariant::fromValue(QDBusObjectPath("/drive"));
    service.answers["Ejectable"] = true;
    EXPECT_EQ(ejectVolume(folder), 0);
    // The order matters: the volume is unmounted before its drive is ejected, and the drive is
    // first asked whether it can eject.
    EXPECT_EQ(service.calls.join(' ').toStdString(),
        "ResolveDevice Unmount CryptoBackingDevice Drive Ejectable Eject");

    service.errors["Unmount"] = "org.freedesktop.UDisks2.Error.DeviceBusy";
    EXPECT_EQ(ejectVolume(folder), EBUSY);
    service.errors["Unmount"] = "org.freedesktop.UDisks2.Error.NotAuthorizedDismissed";
    EXPECT_EQ(ejectVolume(folder), EPERM);
}

TEST_F(Desktop, FindsServicesInTheNetwork)
{
    QObject context;
    // Turns the callback into a return value. A failure arrives as an empty host with port 0,
    // which gives ":0".
    const auto found = [&] {
        std::optional<QString> place;
        resolveNetService({"Studio", "_x._tcp", "local"}, 60'000, &context,
            [&](const QString &host, quint16 port) { place = host + ':' + QString::number(port); });
        EXPECT_TRUE(QTest::qWaitFor([&] { return place.has_value(); }, 60'000));
        return place.value_or(QString()).toStdString();
    };
    EXPECT_EQ(found(), ":0") << "without Avahi";
    offer("org.freedesktop.Avahi");
    // The port needs the exact type quint16, since a plain int would be sent as another D-Bus
    // type. The reply has both a host name and an address, and the address is expected in the
    // result.
    service.answers["ResolveService"] = QVariantList{2, 0, "Studio", "_x._tcp", "local", "studio.local", 0,
        "192.0.2.7", QVariant::fromValue<quint16>(8080), QStringList(), 5u};
    EXPECT_EQ(found(), "192.0.2.7:8080");
    // The first two arguments, interface and protocol, are skipped.
    EXPECT_EQ(service.arguments["ResolveService"].mid(2, 3), QVariantList({"Studio", "_x._tcp", "local"}));
    service.errors["ResolveService"] = "org.freedesktop.Avahi.TimeoutError";
    EXPECT_EQ(found(), ":0");
}

TEST(Opener, ReportsLaterThatNoProgramCanOpenAFile)
{
    const QTemporaryDir folder;
    enum What { Opens, Reveals, Mails };
    // Installs the script under the name of the program to be started, calls the function and
    // returns whether tell was called. The wait ends with that call or with the file "ended",
    // which a successful script creates.
    const auto isToldAfter = [&](const char *script, What what = Opens) {
        QFile opener(folder.filePath(what == Mails ? "xdg-email" : "xdg-open"));
        EXPECT_TRUE(opener.open(QFile::WriteOnly));
        opener.write(script);
        opener.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        // Linux refuses to execute a file that is still open for writing, so it is closed before
        // the call.
        opener.close();
        bool wasTold = false;
        const auto tell = [&] { wasTold = true; };
        EXPECT_TRUE(what == Mails ? composeMail({"/etc/fstab"}, tell)
                : what == Reveals ? revealFiles({"/etc/fstab"}, tell)
                                  : openWithDesktop("https://127.0.0.1/a map", tell));
        const QString end = folder.filePath("ended");
        EXPECT_TRUE(QTest::qWaitFor([&] { return wasTold || QFile::exists(end); }, 30'000));
        QTest::qWait(20);
        // The script has no write permission, so an ordinary user could not open it again for the
        // next case.
        QFile::remove(opener.fileName());
        return wasTold;
    };
    qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
    qputenv("DISPLAY", ":none");
    EXPECT_TRUE(isToldAfter("#!/bin/sh\nexit 3\n"));
    EXPECT_TRUE(isToldAfter("#!/bin/sh\nexit 3\n", Reveals)) << "there is no file manager";
    EXPECT_TRUE(isToldAfter("#!/bin/sh\nexit 3\n", Mails)) << "there is no mail program";
    EXPECT_FALSE(isToldAfter("#!/bin/sh\ntest \"$1\" = 'https://127.0.0.1/a map' && : >\"${0%/*}/ended\"\n"));
}

// Some desktops start programs without a question, and on exFAT every file is executable.
TEST_F(Desktop, ProgramsAreShownAndNeverStarted)
{
    const QTemporaryDir folder;
    const auto make = [&](const QString &name, const QByteArray &content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        return file.fileName();
    };
    // Appends the name of each file it is asked to open to xdg-open.log beside itself.
    make("xdg-open", "#!/bin/sh\nbasename \"$1\" >>\"$0.log\"\n");
    qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
    qputenv("DISPLAY", ":none");
    offer("org.freedesktop.FileManager1");

    const QByteArray launcher = "[Desktop Entry]\nType=Application\nName=a\nExec=sh -c true\n";
    // The literal is split because \x would also take the E as a hex digit. Explicit lengths keep
    // the zero bytes: 7 + 9 + 3 + 99 = 118 bytes.
    const QByteArray elf = QByteArray("\x7F"
                                      "ELF\2\1\1",
                               7)
        + QByteArray(9, 0) + QByteArray("\2\0\x3E", 3) + QByteArray(99, 0);
    // Neither name nor content is enough alone: photo.jpg is a program by its content, a.jar by
    // its name. U+202E reverses the text after it, so the first name is displayed with .jpg at its
    // end.
    const std::pair<QString, QByteArray> programs[] = {{"Holiday\u202Egpj.desktop", launcher},
        {"launcher without an extension", launcher}, {"Setup", elf}, {"photo.jpg", elf}, {"a.AppImage", elf},
        {"a.jar", "PK\3\4"}, {"a.exe", "MZ"}};
    for (const auto &[name, content] : programs) {
        // Otherwise the ShowItems call for the previous program would satisfy the wait.
        service.calls.clear();
        EXPECT_TRUE(openWithDesktop(make(name, content)));
        EXPECT_TRUE(QTest::qWaitFor([&] { return service.wasCalled("ShowItems"); })) << qPrintable(name);
    }
    EXPECT_TRUE(openWithDesktop(make("notes.txt", "echo")));
    const QString log = folder.filePath("xdg-open.log");
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFileInfo(log).size() > 0; }, 30'000));
    QFile opened(log);
    EXPECT_TRUE(opened.open(QFile::ReadOnly));
    // The text file is executable too, yet it is opened. As the log is only appended to, a single
    // line also proves that no program before it reached xdg-open.
    EXPECT_EQ(opened.readAll(), "notes.txt\n");
}

TEST(DesktopAlone, ReturnsFalseAtOnce)
{
    for (const char *name : {"DBUS_SESSION_BUS_ADDRESS", "XDG_RUNTIME_DIR", "DISPLAY", "WAYLAND_DISPLAY"})
        qunsetenv(name);
    // Without this variable, D-Bus would use the default address of the system bus, so it is set
    // to a socket that does not exist.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nowhere");
    QElapsedTimer timer;
    timer.start();
    EXPECT_FALSE(revealFiles({"/etc/fstab"}));
    EXPECT_FALSE(openWithDesktop("/etc/fstab"));
    EXPECT_FALSE(notify("Title", "Text"));
    EXPECT_EQ(desktopIsDark(), std::nullopt);
    EXPECT_FALSE(StayAwake("Cataloging").works());
    EXPECT_LT(timer.elapsed(), 1000);
}
