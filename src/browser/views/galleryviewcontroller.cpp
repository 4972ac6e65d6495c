/*
 * Puts a large picture above the icon grid in strip mode and lets a video play in the picture's
 * place. The base class handles the strip and its selection; reportSelection then repaints the
 * picture, which looks up the selected item itself. The player is tied to m_playedItem and goes
 * away as soon as that is no longer the single selected item, or when the items are read again or
 * dropped. The strip and the large picture keep separate pictures, so changes have to be passed on
 * to both.
 */
#include "browser/views/galleryviewcontroller.h"

#include "catalog/items/vextalitem.h"
#include "controls/iconview/iconview.h"
#include "controls/iconview/itempictures.h"
#include "controls/look/appearance.h"
#include "inspector/commands/vextaldelegate.h"

#include <QApplication>
#include <QPainter>
#include <QScrollBar>
#include <QVBoxLayout>

static constexpr int stripCellSide = 122;

// Gets the current item each time it paints, so it never shows an old one.
class VXGalleryViewController::LargePicture : public QWidget {
public:
    explicit LargePicture(const VXGalleryViewController &gallery)
        : pictures({[&gallery](int index) { return gallery.tavrolindItemAtIndex(index); },
            [&gallery] {
                // The large picture only needs the first selected item, so the range covers one
                // index: for item 7 it runs from 7 to 8.
                const int index = gallery.indexOfFirstSelectedItem();
                return IndexRange{index, index + 1};
            },
            [this](int) { update(); }})
        , m_gallery(gallery)
    {
    }

    ItemPictures pictures;

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr int margin = 16;
        QPainter painter(this);
        painter.fillRect(rect(), KVAppearance::singleton().windowBackgroundColor());
        // The margin is taken off on both sides, so a widget of 400 by 300 leaves 368 by 268 for
        // the picture. If nothing is left, or nothing is selected, only the background is painted.
        const QRect room = contentsRect().adjusted(margin, margin, -margin, -margin);
        const ItemRef item = m_gallery.firstSelectedItem();
        if (!item || room.isEmpty())
            return;
        const double scale = devicePixelRatioF();
        ItemPictures::draw(painter, room, pictures.pictureOf(*item, room.size(), scale), scale);
    }

private:
    const VXGalleryViewController &m_gallery;
};

QWidget *VXGalleryViewController::makeView()
{
    QSRIconView *strip = makeGrid(QSRIconViewMode::Strip);
    strip->setCellSize({stripCellSide, stripCellSide});
    const IconGridLayout layout = strip->gridLayout();
    // Room for one cell, the spacing above and below it and the scroll bar. A cell 140 high with a
    // spacing of 4 and a bar of 16 would need 164.
    strip->setFixedHeight(
        layout.cell.height() + 2 * layout.spacing + strip->horizontalScrollBar()->sizeHint().height());

    auto *view = new QWidget;
    m_picture = new LargePicture(*this);
    auto *column = new QVBoxLayout(view);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_picture, 1);
    column->addWidget(strip);
    return view;
}

void VXGalleryViewController::dropItems()
{
    m_player.removePlayer();
    VXNewIconViewController::dropItems();
}

// After an update of the catalog, its IDs belong to other files.
void VXGalleryViewController::readItems()
{
    m_player.removePlayer();
    m_picture->pictures.clear();
    VXNewIconViewController::readItems();
}

bool VXGalleryViewController::canPlayPause() const
{
    const ItemRef item = numSelected() == 1 ? firstSelectedItem() : nullptr;
    return item && KVAVPlayer::canPlayFile(*item) && item->isOnlineNow() && !item->fileIsInsideArchive();
}

void VXGalleryViewController::playPauseCurrentItem()
{
    if (m_player.isSetUp())
        return m_player.playPause();
    // Remembered so that reportSelection can tell whether the selection is still the video being
    // played. A player is only set up if canPlayPause agrees, because the condition below stops at
    // its first true part.
    m_playedItem = firstSelectedItem();
    if (!canPlayPause() || m_player.setupPlayerForView(m_picture, m_playedItem) != Result::Ok)
        QApplication::beep();
}

void VXGalleryViewController::scrollItemAtIndexToTop(int index)
{
    VXNewIconViewController::scrollItemAtIndexToTop(index);
    if (const int shown = indexOfFirstSelectedItem(); shown != noItem)
        scrollItemAtIndexToVisible(shown);
}

void VXGalleryViewController::toggleQuickLook(bool wasSpaceKey)
{
    // The space key plays a video only while the viewer is closed. With the viewer open it goes to
    // the base class, so the same key can still toggle the viewer.
    if (wasSpaceKey && canPlayPause() && !hub().quickLookIsOpen())
        playPauseCurrentItem();
    else
        VXNewIconViewController::toggleQuickLook(wasSpaceKey);
}

void VXGalleryViewController::handleNonCommandKey(int key)
{
    if (m_player.isSetUp())
        key == Qt::Key_Up ? m_player.increaseVolume() : m_player.lowerVolume();
}

void VXGalleryViewController::itemChanged(const pmrToken &item, Change change)
{
    VXNewIconViewController::itemChanged(item, change);
    // The base class has only told the strip's pictures.
    if (change == Change::CatalogData)
        m_picture->pictures.itemChanged(item);
}

void VXGalleryViewController::bulkChangeDone()
{
    VXNewIconViewController::bulkChangeDone();
    m_picture->pictures.allItemsChanged();
}

void VXGalleryViewController::reportSelection()
{
    m_picture->update();
    const ItemRef item = firstSelectedItem();
    // The count is checked first because item is null when nothing is selected, and the last part
    // of the condition uses it.
    if (numSelected() != 1 || !m_playedItem || !item->sameItem(*m_playedItem))
        m_player.removePlayer();
    VXNewIconViewController::reportSelection();
}
