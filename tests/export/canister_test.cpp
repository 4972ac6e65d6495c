/*
 * Exports sample catalogs as folder trees into a temporary folder and compares what is on disk
 * afterwards with what was catalogued. The fixture's helpers take names relative to that folder,
 * so a test can put files there first, run the exporter and read back the outcome. One test is
 * about names and dates, the other about places that are taken or impossible and about cancelling.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "core/feedback/progress.h"
#include "export/lists/canisterexporter.h"

#include <QDirIterator>

namespace {
// Becomes cancelled by itself once a file exists, which stops an export at a known point without
// threads or timing.
struct StopsOnceThereIs : UnseenProgress {
    explicit StopsOnceThereIs(const QString &path)
        : path(path)
    {
    }
    bool isCancelled() const override { return QFile::exists(path); }
    const QString path;
};

class CanisterFolders : public testing::Test {
protected:
    QString path(const QString &name) const { return folder.filePath(name); }
    void write(const QString &name, const QByteArray &content) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }
    // A file that can't be opened reads as "no file", so absence can be expected in the same way
    // as content.
    QByteArray read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : "no file";
    }
    QStringList tree() const
    {
        QStringList names;
        // Without QDir::Hidden a .directory file doesn't show up here. The names are sorted
        // because the iterator promises no order.
        QDirIterator all(
            folder.path(), QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (all.hasNext())
            names << all.next().sliced(folder.path().size() + 1);
        names.sort();
        return names;
    }

    SampleLibrary library;
    QTemporaryDir folder;
};
}

TEST_F(CanisterFolders, HaveTheNamesAndDatesOfTheCatalog)
{
    const ItemRef disk =
        library.add("My/Disk", {{"Rome/a/b.txt"}, {"one.jpg", 500}}, {}, [](NewCatalog &catalog) {
            for (quint64 i = 0; i < catalog.data.count(); ++i) {
                ItemRecord item = *catalog.data.recordAt(i);
                item.modified = makeTamblorFullDateTime(2001, 2, 3, 4, 5, 0);
                memSetItem(catalog.data.items, i, &item);
            }
        });
    UnseenProgress progress;
    TavCanisterExporter exporter(progress);
    ASSERT_EQ(exporter.exportCatalogs({disk->itemID()}, folder.path()), 0);
    EXPECT_EQ(tree(),
        (QStringList{
            "My:Disk", "My:Disk/Rome", "My:Disk/Rome/a", "My:Disk/Rome/a/b.txt", "My:Disk/one.jpg"}));
    // Creating b.txt changes the date of Rome/a on disk, so a folder keeps its catalogued date
    // only if that is set after its content is written.
    for (const char *name : {"Rome", "Rome/a", "one.jpg"})
        EXPECT_EQ(QFileInfo(path("My:Disk/") + name).lastModified(), QDateTime({2001, 2, 3}, {4, 5}));
    EXPECT_EQ(QFileInfo(path("My:Disk/one.jpg")).size(), 0);
    EXPECT_EQ(exporter.leftOut(), 0u);
}

TEST_F(CanisterFolders, LeavePeoplesFilesAlone)
{
    write("Photos/real.jpg", "picture");
    write("elsewhere", "");
    ASSERT_TRUE(QFile::link(path("elsewhere"), path("Photos/link.jpg")));
    write("Photos/notes", "text");
    // Only Folder/new.jpg has a place that is free and possible. The others are taken, too long,
    // the parent folder, or below "notes", which is a file here.
    const ItemRef photos = library.add("Photos",
        {{"real.jpg"}, {"link.jpg"}, {".."}, {QString(300, 'x')}, {"notes/inner/one.txt"}, {"new.jpg"},
            {"Folder/new.jpg"}});
    write("Photos/new.jpg", "");
    const QDateTime before = QFileInfo(path("Photos/new.jpg")).lastModified();
    UnseenProgress progress;
    TavCanisterExporter exporter(progress);
    ASSERT_EQ(exporter.exportCatalogs({photos->itemID()}, folder.path()), 0);
    EXPECT_EQ(read("Photos/real.jpg"), "picture");
    EXPECT_EQ(read("Photos/.directory"), "no file");
    EXPECT_EQ(QFileInfo(path("Photos/new.jpg")).lastModified(), before);
    EXPECT_EQ(exporter.leftOut(), 7u) << "a folder without a position counts with all its photos";
    EXPECT_TRUE(QFile::exists(path("Photos/Folder/new.jpg")));

    // The file must go first, or the export would count as cancelled from the start.
    QDir(path("Photos/Folder")).removeRecursively();
    StopsOnceThereIs stop(path("Photos/Folder/new.jpg"));
    const QStringList treeBefore = tree();
    EXPECT_EQ(TavCanisterExporter(stop).exportCatalogs({photos->itemID()}, folder.path()), Result::Cancelled);
    EXPECT_EQ(tree(), treeBefore);
}
