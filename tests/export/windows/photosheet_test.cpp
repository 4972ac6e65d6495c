/*
 * Builds contact sheets from a catalog of 50 photos and checks their pages, order, details and
 * contents. Settings reach a sheet through preferences, which it reads when it is made and again
 * in applySettings(). The fixture notes each preference that a test changes and resets it
 * afterwards, as preferences outlive the test. Alerts are answered at once and their texts
 * collected, so an unexpected one can be noticed.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/storage/cataloglist.h"
#include "controls/commands/itemcommands.h"
#include "export/windows/photosheetdialog.h"
#include "export/windows/sheetcommands.h"
#include "export/windows/sheetprefs.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"
#include "support/filecontent.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {
class PhotoSheets : public testing::Test {
protected:
    ~PhotoSheets() override
    {
        for (const AnyPref &pref : changed)
            pref.reset();
    }

    // T is deduced from both arguments, so the value needs exactly the type of the preference.
    // This is why callers write QString("size") and not just the literal.
    template <typename T>
    void prefer(const Pref<T> &pref, const T &value)
    {
        pref.set(value);
        changed << pref;
    }

    static std::vector<SampleFile> photos(int count)
    {
        std::vector<SampleFile> files;
        // Sizes fall while the numbers rise, from 49 for "photo 1" to 0 for "photo 50". Sorting by
        // size thus reverses the order by name.
        for (int number = 1; number <= count; ++number)
            files.push_back({QString("photo %1.jpg").arg(number), quint64(count - number)});
        return files;
    }

    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", photos(50));
    QList<AnyPref> changed;
    QStringList messages;
    const Installed<AlertAnswers> people{[this](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    }};
};
}

TEST_F(PhotoSheets, HaveAsManyPagesAsTheirPhotosNeed)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("Disk.pdf");
    prefer(Prefs::photoSheetColumns, 3);
    PhotoSheet sheet(disk->subNodes(), "Disk");
    const int onPage = sheet.view().visibleItems().end;
    EXPECT_EQ(onPage % 3, 0);
    sheet.writeContactSheetToFile(path);
    // This division rounds up: with 12 photos on a page, it would be 61 / 12 = 5 pages. The line
    // break in the searched text keeps "/Type /Pages" from being counted.
    EXPECT_EQ(contentOf(path).count("/Type /Page\n"), (50 + onPage - 1) / onPage);
    EXPECT_EQ(contentOf(path).count("/Subtype /Image"), 2); // one icon for all, and its mask
    EXPECT_TRUE(messages.isEmpty());

    sheet.writeContactSheetToFile(folder.filePath("missing/Disk.pdf"));
    EXPECT_EQ(messages.size(), 1);
}

TEST_F(PhotoSheets, ShowTheChosenDetails)
{
    prefer(Prefs::photoSheetDetail(1), QString("size"));
    prefer(Prefs::photoSheetDetail(4), QString("name"));
    prefer(Prefs::photoSheetDetailLines(1), 2);
    prefer(Prefs::photoSheetDetailLines(4), 9); // an invalid number of lines
    PhotoSheet sheet(disk->subNodes(), "Disk");
    const QSRIconView &view = sheet.view();
    // Details 2 and 4 of the view differ from the preferences: only chosen details are counted, so
    // the fourth preference becomes the second annotation. Its 9 lines are replaced by 1.
    EXPECT_EQ(view.metrics().annotationLines, QList<int>({2, 1}));
    // Names are sorted by their numbers. By letters alone, "photo 10.jpg" would be second.
    EXPECT_EQ(view.dataSource().nameOfItemAtIndex(1), "photo 2.jpg");
    EXPECT_EQ(view.dataSource().annotationOfItemAtIndex(1, 2), "photo 2.jpg");
    prefer(Prefs::photoSheetOrder, 1); // by size
    sheet.applySettings();
    EXPECT_EQ(view.dataSource().nameOfItemAtIndex(0), "photo 50.jpg");
    prefer(Prefs::photoSheetOnlyThumbnails, true);
    sheet.applySettings();
    // The photos of the sample have no thumbnails, so nothing remains, and a dialog that is made
    // now must not offer an empty sheet. The sheet gets all photos back once the preference is off
    // again.
    EXPECT_EQ(view.itemCount(), 0);
    const KVPhotoContactSheet dialog(disk->subNodes(), "Disk", nullptr);
    EXPECT_FALSE(control(dialog, "Make Contact Sheet").isEnabled());
    prefer(Prefs::photoSheetOnlyThumbnails, false);
    sheet.applySettings();
    EXPECT_EQ(view.itemCount(), 50);
}

TEST_F(PhotoSheets, ShowWhatTheirFolderContainsNow)
{
    const ItemCommandRows rows(sheetCommands());
    const auto photosOnSheetOf = [](const ItemRef &folder) {
        int shown = 0;
        inNextDialog([&](QWidget &dialog) {
            for (const QWidget *part : dialog.findChildren<QWidget *>()) {
                if (const auto *view = dynamic_cast<const QSRIconView *>(part))
                    shown = view->itemCount();
            }
            dialog.close();
        });
        // run() has to wait for the dialog, as the count is returned right after it. Closing the
        // dialog in the callback ends this wait.
        itemCommandNamed("photoContactSheet")->run({{folder}, {}});
        return shown;
    };
    EXPECT_EQ(disk->subNodes().size(), 50); // the library keeps these
    // The file is added to the stored catalog, behind the back of `disk`, which already has its
    // list of 50 items.
    addFile(CatalogList::singleton().find(disk->itemID()), "", "new.jpg", 1);
    EXPECT_EQ(photosOnSheetOf(disk), 51);

    const ItemRef trip = library.add("Trip", {{"1.jpg"}, {"Rome/2.jpg"}, {"Rome/3.jpg"}, {"Rome/4.jpg"}});
    // Only the folder "Rome" is given to the command, so "1.jpg" beside it must not be counted.
    EXPECT_EQ(photosOnSheetOf(trip->subNodesFoldersOnly().first()), 3);
}
