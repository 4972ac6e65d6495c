/*
 * Searches the source texts for direct file access in the folders whose code may run on the main
 * thread. Each file with a match must be in the list of exceptions, and each exception must still
 * have a match, so the list can't outlive its reasons. An exception covers its whole file.
 */
#include "house/sourcetexts.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

// While a server hangs, Qt's functions would freeze the window, unlike those of core/files.
TEST(House, TheMainThreadAsksForFilesOnlyThroughCoreFiles)
{
    // app/sample is left out, while a windows folder counts wherever it is below the top of the
    // path.
    static const QRegularExpression folders(
        "^(app(?!/sample)|browser|catalog|controls|inspector|organize|search|typing|"
        "cataloging/(schedules|volumes))/|/windows/");
    // The [^>] lets an include of QSaveFile pass, and the (?!":/) lets a QFile pass whose path is
    // a resource built into the program.
    static const QRegularExpression asking(
        R"(\bQ(File|FileInfo)::(exists|copy|remove|rename|resize|link|permissions|setPermissions)\()"
        R"(|\b(QDirIterator|QTemporaryFile|QTemporaryDir|QSaveFile|QStorageInfo)\b[^>]|\bstd::filesystem\b)"
        R"(|\bQFile \w+[({](?!":/)|\bQ(Dir|File|FileInfo)\([^;]*\)\.(exists|isEmpty|size|count)\()"
        R"(|\.(canonical(File)?Path|isDir|isFile|isSymLink|symLinkTarget|isReadable|isWritable|isExecutable)"
        R"(|lastModified|entryList|entryInfoList|mkpath|mkdir|rmdir|removeRecursively)\()");
    const QStringList allowed = {
        // These ask for the program's own files on this computer,
        "app/scriptsmenu.cpp",
        "app/shell/logconsole.cpp",
        "catalog/storage/editskeeping.cpp",
        "cataloging/schedules/autoupdateengine.cpp",
        "cataloging/windows/autoupdatewindow.cpp",
        "cataloging/windows/barcodescanner.cpp",
        "controls/displays/dropimageview.cpp",
        "controls/displays/logview.cpp",
        "controls/look/appearance.cpp",
        "controls/maps/tilestore.cpp",
        "typing/storededits.cpp",
        // these call mayAskFor() or mayChange() themselves,
        "catalog/changes/presetsengine.cpp",
        "catalog/filetrees/filetreechanges.cpp",
        "catalog/library/folderactions.cpp",
        // and these are used by other threads.
        "inspector/commands/copynotes.cpp",
        "inspector/commands/itemdeleting.cpp",
    };
    QStringList asks;
    for (const auto &[path, text] : sourceTexts().asKeyValueRange()) {
        if (!path.contains(folders) || !text.contains(asking))
            continue;
        asks << path;
        // The message shows just the first match in the file, so others may appear once that one
        // is gone.
        EXPECT_TRUE(allowed.contains(path)) << qPrintable(path + ": " + asking.match(text).captured());
    }
    for (const QString &path : allowed)
        EXPECT_TRUE(asks.contains(path)) << qPrintable(path) << " needs no exception anymore";
}
