/*
 * Lays out a contact sheet of photos, for the screen, a printer or a PDF file. PhotoSheet is the
 * data source of its icon view: it turns the preferences into a list of items and a look, and the
 * view then asks for names, details, ratings and pictures by index into m_shown. On the screen
 * pictures may arrive later and trigger a repaint, while on paper they have to be complete at once
 * and are decoded in batches. Paper size and margins are kept in a preference, in points.
 */
#include "export/windows/photosheet.h"

#include "catalog/items/annotationselector.h"
#include "catalog/items/asseen.h"
#include "catalog/items/itemsorting.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/printing.h"
#include "controls/look/itemicons.h"
#include "controls/models/thumbnailcache.h"
#include "core/base/parallel.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "export/gallery/webgallery.h"
#include "export/windows/sheetparts.h"
#include "export/windows/sheetprefs.h"
#include "export/windows/sheets.texts.h"
#include "export/windows/windows.texts.h"

#include <QPrinter>
#include <QThread>

PhotoSheet::PhotoSheet(const ItemList &items, const QString &title)
    : m_all(items)
    , m_title(title)
    , m_view(std::make_unique<QSRIconView>())
    , m_pictures({[this](int index) { return m_shown.value(index); },
          [this] { return m_view->visibleItems(); }, [this](int) { m_view->viewport()->update(); }})
{
    constexpr int fontSize = 9;
    m_view->setFontSize(fontSize);
    m_view->setTextColor(Qt::black);
    m_view->setTextAuxColor(Qt::black);
    m_view->setPrintBackgroundColor(true);
    applySettings();
}

// The view calls back into this object, so the link is cut before the members are destroyed.
PhotoSheet::~PhotoSheet()
{
    m_view->setDataSource(nullptr);
}

void PhotoSheet::chooseItems()
{
    const int order = Prefs::photoSheetOrder.get();
    const bool onlyThumbnails = Prefs::photoSheetOnlyThumbnails.get();
    const std::pair wanted(order, onlyThumbnails);
    if (m_choice == wanted) // the view is updated for every letter typed into the footer
        return;
    m_choice = wanted;
    const ManyItemReads reads;
    // Starts from the full list each time, so items left out by the thumbnail filter come back
    // when it is turned off.
    m_shown = m_all;
    if (onlyThumbnails)
        m_shown.removeIf([](const ItemRef &item) { return !item->hasPhotoThumbnail(); });
    sortItems(m_shown, {{galleryOrders()[size_t(order)].getter}});
}

// The items and the details are settled first, because the view reads both through this object
// once it is set up.
void PhotoSheet::applySettings()
{
    chooseItems();
    m_annotations.clear();
    for (int row = 0; row < Prefs::photoSheetDetailRows; ++row) {
        if (const auto selector = AnnotationSelector::named(Prefs::photoSheetDetail(row).get()))
            m_annotations << IconAnnotation{*selector, Prefs::photoSheetDetailLines(row).get()};
    }
    m_showsGeotags = Prefs::photoSheetGeotags.get();
    m_view->setDataSource(this);
    m_view->setNumberOfAnnotations(int(m_annotations.size()));
    m_view->setDrawName(Prefs::photoSheetNames.get());
    m_view->setShowRatings(Prefs::photoSheetRatings.get());
    m_view->setBackgroundColor(Prefs::photoSheetColor.get().toQColor());
    m_view->setDoHeader(Prefs::photoSheetHeader.get());
    m_view->setPageRect({QPoint(), paper().paintRectPoints().size()});
    m_view->setupView(Prefs::photoSheetColumns.get(), m_title);
    applyFooter();
}

void PhotoSheet::applyFooter()
{
    QFont font;
    if (const QString family = Prefs::photoSheetFooterFont.get(); !family.isEmpty())
        font.setFamily(family);
    font.setPixelSize(Prefs::photoSheetFooterSize.get());
    m_view->setFooterAttributes(
        font, Prefs::photoSheetFooterColor.get().toQColor(), sideOf(Prefs::photoSheetFooterSide));
    // Without a ground, an invalid colour is passed rather than white or black.
    m_view->setFooterBGColor(
        Prefs::photoSheetFooterHasGround.get() ? Prefs::photoSheetFooterGround.get().toQColor() : QColor());
    m_view->setFooterString(Prefs::photoSheetFooter.get());
}

QString PhotoSheet::nameOfItemAtIndex(int index) const
{
    return m_shown[index]->name();
}

QString PhotoSheet::annotationOfItemAtIndex(int index, int line) const
{
    // The view counts lines from 1, the list from 0.
    return m_annotations.at(line - 1).selector.text(*m_shown[index]);
}

int PhotoSheet::ratingForItemAt(int index) const
{
    return m_shown[index]->rating();
}

QIcon PhotoSheet::badgeForItemAtIndex(int index) const
{
    const VextalItem &item = *m_shown[index];
    return m_showsGeotags || !item.hasGeotag() ? badgeForItem(item) : QIcon();
}

PhotoSheet::Picture PhotoSheet::iconOfItemAtIndex(int index, const QSize &size, double scale)
{
    return m_view->isPrinting() ? pictureForPaper(index, size, scale)
                                : m_pictures.pictureOf(*m_shown[index], size, scale);
}

// Decodes up to 64 pictures at once when the index lies outside the current batch. With 150
// pictures printed in order, batches start at 0, 64 and 128, the last with 22.
PhotoSheet::Picture PhotoSheet::pictureForPaper(int index, const QSize &size, double scale)
{
    constexpr int ahead = 64;
    if (index < m_firstDecoded || index >= m_firstDecoded + int(m_decoded.size())) {
        m_firstDecoded = index;
        // Sized before the threads start, so that they only fill slots and the vector never grows
        // under them.
        m_decoded.assign(size_t(std::min(ahead, int(m_shown.size()) - index)), {});
        const auto threads = size_t(QThread::idealThreadCount());
        runInParallel(threads, [&](size_t thread) {
            const ManyItemReads reads;
            // Each thread takes every n-th slot: with 8 threads, thread 3 fills 3, 11, 19 and so
            // on. No slot has two writers, so no lock is needed.
            for (size_t i = thread; i < m_decoded.size(); i += threads) {
                const VextalItem &item = *m_shown[index + qsizetype(i)];
                if (item.hasPossiblePhotoThumbnail())
                    m_decoded[i] = ThumbnailCache::decode(item, size, scale);
            }
        });
    }
    const QImage &thumbnail = m_decoded[size_t(index - m_firstDecoded)];
    // Items without a decoded thumbnail get their picture right here, since paper can't be
    // repainted later.
    return thumbnail.isNull() ? ItemPictures::pictureNow(*m_shown[index], size, scale)
                              : Picture{QPixmap::fromImage(thumbnail), true};
}

Result PhotoSheet::print(QPrinter &printer)
{
    const ItemsAsSeen seen = asSeen(m_shown);
    PanelProgress progress({Text::PhotoContactSheet(), Text::WritingFiles});
    const Result error = m_view->print(printer, &progress);
    // Cancelling, or items that changed while printing, takes precedence over the result of the
    // view, as the sheet can't be relied on then.
    return progress.isCancelled() || !seen.stillHold(ItemUse::OnlyReads) ? Result::Cancelled : error;
}

void PhotoSheet::writeContactSheetToFile(const QString &path)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(path);
    printer.setPageLayout(paper());
    const Result error = printWhole(printer, [&] { return print(printer); });
    // A cancelled print isn't reported as an error.
    if (error && error != Result::Cancelled)
        ioErrorNameRef(Text::ToWriteExport, error, path);
}

// With nothing stored, the size is empty and gives Letter or A4 by the system's measurements,
// upright, with margins of 28 points, about 1 cm.
QPageLayout PhotoSheet::paper()
{
    constexpr double usualMargin = 28;
    const QVariantMap stored = Prefs::photoSheetPaper.get();
    const QSizeF size(stored.value("width").toDouble(), stored.value("height").toDouble());
    const QPageSize::PageSizeId usual = QLocale::system().measurementSystem() == QLocale::ImperialUSSystem
        ? QPageSize::Letter
        : QPageSize::A4;
    const auto margin = [&stored](const char *side) { return stored.value(side, usualMargin).toDouble(); };
    return {size.isEmpty() ? QPageSize(usual) : QPageSize(size, QPageSize::Point),
        stored.value("landscape").toBool() ? QPageLayout::Landscape : QPageLayout::Portrait,
        {margin("left"), margin("top"), margin("right"), margin("bottom")}, QPageLayout::Point};
}

// Writes the keys that paper() reads. QPageSize describes the upright page, so the orientation is
// stored separately and applied again on reading.
void PhotoSheet::storePaper(const QPageLayout &paper)
{
    const QSizeF size = paper.pageSize().size(QPageSize::Point);
    const QMarginsF margins = paper.margins(QPageLayout::Point);
    Prefs::photoSheetPaper.set({{"width", size.width()}, {"height", size.height()},
        {"landscape", paper.orientation() == QPageLayout::Landscape}, {"left", margins.left()},
        {"top", margins.top()}, {"right", margins.right()}, {"bottom", margins.bottom()}});
}
