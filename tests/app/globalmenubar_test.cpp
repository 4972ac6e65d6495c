/*
 * Follows the login entry of the helper through its life: written, edited by a person, activated
 * again, moved and removed. Activation for an unchanged path must keep edits, while a new path
 * replaces the entry.
 */
#include "app/globalmenubar.h"

#include <QFile>
#include <QProcess>
#include <gtest/gtest.h>

static QByteArray loginEntry()
{
    QFile file(TRGlobalMenuBar::launchAgentPath());
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

TEST(GlobalMenuBar, LeavesWhatPeopleChoseForTheirLoginUntilTheProgramMoves)
{
    TRGlobalMenuBar::activateLaunchAgentForHelperApp("/old place/skelmar");
    // The blank in "/old place" checks that the path is written in a form the validator accepts.
    EXPECT_EQ(QProcess::execute("desktop-file-validate", {TRGlobalMenuBar::launchAgentPath()}), 0);
    QFile file(TRGlobalMenuBar::launchAgentPath());
    ASSERT_TRUE(file.open(QFile::Append));
    file.write("Hidden=true\n");
    file.close();
    TRGlobalMenuBar::activateLaunchAgentForHelperApp("/old place/skelmar");
    EXPECT_TRUE(loginEntry().contains("Hidden"));
    TRGlobalMenuBar::activateLaunchAgentForHelperApp("/new/skelmar");
    // This also proves that the entry could be read; a missing file would pass the check for
    // "Hidden" below as well.
    EXPECT_TRUE(loginEntry().contains("TryExec=/new/skelmar\n"));
    EXPECT_FALSE(loginEntry().contains("Hidden"));
    TRGlobalMenuBar::removeLaunchAgent();
    EXPECT_FALSE(file.exists());
}
