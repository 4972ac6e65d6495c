// Scrolls the icon view through thumbnails among a million found items, at 60 frames per second. The figures
// are the main thread's processor time per frame, and how many pictures were still missing when they came
// into view. Also try it with QT_SCALE_FACTOR=2.
#include "../../tests/browser/standinwindow.h"
#include "../screenless.h"
#include "../timing.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/iconviewcontroller.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/cataloglist.h"
#include "controls/iconview/iconview.h"
#include "controls/models/thumbnailcache.h"
#include "core/formats/jpegdata.h"
#include "millionhits.h"

#include <cstdio>

namespace {
// Adds small pictures to some of the generated photos, shows all found items in an icon view and
// scrolls it at three speeds. For each frame, measure scrolls, counts the pictures that are not
// there yet and then lets the run loop work for the rest of the frame. The three runs continue
// from where the previous one stopped, so they pass over new photos instead of ones already
// loaded.
constexpr int frames = 300;
constexpr double frameSeconds = 1.0 / 60;

// Adds thumbnails to the first photos by name, about ten thousand.
void addThumbnails(NewCatalog &catalog, const QString &folder)
{
    QImage picture(512, 341, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
        // The colours stay within a byte: at the right edge, red is 511 / 2 = 255.
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixel(x, y, qRgb(x / 2, (x * y) / 64 % 256, y / 2));
    }
    // Encoded once, as all photos get the same picture.
    const QByteArray jpeg = jpegData(picture, 0.2);
    catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(folder, true);
    for (quint64 index = 0; index < catalog.data.count(); ++index) {
        ItemRecord record = *catalog.data.recordAt(index);
        const QByteArray name = itemName(catalog.data, record.id);
        // \"IMG_14999.jpg\" leaves 14999 and is taken. Numbers go up to 999,999, so this takes 1.5
        // % of about 650,000 photos. The prefix is checked first, as sliced needs at least four
        // characters.
        if (!name.startsWith("IMG_") || name.sliced(4).chopped(4).toInt() >= 15'000)
            continue;
        catalog.blocks->dbBlockStoreAddBlock(record.id, BlockType::Thumbnail, jpeg);
        // The record is a copy, so the changed flag has to be written back to the catalog.
        record.flags |= ItemFlag::HasBlocks;
        memSetItem(catalog.data.items, index, &record);
    }
}

int missingPictures(QSRIconView &grid)
{
    int missing = 0;
    for (auto [index, end] = grid.visibleItems(); index < end; ++index) {
        const QSize room = grid.metrics().pictureRect(grid.rectForItemAtIndex(index)).size();
        // Asks for the picture at the size of its cell and the density of the screen; a null
        // pixmap means that it is not there yet.
        missing += grid.dataSource().iconOfItemAtIndex(index, room, grid.devicePixelRatioF()).pixmap.isNull();
    }
    return missing;
}

void measure(const char *what, QSRIconView &grid, int pointsPerFrame)
{
    // Lets the work left by the previous step finish, so that it is not charged to the first
    // frame.
    RunLoop::runFor(0.5);
    std::vector<double> times;
    int missing = 0, seen = 0;
    for (int frame = 0; frame < frames; ++frame) {
        // This is processor time of the thread, so idle waiting in the run loop does not count.
        const double start = threadMilliseconds();
        grid.scrollBy(pointsPerFrame);
        // Counted right after scrolling, before the run loop can deliver anything, so a picture
        // counts as present only if it was ready in advance.
        missing += missingPictures(grid);
        // A photo that stays in view for ten frames counts ten times, here as well as among the
        // missing ones, which keeps the percentage consistent.
        seen += grid.visibleItems().end - grid.visibleItems().first;
        RunLoop::runFor(frameSeconds);
        times.push_back(threadMilliseconds() - start);
    }
    std::ranges::sort(times);
    std::printf("  %-28s median %5.2f ms, worst %5.2f ms (at most 16.7); %5.1f %% not yet there\n", what,
        times[frames / 2], times.back(), 100.0 * missing / seen);
}
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const MillionHits hits(addThumbnails);
    StandInWindow window;
    VXNavigationBarController bar(&window);
    VXNewIconViewController icons;
    window.navBar = &bar;
    window.root = VextalItem::itemWithFoundSet(0);
    window.resize(1280, 800);
    window.load(icons);
    window.show();

    int first = 0;
    // Ends because addThumbnails has given some photos a thumbnail; there is no other bound.
    while (!icons.tavrolindItemAtIndex(first)->hasPhotoThumbnail())
        ++first;
    // Starts a little way into the photos with thumbnails, so that there are pictures in view from
    // the first frame.
    icons.scrollItemAtIndexToTop(first + 50);
    auto &grid = *static_cast<QSRIconView *>(icons.actualView());
    measure("with the wheel", grid, 40);
    measure("a row a frame", grid, grid.gridLayout().linePitch());
    measure("a screen a frame", grid, grid.viewport()->height());

    const double start = threadMilliseconds();
    ThumbnailCache::decode(*icons.tavrolindItemAtIndex(first), {200, 137}, grid.devicePixelRatioF());
    std::printf("  one decode, were it on the main thread: %.2f ms\n", threadMilliseconds() - start);
    // The controller is destroyed before the window it was loaded into, so it is taken out first.
    icons.unloadVXView();
}
