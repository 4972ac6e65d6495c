/*
 * Registers the running test program for links with the scheme db-test and checks the result from
 * three sides: the validity of the desktop entry, the default that xdg-mime reports and the
 * applications found for the scheme.
 */
#include "platform/desktop/linkhandler.h"

#include "platform/desktop/applications.h"

#include <QCoreApplication>
#include <QProcess>
#include <QStandardPaths>
#include <gtest/gtest.h>

TEST(LinkHandler, TheDesktopOpensLinksWithThisProgram)
{
    ASSERT_EQ(platform::openLinksWithUs("db-test", "links-test.desktop", "Program"), 0);
    const QString entry = QStandardPaths::locate(QStandardPaths::ApplicationsLocation, "links-test.desktop");
    EXPECT_EQ(QProcess::execute("desktop-file-validate", {entry}), 0);
    QProcess query;
    query.start("xdg-mime", {"query", "default", "x-scheme-handler/db-test"});
    ASSERT_TRUE(query.waitForFinished());
    EXPECT_EQ(query.readAllStandardOutput().trimmed(), "links-test.desktop");
    const QList<platform::Application> openers = platform::applicationsForScheme("db-test");
    ASSERT_EQ(openers.size(), 1);
    // In a desktop entry, %u marks where the link is inserted.
    EXPECT_EQ(openers.first().command, QStringList({QCoreApplication::applicationFilePath(), "%u"}));
}
