/*
 * Types three paths into the file dialog and checks that the typed folder alone comes back,
 * without any that the dialog had selected by itself.
 */
#include "controls/dialogs/folderdialog.h"
#include "controls/look/schemestyle.h"
#include "support/dialogs.h"

#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QListView>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

TEST(FolderDialog, TakesOnlyTheFolderThatPeopleType)
{
    useSchemeStyle();
    const QTemporaryDir home;
    // Qt most often leaves folders selected whose names are a single letter.
    const QString start = QDir(home.path()).canonicalPath() + "/a/b/c/d/e";
    ASSERT_TRUE(QDir(start).mkpath("Pictures/Italy"));
    for (const QString typed : {"/Pictures", "/Pictures/", "/Pictures/Italy"}) {
        QFileDialog panel;
        letChooseSeveralFolders(panel);
        // Set up first, because askForFolders returns when the dialog is closed. The list is
        // filled before the typing, so that folders selected during loading are part of the test.
        // In the result, cleanPath drops the final slash of /Pictures/.
        inNextDialog([&](QWidget &dialog) {
            const auto *shown = panel.findChild<QListView *>("listView");
            EXPECT_TRUE(QTest::qWaitFor([&] { return shown->model()->rowCount(shown->rootIndex()) > 0; }));
            auto *name = panel.findChild<QLineEdit *>("fileNameEdit");
            name->setFocus();
            EXPECT_TRUE(QTest::qWaitFor([&] { return name->hasFocus(); }));
            name->selectAll();
            QTest::keyClicks(name, start + typed);
            static_cast<QDialog &>(dialog).accept();
        });
        EXPECT_EQ(askForFolders(panel, "Choose", start), QStringList{QDir::cleanPath(start + typed)});
    }
}
