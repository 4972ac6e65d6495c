/*
 * Tests the log console, the credits, the license agreement, the first start and the Help menu.
 * Most tests create the windows in their own process, while one starts the whole program in a
 * Session and reads its settings after it has quit. What would leave the program is caught: a
 * script takes the place of xdg-open and notes the address, and a small local server answers the
 * search for updates. The tests that set a preference reset it, so that the next one doesn't
 * depend on it.
 */
#include "app/mainmenu.h"
#include "app/shell/aboutwindow.h"
#include "app/shell/agreement.h"
#include "app/shell/helpcommands.h"
#include "app/shell/logconsole.h"
#include "app/shell/samplecatalog.h"
#include "controls/settings/settingswindow.h"
#include "core/base/log.h"
#include "core/files/bundledfile.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "session.h"
#include "support/alertanswers.h"
#include "support/filecontent.h"

#include <QApplication>
#include <QCheckBox>
#include <QDir>
#include <QElapsedTimer>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>
#include <QUrlQuery>
#include <gtest/gtest.h>
#include <thread>

namespace {
// Compares titles without the & that marks the shortcut key. A missing button throws, so callers
// can use the result without a check.
QPushButton *buttonTitled(const QWidget *window, const QString &title)
{
    for (QPushButton *button : window->findChildren<QPushButton *>()) {
        if (button->text().remove('&') == title)
            return button;
    }
    throw std::runtime_error("no button " + title.toStdString());
}

// For the rest of the test, xdg-open only writes down what it is asked to open.
class NotingBrowser {
public:
    NotingBrowser()
    {
        const QString opener = m_folder.filePath("xdg-open");
        // $0 is the path of the script itself, so the note appears beside it. It is written under
        // another name and then moved, so that a test which waits for the file can't read half an
        // address.
        EXPECT_EQ(feSaveFile(opener, "#!/bin/sh\necho \"$1\" >\"$0.new\" && mv \"$0.new\" \"$0.txt\"\n"), 0);
        QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner);
        // The folder comes first in the search path, so this script is found before the system's
        // own.
        qputenv("PATH", m_folder.path().toUtf8() + ':' + qgetenv("PATH"));
        qputenv("DISPLAY", ":none");
    }

    // Waits for the note and deletes it, so that the next call waits for a new one. Call it after
    // each opened link: a second link would overwrite the note of the first.
    QString nextAddress() const
    {
        const QString note = m_folder.filePath("xdg-open.txt");
        EXPECT_TRUE(eventually([&] { return QFile::exists(note); }));
        const QString address = contentOf(note).trimmed();
        QFile::remove(note);
        return address;
    }

private:
    const QTemporaryDir m_folder;
};

// Answers each request with the bytes in `answer` and makes the program look for updates here as
// long as the server exists.
struct FeedServer : QTcpServer {
    FeedServer()
    {
        // Without a given port the system picks a free one, so the address can be composed only
        // after this.
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        address.set("http://127.0.0.1:" + QString::number(serverPort()));
        connect(this, &QTcpServer::newConnection, [this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [this, socket] {
                // Peeking leaves the bytes in the buffer. If the request arrives in pieces, the
                // next signal sees it from its beginning again, until the empty line that ends the
                // headers is there.
                if (!socket->peek(1 << 16).endsWith("\r\n\r\n"))
                    return;
                socket->write("HTTP/1.0 " + answer);
                // The answer doesn't state its length, so closing the connection is what marks its
                // end. Bytes still waiting are sent before that.
                socket->disconnectFromHost();
            });
        });
    }
    ~FeedServer() override { address.reset(); }

    const Pref<QString> address{"updateFeedAddress"};
    // Begins with the status code, as "HTTP/1.0 " is put before it. It is read when a request
    // arrives, so set it before triggering one.
    QByteArray answer;
};
}

TEST(Console, ShowsTheEndOfTheLogWithoutACutCharacter)
{
    // 2560 lines of 100 bytes less the last two. With the two bytes of "ä" that makes 256,000,
    // which is shown in full. With the three bytes of "€" it is one byte more, so the cut falls
    // inside that character and all of it has to go. The third case ends in an unfinished
    // character, which is dropped too.
    const QByteArray lines = (QByteArray(99, 'x') + '\n').repeated(2560).chopped(2); // 255,998 bytes
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"ä" + lines, "ä" + lines}, {"€" + lines, lines}, {"text" + QByteArray("€").first(2), "text"}};
    for (const auto &[stored, shown] : cases) {
        ASSERT_EQ(feSaveFile(tavLogFilePath(), stored), 0);
        TavLogConsole console;
        console.showGUI();
        // Compares with == so that a failure prints the size and not a quarter of a megabyte of
        // text.
        EXPECT_TRUE(console.findChild<QPlainTextEdit *>()->toPlainText().toUtf8() == shown) << stored.size();
    }
}

TEST(Console, FollowsAFloodOfLinesTenTimesASecondAndClears)
{
    TavLogConsole console;
    console.showGUI();
    const auto *view = console.findChild<QPlainTextEdit *>();
    int reloads = 0;
    QObject::connect(view, &QPlainTextEdit::textChanged, [&] { ++reloads; });
    QElapsedTimer clock;
    clock.start();
    for (int line = 0; line < 200; ++line) {
        // Lines may come from any thread, so each is written by a new one. Joining it at once
        // keeps the lines in order.
        std::thread(tavLogAppendStringToLogFile, QString("line %1\n").arg(line)).join();
        QCoreApplication::processEvents();
    }
    EXPECT_TRUE(eventually([&] { return view->toPlainText().endsWith("line 199\n"); }));
    // One reload per 100 ms and one more for the start: after 250 ms, at most 3 are allowed for
    // any number of lines.
    EXPECT_LE(reloads, clock.elapsed() / 100 + 1);
    EXPECT_EQ(view->verticalScrollBar()->value(), view->verticalScrollBar()->maximum());

    buttonTitled(&console, "Clear")->click();
    EXPECT_EQ(view->toPlainText(), "");
    EXPECT_EQ(tavLogFileSize(), 0u);
}

TEST(About, CreditsWaitRollToTheirEndWaitAndBeginAgain)
{
    QSRAboutController about;
    about.showGUI();
    const QScrollBar *bar = about.findChild<QTextBrowser *>()->verticalScrollBar();
    // There is nothing to scroll until the text has been laid out.
    ASSERT_TRUE(eventually([&] { return bar->maximum() > 0; }));
    about.hide(); // from here on, the test advances the credits
    about.show();
    // Advances the credits by hand and returns their position, so the test needs no waiting.
    const auto after = [&](int ticks) {
        while (ticks-- > 0)
            about.textScroller();
        return bar->value();
    };
    // One full round: the pause at the top, one step per tick down to the end, the same pause
    // there, and then a single tick back to the top.
    EXPECT_EQ(after(QSRAboutController::ticksOfPause), 0);
    EXPECT_EQ(after(bar->maximum()), bar->maximum());
    EXPECT_EQ(after(QSRAboutController::ticksOfPause), bar->maximum());
    EXPECT_EQ(after(1), 0);
}

TEST(Agreement, IsAskedUntilPeopleTickAndContinue)
{
    const Pref<int> accepted("LAShownV");
    accepted.reset();
    const auto ask = [](const char *button) {
        // The agreement blocks until it is closed, so the click is queued first and runs inside
        // the dialog's event loop. Without a button name, the window is closed instead, which must
        // count as a refusal.
        QTimer::singleShot(0, [button] {
            QWidget *window = QApplication::activeModalWidget();
            // Checked before the box is ticked, as ticking is what enables the button.
            EXPECT_FALSE(buttonTitled(window, "Continue")->isEnabled());
            window->findChild<QCheckBox *>()->click();
            button ? buttonTitled(window, button)->click() : void(window->close());
        });
        return QSRLicenseAgreementController::showLicenseAgreementWindow(nullptr);
    };
    EXPECT_FALSE(ask("Quit"));
    EXPECT_FALSE(ask(nullptr));
    EXPECT_FALSE(accepted.isStored());
    EXPECT_TRUE(ask("Continue"));
    EXPECT_EQ(accepted.get(), 1);
    // No click is queued this time: if the window appeared again, nothing would close it.
    EXPECT_TRUE(QSRLicenseAgreementController::showLicenseAgreementWindow(nullptr));
    accepted.reset();
}

TEST(FirstStart, UnattendedGetsTheSampleAndAgreesToNothing)
{
    Session session;
    const QString settings = session.path("config/Tavrolind/Tavrolind.ini");
    // Without its settings the program takes this for a first start.
    ASSERT_TRUE(QFile::remove(settings));
    session.start();
    const QStringList catalogs = session.elements("", "catalogList");
    ASSERT_EQ(session.names(catalogs), QStringList("Sample Catalog"));
    EXPECT_TRUE(session.names(session.elements(catalogs[0], "allFiles")).contains("Sunset.jpg"));
    session.call("Quit");
    // The settings are read after the program has ended, when they must have been written.
    EXPECT_EQ(session.waitForEnd(), 0);
    const QString stored = contentOf(settings);
    EXPECT_TRUE(stored.contains("InstalledSampleCatalog=1"));
    EXPECT_FALSE(stored.contains("LAShownV") || stored.contains("WhatsNew"));
}

TEST(FirstStart, TheSampleReplacesNothingAndDoesNotNameTheComputerThatMadeIt)
{
    const QString name = "Sample Catalog.tavrolind7";
    const QByteArray sample = contentOf(bundledFilePath(name));
    // Shows that texts can be found in the raw bytes at all. Otherwise the two checks after it
    // would prove nothing.
    EXPECT_TRUE(sample.contains("The sun goes down in the bay"));
    EXPECT_FALSE(sample.contains("sample-scratch"));
    const QByteArray host = QSysInfo::machineHostName().toUtf8();
    EXPECT_FALSE(host.size() > 5 && sample.contains(host)); // a short name could be in it by chance

    const QTemporaryDir database;
    const Pref<int> installed("InstalledSampleCatalog");
    // A mark left from an earlier installation could keep the sample from being installed, and the
    // test would pass without trying anything.
    installed.reset();
    ASSERT_EQ(feSaveFile(database.filePath(name), "mine"), 0);
    installSampleCatalog(database.path());
    // Hidden files count too, so neither a second copy nor a temporary file may remain.
    EXPECT_EQ(QDir(database.path()).entryList(QDir::Files | QDir::Hidden), QStringList(name));
    EXPECT_EQ(contentOf(database.filePath(name)), "mine");
    installed.reset();
}

TEST(HelpMenu, HasNoLinksBeforeThereIsAWebSite)
{
    QObject program;
    offerHelpCommands(&program);
    const MainMenu bar;
    for (const char *title : {"Forum", "User's Guide", "Send Feedback"})
        EXPECT_EQ(bar.enabledItem(title, "Help"), nullptr) << title;
    EXPECT_TRUE(std::unique_ptr<QPushButton>(helpButton(HelpTopic::IgnoreLists))->isHidden());
}

TEST(HelpMenu, OpensLinksAndAMailThatNamesTheSystem)
{
    Prefs::hasWebSite.set(true);
    // Resets the preference however the test ends, since the other tests expect that there is no
    // web site.
    const auto forget = qScopeGuard([] { Prefs::hasWebSite.reset(); });
    const NotingBrowser browser;
    QObject program;
    offerHelpCommands(&program);
    const MainMenu bar;
    EXPECT_EQ(bar.enabledItem("Check for Updates", "Help"), nullptr);
    bar.enabledItem("Forum", "Help")->trigger();
    EXPECT_EQ(browser.nextAddress(), "https://tavrolind.example/forum/phpBB3");
    std::unique_ptr<QPushButton>(helpButton(HelpTopic::IgnoreLists))->click();
    EXPECT_EQ(browser.nextAddress(), "https://tavrolind.example/guide/ignore-lists");

    bar.enabledItem("Send Feedback", "Help")->trigger();
    const QString mail = browser.nextAddress();
    // After "body=" there may be just letters, digits, a few signs and percent codes, so spaces
    // and line breaks have to be encoded.
    EXPECT_TRUE(
        mail.contains(QRegularExpression(R"(^mailto:[^?]+\?subject=Tavrolind%20Feedback&body=[-\w.~%]+$)")))
        << qPrintable(mail);
    const QString body = QUrlQuery(QUrl(mail)).queryItemValue("body", QUrl::FullyDecoded);
    EXPECT_TRUE(body.startsWith("Tavrolind " TAVROLIND_VERSION " (") && body.endsWith("\n\n\n"));
    EXPECT_TRUE(body.contains(QSysInfo::prettyProductName())) << qPrintable(body);
}

TEST(HelpMenu, ChecksForUpdatesAndOffersOnlyNewerVersions)
{
    const NotingBrowser browser;
    FeedServer server;
    QObject program;
    offerHelpCommands(&program);
    const MainMenu bar;
    QString told;
    // The first button agrees to what an alert offers, which for a new version means opening its
    // link.
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told = alert.message;
        return AlertAnswer::FirstButton;
    });
    const auto feed = [](const QByteArray &version) -> QByteArray {
        return "200 OK\r\n\r\n<rss><item><version>" + version + "</version><link>https://a.example/" + version
            + "</link></item></rss>";
    };
    // A version with ".0" appended counts as the same one. A login page that arrives with status
    // 200 is a failure, not an answer. The newer version comes last because it is the case whose
    // link is read afterwards.
    const std::pair<QByteArray, QString> cases[] = {
        {feed(TAVROLIND_VERSION ".0"), "You have the latest version."},
        {"404 Not Found\r\n\r\n", "Could not check for updates."},
        {"200 OK\r\n\r\n<html>Please log in</html>", "Could not check for updates."},
        {feed("100.1"), "Tavrolind 100.1 is available."},
    };
    for (const auto &[answer, message] : cases) {
        server.answer = answer;
        // Cleared before the request, so that the wait below ends with the alert of this round.
        told.clear();
        bar.enabledItem("Check for Updates", "Help")->trigger();
        ASSERT_TRUE(eventually([&] { return !told.isEmpty(); }));
        EXPECT_EQ(told, message);
    }
    EXPECT_EQ(browser.nextAddress(), "https://a.example/100.1");
}
