/*
 * Exports whole web galleries from a small catalogued volume and inspects the files that result.
 * Most tests write files through the bench, make the catalog, choose a template and settings, and
 * call exported, which returns the path of the main index page or a null string if there is no
 * gallery. The watermark callback doubles as a hook: it runs while photos are being made, so tests
 * use it to cancel, fill the disk, block names or change the catalog halfway. Afterwards they look
 * at the target folder and at the alerts. The last test is about installing templates.
 */
#include "export/gallery/webgallery.h"

#include "catalog/changes/presetsengine.h"
#include "cataloging/workbench/answeredquestions.h"
#include "core/base/log.h"
#include "core/feedback/modalprogress.h"
#include "export/gallery/galleryfailures.h"
#include "metadata/client/movieprefs.h"
#include "organize/catalogedvolume.h"
#include "platform/files/unfinished.h"
#include "support/pictures.h"

#include <QDirIterator>
#include <QImageReader>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>

namespace {
// As a comment in the catalog this would end an attribute and add elements of its own if a page
// took it over without escaping.
const char hostile[] = "\"><img src=x onerror='alert(1)'><script>alert(2)</script>";

class WebGallery : public OnCatalogedVolume {
protected:
    // The names are chosen to cause trouble: one looks like a token, one is full of characters
    // special to HTML or URLs, a folder is called "assets" like that of a template, Trip and trip
    // differ only in case, and the last name has 252 characters, which leaves hardly any room for
    // an ending.
    void catalogPhotos()
    {
        bench.write("wide.jpg", savedAs(quarteredPicture(600, 300), "jpeg"));
        bench.write("tall.jpg", savedAs(quarteredPicture(300, 600), "jpeg"));
        bench.write("notes (Tavrolind:Total).txt");
        bench.write("a'b \"c\" <b>&amp; #1?100%:x.jpg", savedAs(quarteredPicture(90, 60), "jpeg"));
        bench.write("assets/inner.jpg", savedAs(quarteredPicture(90, 60), "jpeg"));
        bench.write("Mom & Dad: 50%? #1/inner/deep.txt");
        bench.write("Trip/one.txt");
        bench.write("trip/two.txt");
        makeCatalog({QString(248, 'n') + ".txt"});
        ASSERT_EQ(itemAt(catalog, "wide.jpg")->setComment(hostile), 0);
    }

    QString exported(const GallerySettings &settings)
    {
        return exportWebGalleries({catalog}, settings, target.path());
    }
    // Pictures are at most 400 pixels wide or high here, so wide.jpg with 600 x 300 comes out as
    // 400 x 200.
    static GallerySettings settingsFor(const GalleryTemplate &design)
    {
        return {.design = design,
            .nameField = AnnotationSelector::named("name"),
            .captionField = AnnotationSelector::named("comment"),
            .mediaSize = 400};
    }
    // Each call in a test writes to the same folder, so a later index replaces the earlier one.
    // Without media there is no media.html, and the gallery gets no pages for single items.
    GalleryTemplate ownTemplate(const QByteArray &index, const QByteArray &media = {})
    {
        const QString folder = templates.filePath("Own");
        QDir().mkpath(folder);
        writeFile(folder + "/index.html", index);
        if (!media.isEmpty())
            writeFile(folder + "/media.html", media);
        return {"Own", {folder}};
    }

    QTemporaryDir target, templates;
};

QString textOf(const QString &path)
{
    QByteArray content;
    // A file that can't be loaded fails the test here, with its path, and then counts as empty
    // text.
    EXPECT_EQ(feLoadFile(path, &content), 0) << qPrintable(path);
    return QString::fromUtf8(content);
}

// Gives full paths at any depth but leaves out hidden files and folders, unlike filesIn, which
// gives the bare names of a single level, hidden ones included.
QStringList filesBelow(const QString &folder, const QString &pattern)
{
    QStringList files;
    for (QDirIterator each(folder, {pattern}, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
        files << each.next();
    return files;
}

QStringList filesIn(const QString &folder)
{
    return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
}

// Files that the page refers to but that don't exist.
QStringList deadLinks(const QString &page)
{
    static const QRegularExpression link("\\s(?:href=|src=|@import )\"([^\"]+)\"");
    QStringList dead;
    for (auto each = link.globalMatch(textOf(page)); each.hasNext();) {
        // The link is decoded as a browser would do it: first the HTML entity, then the percent
        // codes, and then it is resolved against the page.
        const QUrl url = QUrl::fromEncoded(each.next().captured(1).replace("&amp;", "&").toUtf8());
        const QUrl whole = QUrl::fromLocalFile(page).resolved(url);
        // A "?" or "#" from a file name that wasn't percent-encoded would begin a query or
        // fragment, so these count as dead too, as do links that leave the disk.
        if (!whole.isLocalFile() || whole.hasQuery() || whole.hasFragment()
            || !QFile::exists(whole.toLocalFile()))
            dead << url.toString();
    }
    return dead;
}
}

TEST_F(WebGallery, IsCompleteWithEveryTemplate)
{
    catalogPhotos();
    const QList<GalleryTemplate> designs = ownGalleryTemplates();
    ASSERT_EQ(designs.size(), 11);
    for (const GalleryTemplate &design : designs) {
        SCOPED_TRACE(qPrintable(design.title));
        EXPECT_FALSE(design.page("about.txt").isEmpty());
        EXPECT_FALSE(QImage(design.pathOf("about.jpg")).isNull());
        const QString folder = QFileInfo(exported(settingsFor(design))).path();
        const QStringList pages = filesBelow(folder, "*.html");
        // One index for the volume and one each for assets, "Mom & Dad: 50%? #1", its folder
        // inner, Trip and trip. Fewer would mean that two folders were merged.
        EXPECT_EQ(pages.filter("index.html").size(), 6);
        for (const QString &page : pages + filesBelow(folder, "*.css")) {
            const QString text = textOf(page);
            EXPECT_EQ(deadLinks(page).join('\n').toStdString(), "") << qPrintable(page);
            // Only these two beginnings can be looked for, as the name of the notes file rightly
            // keeps its "(Tavrolind:Total)" in the page.
            EXPECT_FALSE(text.contains("(Tavrolind:I") || text.contains("(Tavrolind:W")) << qPrintable(page);
            // A bare <script> can only come from the comment, so the templates must give their own
            // script tags an attribute. They must not refer to other sites either.
            EXPECT_FALSE(text.contains("://") || text.contains("<script>") || text.contains("<img src=x"))
                << qPrintable(page);
            // This goes line by line, so a template has to keep each button tag and its label on
            // one line.
            for (const QString &button : text.split('\n').filter("<button"))
                EXPECT_TRUE(button.contains(QRegularExpression("aria-label=\"\\w"))) << qPrintable(button);
        }
        // toHtmlEscaped leaves the single quote alone, but the pages must escape it as well.
        EXPECT_TRUE(
            textOf(folder + "/index.html").contains(QString(hostile).toHtmlEscaped().replace("'", "&#39;")));
        QDir(folder).removeRecursively();
    }
    EXPECT_EQ(messages(), QStringList());
}

TEST_F(WebGallery, HasPicturesInBothSizesWithTheRightProportions)
{
    catalogPhotos();
    // The line break after each preview puts every item on its own line, which lets the test pick
    // out the one for wide.jpg.
    GallerySettings settings = settingsFor(ownTemplate(
        "(Tavrolind:InThumbSize 100)(Tavrolind:IndexStart)(Tavrolind:Preview)\n(Tavrolind:IndexEnd)"));
    settings.onlyPhotos = true;
    settings.xmpPreset = emptyPreset();
    setValueInPreset(settings.xmpPreset, "xmpCopyright", "2026 Studio");
    // The mark is a wholly black picture, so one dark pixel in the large picture proves that it
    // was applied, while the thumbnail must still show its four colors.
    settings.watermark = [](const QImage &image) {
        QImage marked(image.size(), QImage::Format_RGB32);
        marked.fill(Qt::black);
        return marked;
    };
    Prefs::alwaysWriteSidecarXMP.set(true); // must affect only people's own files
    const QString page = exported(settings), folder = QFileInfo(page).path();
    // This is reset before the first check, because a failing ASSERT leaves the test at once and
    // would keep the setting for others.
    Prefs::alwaysWriteSidecarXMP.reset();
    EXPECT_EQ(filesBelow(folder, "*.xmp"), QStringList());
    const QStringList lines = textOf(page).split('\n').filter("wide.jpg");
    ASSERT_EQ(lines.size(), 1);
    EXPECT_TRUE(lines[0].contains("width=\"100\" height=\"50\"")) << qPrintable(lines[0]);
    // The first quoted value is the source of the thumbnail, such as "5.thumb.JPG"; what comes
    // before its first dot is the number that the item's files share.
    const QString number = lines[0].section('"', 1, 1).section('.', 0, 0);
    const QImage thumbnail(folder + '/' + number + ".thumb.JPG"), large(folder + '/' + number + ".JPG");
    EXPECT_EQ(quarterColors(thumbnail), "rgbw");
    EXPECT_EQ(thumbnail.size(), QSize(100, 50));
    EXPECT_EQ(large.size(), QSize(400, 200));
    EXPECT_EQ(large.pixelColor(9, 9), QColor(Qt::black));
    for (const char *ending : {".JPG", ".thumb.JPG"}) {
        QFile file(folder + '/' + number + ending);
        EXPECT_TRUE(file.open(QFile::ReadOnly) && file.readAll().contains("2026 Studio")) << ending;
    }
}

TEST_F(WebGallery, FillsTheRowsOfATable)
{
    makeCatalog({"1", "2", "3", "4", "5", "6", "7"});
    // With 3 columns the 7 items make rows of 3, 3 and 1. The last row isn't padded with empty
    // cells, and the token with the number of columns leaves no text behind.
    const QString page =
        exported(settingsFor(ownTemplate("<table>\n<tr><td>(iView:ItemIndex)</td></tr></"
                                         "table>(Tavrolind:InThumbColumns 3)(Tavrolind:Total)")));
    EXPECT_EQ(textOf(page).remove('\n').toStdString(),
        "<table><tr><td>1</td><td>2</td><td>3</td></tr><tr><td>4</td><td>5</td><td>6</td></tr>"
        "<tr><td>7</td></tr></table>7");
}

TEST_F(WebGallery, LinksEachFileToTheNextSkippingFolders)
{
    makeCatalog({"a.txt", "b/inner.txt", "c.txt"});
    // The folder b takes number 2 but has no page of its own kind, only its index. So 1.html must
    // point to 3.html, and the numbers have a gap.
    const QString folder =
        QFileInfo(exported(settingsFor(ownTemplate("(Tavrolind:IndexStart)x(Tavrolind:IndexEnd)",
                      "(Tavrolind:goPrevious)|(Tavrolind:goNext)|(Tavrolind:Running)"))))
            .path();
    EXPECT_EQ(textOf(folder + "/1.html"), "|3.html|1");
    EXPECT_EQ(textOf(folder + "/3.html"), "1.html||3");
    EXPECT_FALSE(QFile::exists(folder + "/2.html"));
    EXPECT_TRUE(QFile::exists(folder + "/b/index.html"));
}

TEST_F(WebGallery, PublishesNoTargetsOfLinksInATemplate)
{
    makeCatalog({"a.txt"});
    writeFile(templates.filePath("secret"), "secret");
    GalleryTemplate design = ownTemplate("(Tavrolind:IndexStart)x(Tavrolind:IndexEnd)");
    // Both links lead out of the template's folder. Neither may be followed, or files that aren't
    // part of the template would end up in the gallery; the index is written all the same.
    QFile::link(templates.filePath("secret"), design.folders[0] + "/media.html");
    QFile::link(templates.path(), design.folders[0] + "/assets");
    const QString folder = QFileInfo(exported(settingsFor(design))).path();
    EXPECT_TRUE(QFile::exists(folder + "/index.html"));
    EXPECT_FALSE(QFile::exists(folder + "/1.html") || QFile::exists(folder + "/assets"));
}

TEST_F(WebGallery, SaysWhyItCannotBeWritten)
{
    makeCatalog({"a.txt"});
    const GallerySettings settings = settingsFor(ownGalleryTemplates().first());
    // An empty index counts as missing, while one with text but no repeated part counts as
    // incomplete. Both are noticed before anything is created in the target.
    EXPECT_TRUE(exported(settingsFor(ownTemplate(""))).isNull());
    EXPECT_TRUE(messages().value(0).contains("required index.html"));
    EXPECT_TRUE(exported(settingsFor(ownTemplate("nothing"))).isNull());
    EXPECT_TRUE(messages().value(0).contains("Incomplete index.html"));
    EXPECT_TRUE(QDir(target.path()).isEmpty());

    bench.isFull = true;
    EXPECT_TRUE(exported(settings).isNull());
    bench.isFull = false;
    EXPECT_TRUE(messages().join("").startsWith("Could not write the web gallery."));
    EXPECT_EQ(filesBelow(target.path(), "*"), QStringList()) << "half-written files";

    // A plain file stands where the target folder should be, so nothing can be created below it.
    // The log is deleted first so that the count covers this export alone, which must give its
    // reason exactly once.
    writeFile(target.filePath("file"), "x");
    QFile::remove(tavLogFilePath());
    EXPECT_TRUE(exportWebGalleries({catalog}, settings, target.filePath("file")).isNull());
    EXPECT_EQ(messages().size(), 1);
    const QString log = textOf(tavLogFilePath());
    EXPECT_EQ(log.count("Cannot create folder") + log.count("cannot write"), 1) << qPrintable(log);
}

TEST_F(WebGallery, SkipsOnlyItemsThatCannotBeWritten)
{
    for (const char *name : {"1.jpg", "2.jpg"})
        bench.write(name, savedAs(quarteredPicture(90, 60), "jpeg"));
    bench.write("3/deep.txt");
    makeCatalog({"4/deep.txt"});
    GallerySettings settings = settingsFor(
        ownTemplate("(Tavrolind:IndexStart)(Tavrolind:Preview)\n(Tavrolind:IndexEnd)", "(Tavrolind:Media)"));
    // While photos are being made, the only entry in the target is the unfinished gallery. A
    // folder called 1.JPG and a file called 3 now block the large picture of item 1 and the folder
    // of item 3. Repeated calls do no harm, as they create the same things again.
    settings.watermark = [&](const QImage &) {
        const QDir unfinished(target.filePath(filesIn(target.path()).value(0)));
        unfinished.mkpath("1.JPG");
        writeFile(unfinished.filePath("3"), "of somebody else");
        // A null image means no mark, so the photo itself is written.
        return QImage();
    };
    const QString page = exported(settings), folder = QFileInfo(page).path();
    // The index still shows all four items. One alert covers both failures: it names one and
    // counts the other as "one more item".
    EXPECT_EQ(textOf(page).count("<img"), 4);
    EXPECT_FALSE(QImage(folder + "/2.JPG").isNull());
    EXPECT_TRUE(QFile::exists(folder + "/2.html") && QFile::exists(folder + "/4/index.html"));
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.startsWith("Could not write the web gallery."));
    EXPECT_TRUE((bench.alerts[0].message + bench.alerts[0].information).contains("one more item"));
}

TEST_F(WebGallery, ReportsPhotosThatAreDamagedOrMissing)
{
    bench.writePhoto("missing.jpg");
    makeCatalog({"damaged.jpg", "a.txt"});
    // The photo is deleted only after it was catalogued, so the catalog still lists it. The
    // gallery is finished nevertheless, and the missing and the damaged photo share one alert.
    QFile::remove(bench.path("missing.jpg"));
    EXPECT_FALSE(exported(settingsFor(ownGalleryTemplates().first())).isNull());
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains("could not be read")); // true of both
    EXPECT_TRUE(bench.alerts[0].information.contains("one more item"));

    bench.alerts.clear();
    GalleryFailures failures;
    // Failures to write and failures to read are told separately, in this order, so the second
    // alert names only damaged.jpg.
    failures.addUnwritten(EACCES, "full.jpg");
    failures.addUnreadable("damaged.jpg");
    failures.tell();
    ASSERT_EQ(bench.alerts.size(), 2) << "even if others could not be written";
    EXPECT_EQ(bench.alerts[1].information, "damaged.jpg");
}

TEST_F(WebGallery, AsksOnceForAMissingMedium)
{
    for (int photo = 0; photo < 8; ++photo)
        bench.writePhoto(QString("%1.jpg").arg(photo));
    makeCatalog({});
    // With an empty list of volumes the medium counts as not mounted, so the originals of all
    // eight photos are out of reach.
    bench.volumes.write("[]");
    int asked = 0;
    const Installed<AnsweredQuestions> people;
    people->onInsertVolume = [&](quint32) {
        ++asked;
        // The delay gives other photos time to need the medium as well while the first question is
        // still open; they must share its answer instead of asking again.
        RunLoop::runFor(0.2); // as if the question were open for a while
        return QString();
    };
    const QString folder = QFileInfo(exported(settingsFor(ownGalleryTemplates().first()))).path();
    EXPECT_EQ(asked, 1);
    // Even the last photo gets its full width of 400, although nobody inserted the medium. The
    // message about blurry pictures tells people about this.
    EXPECT_EQ(QImage(folder + "/8.JPG").width(), 400);
    EXPECT_TRUE(messages().join("").contains("may look blurry"));
}

// After a crash, the next start removes what has a hidden name.
TEST_F(WebGallery, HasItsNameOnlyWhenItIsComplete)
{
    catalogPhotos();
    GallerySettings settings = settingsFor(ownGalleryTemplates().first());
    QStringList meanwhile;
    std::mutex mutex;
    // Photos can be made on several threads at once, hence the lock around the shared list.
    settings.watermark = [&](const QImage &) {
        const std::lock_guard lock(mutex);
        meanwhile << filesIn(target.path());
        return QImage();
    };
    EXPECT_FALSE(exported(settings).isNull());
    // Without this check the loop below would pass even if the callback had never run.
    EXPECT_FALSE(meanwhile.isEmpty());
    for (const QString &name : std::as_const(meanwhile))
        EXPECT_TRUE(platform::isUnfinishedFile(name.toUtf8())) << qPrintable(name);
    EXPECT_EQ(filesIn(target.path()), QStringList("Disk"));
}

TEST_F(WebGallery, LeavesNothingBehindWhenItIsStopped)
{
    catalogPhotos();
    GallerySettings settings = settingsFor(ownGalleryTemplates().first());
    settings.watermark = [](const QImage &) {
        // Progress belongs to the main thread, so the callback has to cancel it there.
        RunLoop::onMain([] { VXModalProgress::sharedProgress().cancelTheProgress(); }, true);
        return QImage();
    };
    // Somebody else's folder already has the name that the gallery would get. Cleaning up after
    // the stop must leave it and its file untouched.
    QDir().mkpath(target.filePath("Disk"));
    writeFile(target.filePath("Disk/index.html"), "of somebody else");
    for (const QByteArray &data :
        {qgetenv("XDG_DATA_HOME"), QByteArray("/dev/null")}) { // there can be no Trash in the second
        qputenv("XDG_DATA_HOME", data);
        EXPECT_TRUE(exported(settings).isNull());
        EXPECT_EQ(filesBelow(target.path(), "*"), QStringList(target.filePath("Disk/index.html")));
    }
    // Stopping was the user's wish, so it must not be reported as a failure.
    EXPECT_EQ(messages(), QStringList());
}

TEST_F(WebGallery, LeavesNothingBehindWhenTheDiskIsFull)
{
    catalogPhotos();
    GallerySettings settings = settingsFor(ownGalleryTemplates().first());
    // The disk fills up only when the first photo is being made, so the export has already written
    // something that it must remove. filesIn also sees hidden names and would find an unfinished
    // folder.
    settings.watermark = [this](const QImage &) {
        bench.isFull = true;
        return QImage();
    };
    EXPECT_TRUE(exported(settings).isNull());
    EXPECT_EQ(filesIn(target.path()), QStringList());
    // Every later item would fail for the same reason, yet there must be only one alert.
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST_F(WebGallery, StopsOnlyIfAnUpdateFindsThatItsItemsHaveChanged)
{
    catalogPhotos();
    GallerySettings settings = settingsFor(ownGalleryTemplates().first());
    for (const bool isRenamed : {false, true}) {
        // The callback runs for several photos, but exchange lets only the first of them update
        // the catalog. The flag is new in each round, and so is the callback, which refers to the
        // variables of that round.
        std::atomic<bool> isUpdated = false;
        const auto update = [&] {
            // A new file leaves the items of the gallery as they were, even though its name sorts
            // before theirs, so the export goes on. Renaming wide.jpg takes away an item that is
            // being exported, so the export must stop with one alert that names the catalog.
            isRenamed ? bench.move("wide.jpg", "other.jpg") : bench.write("0 new.txt");
            EXPECT_EQ(bench.update(stored).result, 0);
        };
        settings.watermark = [&](const QImage &) {
            if (!isUpdated.exchange(true))
                RunLoop::onMain(update, true);
            return QImage();
        };
        EXPECT_EQ(exported(settings).isNull(), isRenamed);
        EXPECT_EQ(bench.alerts.size(), isRenamed);
    }
    EXPECT_TRUE(bench.alerts[0].message.contains("Disk"));
}

TEST_F(WebGallery, InstalledTemplatesAreReplacedOnlyByCompleteCopies)
{
    const QString name = "Mine.TAVROLINDWebGallery", opened = templates.filePath(name);
    // Anything but exactly one template called "Mine" gives "?", so a duplicate or a leftover copy
    // fails the checks below as well.
    const auto indexNow = [] {
        const QList<GalleryTemplate> all = galleryTemplatesOfPeople();
        return all.size() == 1 && all[0].title == "Mine" ? all[0].page("index.html") : QString("?");
    };
    QDir().mkpath(opened + "/assets");
    writeFile(opened + "/index.html", "old");
    ASSERT_TRUE(isGalleryTemplate(opened + '/'));
    // The path comes once with and once without a final slash, as both have to lead to the same
    // name. The second call must replace the first copy and not add another.
    EXPECT_EQ(installGalleryTemplate(opened + '/'), 0);
    writeFile(opened + "/index.html", "new");
    EXPECT_EQ(installGalleryTemplate(opened), 0);
    EXPECT_EQ(indexNow(), "new");
    // Source and destination are the same folder here, so deleting the old copy before the new one
    // is complete would lose both.
    EXPECT_EQ(installGalleryTemplate(galleryTemplatesOfPeople()[0].folders[0]), 0);
    EXPECT_EQ(indexNow(), "new") << "opening the installed one destroys it";
    // The source doesn't exist but has the name of the installed template. The call has to fail
    // without removing that one.
    EXPECT_NE(installGalleryTemplate(templates.filePath("missing/" + name)), 0);
    EXPECT_EQ(indexNow(), "new");
}
