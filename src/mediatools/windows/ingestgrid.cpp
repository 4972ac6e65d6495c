/*
 * Shows a device's files as a grid of thumbnails, newest first, and keeps track of which are
 * selected or already copied. m_files holds the files by ID, and m_order holds the same IDs in
 * sorted order, so a grid index is a place in m_order. Changes to the two go through
 * changeOrder(), which lets the view carry its items over to their new places. Thumbnails are
 * requested when a cell is first painted; the device's answer goes to setThumbnail(), which
 * redraws the cell, and pictureOf() then scales the image.
 */
#include "mediatools/windows/ingestgrid.h"

#include "catalog/media/filekinds.h"
#include "controls/commands/commands.h"
#include "controls/iconview/cellsizeslider.h"
#include "controls/look/textsize.h"
#include "controls/look/tintedicon.h"
#include "core/formats/imagedata.h"
#include "core/preferences/pref.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "core/values/dates.h"
#include "mediatools/windows/ingest.texts.h"

static constexpr int megabyte = 1 << 20;
static constexpr int largestCell = 640; // the largest size of thumbnails
// One width for all grids, so that a change in one window also reaches the other.
static const Pref<int> cellWidth{"TICIcnSize", 200, {QSRIconView::minimumCellWidth, largestCell}};

IngestGrid::IngestGrid()
    : m_thumbnails(96 * megabyte)
    , m_pixmaps(64 * megabyte)
{
    constexpr int fontSize = 13, annotations = 2;
    setDataSource(this);
    setDelegate(this);
    setAccessibleName(Text::FilesToImport());
    setCanSelectItems(true);
    setCanSelectMultipleItems(true);
    setNumberOfAnnotations(annotations);
    setFontSize(textPixels(fontSize));
    // Both commands are available only while the grid has files.
    const auto hasFiles = [this] { return itemCount() > 0; };
    Commands::offer(
        this, "selectAll", [this] { selectAllPressed(); }, hasFiles);
    Commands::offer(
        this, "invertSelection",
        [this] {
            RowSelection selection = selectionIndexes();
            selection.invert();
            setSelection(std::move(selection));
        },
        hasFiles);
    cellWidth.follow(this, [this](int width) { setCellSize({width, width}); });
}

IngestGrid::~IngestGrid()
{
    setDelegate(nullptr); // do this first, or the delegate would be told that the selection changed
    setDataSource(nullptr);
}

// Clears all that is keyed by file ID, including the pending requests in m_asked, because the IDs
// belong to the former device.
void IngestGrid::setDevice(const IngestDevice::Ref &device)
{
    m_device = device;
    m_files.clear();
    m_order.clear();
    m_copied.clear();
    m_asked.clear();
    m_thumbnails.clear();
    m_pixmaps.clear();
    reloadData();
}

// Sorts files with the same date by name, so that a raw photo and its JPEG stay together.
bool IngestGrid::comesBefore(quint32 one, quint32 other) const
{
    // Both IDs must be in m_files, as the iterators are used unchecked. Newer dates come first:
    // 10:05 precedes 10:00. The ID decides between equal names, so two files never tie and
    // indexOf() can find one by binary search.
    const auto first = m_files.constFind(one), second = m_files.constFind(other);
    if (first->bestDate() != second->bestDate())
        return first->bestDate() > second->bestDate();
    const int names = compareNaturalOrder(first->name, second->name);
    return names != 0 ? names < 0 : one < other;
}

int IngestGrid::indexOf(quint32 id) const
{
    // Check this first, because comesBefore() can't look up an unknown ID.
    if (!m_files.contains(id))
        return -1;
    const auto place = std::ranges::lower_bound(
        m_order, id, [this](quint32 one, quint32 other) { return comesBefore(one, other); });
    return place != m_order.end() && *place == id ? int(place - m_order.begin()) : -1;
}

void IngestGrid::changeOrder(const std::function<void()> &change)
{
    // The view asks with old indexes, so the old order is needed to translate them. If 7, 4, 9
    // loses 4, index 0 stays 0, 1 becomes -1 and 2 becomes 1.
    const std::vector<quint32> before = m_order;
    change();
    followItems([&](int index) { return indexOf(before[size_t(index)]); });
}

void IngestGrid::addFiles(const QList<IngestFile> &files)
{
    changeOrder([&] {
        for (const IngestFile &file : files) {
            // The file must be in m_files before the search, since comesBefore() reads its date
            // and name from there.
            m_files.insert(file.id, file);
            const auto place = std::ranges::upper_bound(
                m_order, file.id, [this](quint32 one, quint32 other) { return comesBefore(one, other); });
            m_order.insert(place, file.id);
        }
    });
}

void IngestGrid::removeFiles(const QList<quint32> &ids)
{
    changeOrder([&] {
        const QSet<quint32> gone(ids.begin(), ids.end());
        std::erase_if(m_order, [&](quint32 id) { return gone.contains(id); });
        // Once a file is gone from here, indexOf() returns -1 for it, which tells the view that
        // the item has no new place.
        for (const quint32 id : ids)
            m_files.remove(id);
    });
}

void IngestGrid::redraw(quint32 id)
{
    if (const int index = indexOf(id); index >= 0)
        redrawItemAtIndex(index);
}

void IngestGrid::setThumbnail(quint32 id, const QByteArray &jpeg)
{
    if (jpeg.isEmpty())
        return; // leave it in m_asked, so that it isn't requested again
    // From now on m_asked doesn't block the file, so it can be requested again if the cache drops
    // the thumbnail.
    m_asked.remove(id);
    m_thumbnails.insert(id, new QByteArray(jpeg), jpeg.size());
    redraw(id);
}

void IngestGrid::markAsCopied(quint32 id)
{
    m_copied.insert(id);
    redraw(id);
}

void IngestGrid::setCopied(const std::function<bool(const IngestFile &)> &which)
{
    // Only changed badges are redrawn: if 3 and 5 were marked and now 5 and 8 are, that means 3
    // and 8.
    const QSet<quint32> before = std::exchange(m_copied, {});
    for (const quint32 id : m_order) {
        if (which(*m_files.constFind(id)))
            m_copied.insert(id);
        if (m_copied.contains(id) != before.contains(id))
            redraw(id);
    }
}

QList<IngestFile> IngestGrid::selectedFiles() const
{
    QList<IngestFile> files;
    const RowSelection &selection = selectionIndexes();
    // A negative index ends the loop, also when nothing is selected.
    for (int index = selection.first(); index >= 0; index = selection.next(index))
        files << fileAt(index);
    return files;
}

void IngestGrid::selectFiles(const std::function<bool(const IngestFile &)> &which)
{
    RowSelection selection;
    selection.reset(itemCount(), [&](int index) { return which(fileAt(index)); });
    setSelection(std::move(selection));
}

void IngestGrid::deselectFiles(const std::function<bool(const IngestFile &)> &which)
{
    // This refers to the grid's current selection, so the new one is built separately and set at
    // the end.
    const RowSelection &before = selectionIndexes();
    RowSelection selection;
    selection.reset(itemCount(), [&](int index) { return before.contains(index) && !which(fileAt(index)); });
    setSelection(std::move(selection));
}

QWidget *IngestGrid::sizeSlider()
{
    constexpr int width = 140;
    auto *slider = new CellSizeSlider;
    slider->setAccessibleName(Text::SizeOfThumbnails());
    slider->setToolTip(slider->accessibleName());
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setFixedWidth(width);
    // The slider and the grid both follow the preference and don't talk to each other, so resizing
    // cells in the grid also moves the slider.
    cellWidth.follow(
        slider, [slider](int size) { slider->showCellSize(size, minimumCellWidth, largestCell); });
    connect(slider, &QSlider::valueChanged, this, [slider] { cellWidth.set(slider->cellSize()); });
    return slider;
}

void IngestGrid::cellSizeWasChanged(int width)
{
    // A width of 700 is saved as 640.
    cellWidth.set(qMin(width, largestCell));
}

QString IngestGrid::nameOfRootItem() const
{
    return m_device ? m_device->name() : QString();
}

QString IngestGrid::annotationOfItemAtIndex(int index, int line) const
{
    const IngestFile &file = fileAt(index);
    if (line == 1)
        return PMRStringMakeLongCFDateTimeString(file.bestDate());
    return line == 2 ? PMRStringMakeSizeString(file.size) : QString();
}

// Scales thumbnails to the size at which they are painted, and keeps them for the next time.
QPixmap IngestGrid::pictureOf(quint32 id, const QSize &pixels)
{
    // Pixmaps are kept for one size only; a new cell size or screen scale makes them all useless.
    if (std::exchange(m_pixmapSize, pixels) != pixels)
        m_pixmaps.clear();
    if (const QPixmap *known = m_pixmaps[id])
        return *known;
    const QByteArray *jpeg = m_thumbnails[id];
    QImage image = jpeg ? storedPicture(*jpeg) : QImage();
    if (image.isNull())
        return {};
    // Small thumbnails aren't enlarged. For 200 x 200 pixels, 320 x 240 becomes 200 x 150, but 160
    // x 120 stays.
    if (image.width() > pixels.width() || image.height() > pixels.height())
        image = image.scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    const QPixmap pixmap = QPixmap::fromImage(image);
    // The cache owns its copy and may delete it at once if it exceeds the limit, so the local
    // pixmap is returned.
    m_pixmaps.insert(id, new QPixmap(pixmap), image.sizeInBytes());
    return pixmap;
}

MVXIconViewDataSourceProtocol::Picture IngestGrid::iconOfItemAtIndex(
    int index, const QSize &size, double scale)
{
    const IngestFile &file = fileAt(index);
    // Asks for real pixels: a 200 x 200 area at scale 2 needs 400 x 400.
    QPixmap picture = pictureOf(file.id, size * scale);
    if (!picture.isNull())
        return {picture, true};
    // Without m_asked, each repaint would request the thumbnail again until it arrives.
    if (m_device && !m_asked.contains(file.id)) {
        m_asked.insert(file.id);
        m_device->wantThumbnail(file);
    }
    // Until there is a thumbnail, a generic icon takes its place, at most 96 wide and high even in
    // large cells.
    constexpr int largestIcon = 96;
    const QSize room = size.boundedTo({largestIcon, largestIcon});
    return {tintedIcon(fteIsMovieSuffix(file.name) ? "FileMovie" : "FilePhoto").pixmap(room, scale)};
}

QIcon IngestGrid::badgeForItemAtIndex(int index) const
{
    return m_copied.contains(fileAt(index).id) ? tintedIcon("green.checkmark") : QIcon();
}
