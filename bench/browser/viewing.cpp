// Goes through photos in the viewer and measures the time from a key press to the sharp picture, compared
// with a program that makes one picture of the screen's size.
#include "../manyphotos.h"
#include "../screenless.h"
#include "browser/standinview.h"
#include "browser/standinwindow.h"
#include "browser/viewer/tavquicklook.h"
#include "catalog/items/vextalitem.h"
#include "controls/displays/zoomview.h"
#include "metadata/ondisk/finderitem.h"
#include "platform/system/childprocess.h"

#include <QDir>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QUrl>
#include <algorithm>
#include <cstdio>
#include <unistd.h>

namespace {
// Drives the viewer with key presses on a simulated screen and times each step until the sharp
// picture is painted. The yardstick is the median time that vipsthumbnail takes for the same
// photo, measured first so that it does not compete with the viewer. Watch connects the two sides:
// it sends the keys and notices the painting through an event filter. The cases cover a photo
// loaded ahead, one that was not, and a key held down, followed by the memory used after many
// photos.
constexpr int shownPhotos = 400;
constexpr QSize screenSize(2560, 1440);

void makeScreen(const QString &path)
{
    QFile file(path);
    const QString screen = R"({"screens": [{"name": "wide", "x": 0, "y": 0, "width": %1, "height": %2,
        "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})";
    if (!file.open(QFile::WriteOnly)
        || file.write(screen.arg(screenSize.width()).arg(screenSize.height()).toUtf8()) < 0)
        std::abort();
    // Qt reads this when the application object is created, so makeScreen has to be called before
    // that.
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + path.toUtf8());
}

ItemList photosIn(const QDir &folder)
{
    // A single photo of 24 megapixels is encoded, and the others are hard links to it. They have
    // paths of their own but take the disk space of one file.
    const QString first = folder.filePath("first.jpg");
    grainyPhoto(6000, 4000).save(first, "jpg", 90);
    ItemList items;
    for (int number = 0; number < shownPhotos; ++number) {
        const QString path = folder.filePath(QString("%1.jpg").arg(number, 3, 10, QChar('0')));
        if (::link(qPrintable(first), qPrintable(path)) != 0)
            std::abort();
        items.append(VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path)));
    }
    return items;
}

double milliseconds(const QElapsedTimer &clock)
{
    return double(clock.nsecsElapsed()) / 1e6;
}

double median(std::vector<double> values)
{
    // Takes the values by copy because this reorders them. For an even number it gives the upper
    // of the two middle values: index 5 of 10. There has to be at least one value.
    std::ranges::nth_element(values, values.begin() + qsizetype(values.size() / 2));
    return values[values.size() / 2];
}

double timeOfOtherProgram(const QDir &folder)
{
    qputenv("VIPS_CONCURRENCY", "1"); // faster for a single photo than several threads
    std::vector<double> times;
    for (int round = 0; round < 7; ++round) {
        // The clock includes starting the process, as someone calling the tool would also wait for
        // that.
        QElapsedTimer clock;
        clock.start();
        const QString size = QString("%1x%2").arg(screenSize.width()).arg(screenSize.height());
        const auto result = platform::runChild("vipsthumbnail",
            {"-s", size, folder.filePath("first.jpg"), "-o", folder.filePath("small.jpg")}, 60'000);
        if (result.exitCode != 0)
            std::abort();
        times.push_back(milliseconds(clock));
    }
    return median(times);
}

// Memory of this program and its helpers in megabytes, without what they share.
double memory()
{
    double sum = 0;
    for (const QString &process : QDir("/proc").entryList(QDir::Dirs)) {
        QFile status("/proc/" + process + "/status"), map("/proc/" + process + "/smaps_rollup");
        // Entries that are not process numbers become 0 and are skipped, as are processes that
        // ended since the listing or may not be read.
        if (process.toInt() == 0 || !status.open(QFile::ReadOnly) || !map.open(QFile::ReadOnly))
            continue;
        const QString parent = QString(status.readAll()).section("PPid:", 1).section('\n', 0, 0).trimmed();
        // Counts this process and its direct children, but not their children.
        if (process.toInt() == ::getpid() || parent.toInt() == ::getpid())
            sum += QString(map.readAll()).section("\nPss:", 1).simplified().section(' ', 0, 0).toDouble();
    }
    return sum / 1000;
}

// Sends keys to the viewer and watches the view inside it that paints the picture. That view has
// to exist already when this is made. The flag m_isPainted links the filter, which sets it, with
// timeToPicture, which clears it and waits for it.
class Watch : public QObject {
public:
    explicit Watch(TavQuickLook &viewer)
        : m_viewer(viewer)
        , m_picture(*viewer.findChild<KVSuperQLView *>())
    {
        m_picture.installEventFilter(this);
    }

    void press(Qt::Key key, bool isHeld = false)
    {
        // Sent directly, so the viewer has handled the key when this returns. A held key is marked
        // as a repeat, as a real keyboard does.
        QKeyEvent event(QEvent::KeyPress, key, {}, {}, isHeld);
        QApplication::sendEvent(&m_viewer, &event);
    }

    // Measures the time from the start of `call` until the sharp picture has been painted.
    double timeToPicture(const std::function<void()> &call)
    {
        QElapsedTimer clock;
        clock.start();
        // Cleared before the call, so that an earlier painting does not count but one during the
        // call does.
        m_isPainted = false;
        call();
        // Sleeps between events instead of spinning. It has no time limit, so the call has to lead
        // to a new painting.
        while (!m_isPainted)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return milliseconds(clock);
    }

    static void wait(int howLong)
    {
        // Keeps handling events while time passes, so that results of loading ahead can arrive.
        QElapsedTimer clock;
        for (clock.start(); clock.elapsed() < howLong;)
            QApplication::processEvents(QEventLoop::AllEvents, 5);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // A painting without a picture, or with a smaller one enlarged to fill its place, is not
        // yet the sharp one.
        if (event->type() == QEvent::Paint && !m_picture.imageRect().isEmpty()
            && !m_picture.isShownEnlarged())
            m_isPainted = true; // once this event has been handled
        return false;
    }

private:
    TavQuickLook &m_viewer;
    KVSuperQLView &m_picture;
    bool m_isPainted = false;
};
}

int main(int argc, char **argv)
{
    const QTemporaryDir folder;
    makeScreen(folder.filePath("screen.json"));
    const Screenless program(argc, argv);
    const ItemList items = photosIn(folder.path());
    const double other = timeOfOtherProgram(folder.path());
    const auto tell = [other](const char *what, double time) {
        std::printf("  %-44s %6.1f ms, %3.0f %% of vipsthumbnail\n", what, time, 100 * time / other);
    };
    tell("vipsthumbnail", other);

    StandInWindow window;
    StandInView view;
    window.root = VextalItem::itemCreateMetaItem(ItemClass::FoundSet);
    window.root->setSubNodes(items);
    window.load(view);
    window.show();
    TavQuickLook &viewer = TavQuickLook::singleton();
    Watch watch(viewer);
    // Taken before the first photo is shown, so the later difference includes the helper that this
    // starts.
    const double before = memory();
    tell("the first one, with the start of the helper",
        watch.timeToPicture([&] { viewer.showItem(items[0], &window); }));

    constexpr int frame = 4;
    // The viewer may be up to 4 pixels narrower than the screen, so 2556 is the least that passes.
    if (viewer.width() + frame < screenSize.width())
        std::abort(); // smaller pictures would be measured
    std::vector<double> loaded, jumps, held;
    for (int step = 0; step < 10; ++step) {
        // Gives the viewer time to load the next photo, which is what this case is about.
        Watch::wait(1500);
        loaded.push_back(watch.timeToPicture([&] { watch.press(Qt::Key_Right); }));
    }
    tell("the next one, loaded ahead", median(loaded));
    for (int jump = 1; jump <= 7; ++jump) {
        Watch::wait(1500);
        // Jumps to photos 30, 40 and so on up to 90, which are far from those shown before, so
        // they cannot have been loaded as neighbours.
        jumps.push_back(watch.timeToPicture([&] { viewer.showItem(items[20 + 10 * jump], &window); }));
    }
    tell("one that was not", median(jumps));
    for (int round = 0; round < 3; ++round) {
        // The rounds start at 0, 100 and 200 and go 100 photos further, so the last one ends at
        // 300, within the 400.
        viewer.showItem(items[100 * round], &window);
        Watch::wait(1500);
        constexpr int repeatTime = 33, repeats = 100;
        // Makes 99 of the 100 presses, about 30 a second, of which the first is not a repeat. The
        // last one is timed below.
        for (int repeat = 0; repeat + 1 < repeats; ++repeat) {
            watch.press(Qt::Key_Right, repeat > 0);
            Watch::wait(repeatTime);
        }
        held.push_back(watch.timeToPicture([&] { watch.press(Qt::Key_Right, true); }));
    }
    tell("the last of 100 while the key was held down", median(held));
    viewer.showItem(items[0], &window);
    for (int step = 0; step < 200; ++step)
        watch.timeToPicture([&] { watch.press(Qt::Key_Right); });
    std::printf("  memory after 200 photos, with the helpers: %.0f MB more\n", memory() - before);
    viewer.close();
}
