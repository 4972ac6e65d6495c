#include "workbench/workbench.h"

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/importertools.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/folderwalk.h"
#include "core/feedback/progress.h"

#include <cerrno>

namespace {
// Reads the volume for a catalog in the older format that already has this many gigabytes of blocks. They are
// kept by reference, so nothing that large is written.
int walkWithBlocks(Workbench &bench, const CatalogRef &old, bool isUpdate, int gigabytes, CatalogBuild &build)
{
    catSettingsBlock request = bench.request();
    request.isUpdate = isUpdate;
    request.extendedFormat = false;
    platform::fileId(bench.path().toUtf8(), &request.sourceFile);
    const CatalogContents contents = old->contents();
    NewCatalog empty;
    importerToolsPrepareMemBlock(empty, true);
    build.data = empty.data;
    memNewFlexDynArray(build.catalogSets, 0);
    build.blocks = BLOBWriterRef::dbBlockStoreOpen(bench.database.path(), false);
    for (int i = 0; i < gigabytes; ++i)
        EXPECT_EQ(build.blocks->takeOver(0, {0, 0, 1 << 30}, contents.data.blocks, old->path()), 0);
    build.previous = isUpdate ? &contents.data : nullptr;
    build.previousFile = old->path();

    UnseenProgress progress;
    const ScanSource source(request);
    const PreviousVersion previous(contents, source);
    return FolderWalk(source, isUpdate ? &previous : nullptr, progress, build).run();
}
}

TEST(OlderFormat, AnUpdateWithoutRoomForNewThumbnailsKeepsTheOldOnes)
{
    Workbench bench;
    bench.writePhoto("old.jpg");
    const CatalogRef old = bench.catalog();
    bench.writePhoto("new 1.jpg");
    bench.writePhoto("new 2.jpg");
    CatalogBuild build;
    ASSERT_EQ(walkWithBlocks(bench, old, true, 3, build), 0);
    EXPECT_EQ(build.blocks->count(), 3u + 1);
    QByteArray thumbnail;
    EXPECT_EQ(build.blocks->dbBlockStoreReadBlock(3, BlockType::Thumbnail, &thumbnail), 0);
    EXPECT_TRUE(thumbnail == thumbnailAt(old, "old.jpg"));
}

TEST(OlderFormat, AtFourGigabytesANewCatalogStopsAndAnUpdateFails)
{
    Workbench bench;
    bench.prefer("useScanEngine9", false);
    bench.writePhoto("photo.jpg");
    const CatalogRef old = bench.catalog();
    for (const bool isUpdate : {false, true}) {
        CatalogBuild build;
        EXPECT_EQ(walkWithBlocks(bench, old, isUpdate, 4, build), isUpdate ? EFBIG : 0);
        EXPECT_EQ(build.data.count(), 0u);
    }
}
