/*
 * Fills a preview window in two stages, so that it shows something at once even if a disk is slow.
 * showItem() first presents what the catalog holds, then readFile() starts a job whose answer may
 * replace that on the stage, and a timer starts playback through play(). The buttons, the arrow
 * keys and showItems() all go through showItem(), which moves the index that play() and the
 * caption later rely on. Hiding the window stops the job, the timer and the player and empties the
 * list, so that the next showItems() starts afresh.
 */
#include "inspector/commands/quicklookpanel.h"

#include "catalog/items/vextalitem.h"
#include "controls/look/appearance.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/waitingpeople.h"
#include "core/formats/jpegdata.h"
#include "core/text/safetexts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemfiles.h"
#include "metadata/client/helperpicture.h"
#include "metadata/readers/filetext.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QScreen>
#include <QToolButton>
#include <QWindow>

// Paints one thing: the picture if there is one, else the text, else the icon. Each call to
// present() replaces all three, so an argument left out clears what was there.
class QuickLookPanel::Stage : public QWidget {
public:
    void present(const QImage &newPicture, const QString &newText = {}, const QIcon &icon = {})
    {
        picture = newPicture;
        text = newText;
        m_icon = icon;
        // paintPicture() compares only sizes, so without this a new picture with the same size on
        // screen would appear as the old one.
        m_scaled = {};
        update();
    }

    QImage picture;
    QString text;

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr int margin = 24, iconSize = 192;
        QPainter painter(this);
        painter.fillRect(rect(), KVAppearance::singleton().windowBackgroundColor());
        painter.setPen(KVAppearance::singleton().textColor());
        if (!picture.isNull())
            paintPicture(painter);
        else if (!text.isEmpty())
            painter.drawText(
                contentsRect().adjusted(margin, margin, -margin, -margin), Qt::TextWordWrap, text);
        else
            m_icon.paint(&painter, centred({iconSize, iconSize}));
    }

private:
    QRect centred(const QSize &size) const
    {
        const QSize air = contentsRect().size() - size;
        return {contentsRect().topLeft() + QPoint(air.width(), air.height()) / 2, size};
    }

    void paintPicture(QPainter &painter)
    {
        // Bounding by the picture's own size keeps small pictures from being enlarged. In a stage
        // of 1000 × 600, a picture of 4000 × 3000 is shown at 800 × 600, but one of 400 × 300
        // stays as it is.
        const QSize shown =
            picture.size().scaled(contentsRect().size().boundedTo(picture.size()), Qt::KeepAspectRatio);
        const QSize pixels = shown * devicePixelRatioF();
        // Smooth scaling is slow, so the result is kept until the size in device pixels changes,
        // through resizing or a screen with another ratio.
        if (m_scaled.size() != pixels)
            m_scaled =
                QPixmap::fromImage(picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        painter.drawPixmap(centred(shown), m_scaled);
    }

    QIcon m_icon;
    QPixmap m_scaled;
};

static QString captionOf(const VextalItem &item)
{
    const QString offline =
        item.realToken().theClass == ItemClass::Item ? whyOffline(item.catalogID()) : QString();
    QStringList parts = {offline, item.filekind(), item.dimensions(), item.stringForType(StringType::Size)};
    if (!offline.isNull() && item.hasPhotoThumbnail())
        parts = {offline, Text::OnlyThumbnail()}; // the size of the original would be wrong for this picture
    // Removes empty parts too, since a null QString equals an empty one. So an item without
    // dimensions doesn't get two separators in a row.
    parts.removeAll(QString());
    return parts.join(u"  ·  ");
}

QuickLookPanel::QuickLookPanel(QWidget *window)
    : ToolWindow({}, window)
    , m_stage(new Stage)
    , m_caption(new ElidedLabel)
    , m_previous(pageButton("ToolbarButtonArrowLeft", Text::PreviousItem, -1))
    , m_next(pageButton("ToolbarButtonArrowRight", Text::NextItem, 1))
{
    setFocusPolicy(Qt::StrongFocus);
    setFocus(); // else the player's bar takes the arrow keys if the desktop activates the window late
    setMinimumSize(320, 240);
    m_caption->setAlignment(Qt::AlignCenter);
    auto *bar = new QHBoxLayout;
    bar->setContentsMargins(10, 8, 10, 8);
    bar->addWidget(m_previous);
    bar->addWidget(m_caption, 1);
    bar->addWidget(m_next);
    // The widgets were created without a parent. This layout makes them children of the panel,
    // which then deletes them.
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_stage, 1);
    column->addLayout(bar);
    m_whenPeoplePause.setSingleShot(true);
    m_whenPeoplePause.setInterval(250);
    connect(&m_whenPeoplePause, &QTimer::timeout, this, &QuickLookPanel::play);
    m_player.couldNotPlay = [this](const QString &reason) { m_caption->setText(reason); };
    // Only sets a flag: what is on screen stays until the next showItems(), which then reloads
    // even if the list looks the same.
    Notifications::center().observe(Notify::CatalogUpdated, this, [this] { m_isOutdated = true; });
    Notifications::center().observe(Notify::MountsChanged, this, [this] {
        // currentItem() is null while the list is empty, as it is after the panel was hidden.
        if (!m_items.isEmpty() && !m_isOutdated)
            m_caption->setText(captionOf(*currentItem()));
    });
}

QToolButton *QuickLookPanel::pageButton(const QString &icon, TextID title, int step)
{
    auto *button = new QToolButton;
    button->setIcon(KVAppearance::singleton().coloredImageNamed(icon));
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus); // not needed, since the arrow keys do the same
    button->setToolTip(title());
    button->setAccessibleName(button->toolTip());
    connect(button, &QToolButton::clicked, this, [this, step] { showItem(m_index + step); });
    return button;
}

QImage QuickLookPanel::picture() const
{
    return m_stage->picture;
}

QString QuickLookPanel::text() const
{
    return m_stage->text;
}

void QuickLookPanel::showItems(const ItemList &items, QWidget *view)
{
    const auto areSame = [](const ItemRef &a, const ItemRef &b) { return a->sameItem(*b); };
    // The flag is reset in any case, and if it was set, the lists aren't compared. For an
    // unchanged list, the panel stays at its current item instead of going back to the first.
    const bool isSame = !std::exchange(m_isOutdated, false) && std::ranges::equal(items, m_items, areSame);
    m_view = view;
    m_items = items;
    if (!isSame)
        showItem(0);
    if (!isVisible()) {
        placeOver(view);
        showGUI();
        // Must follow showGUI(), because windowHandle() is null until the native window exists.
        WaitingPeople::watchForPresses(windowHandle());
    }
}

void QuickLookPanel::placeOver(const QWidget *view)
{
    const QRect around = view ? view->window()->geometry() : screen()->availableGeometry();
    // Qt sets these attributes once a widget was resized or moved, so the panel keeps its size and
    // place when it opens again. Resizing comes first, since centring uses the new size.
    if (!testAttribute(Qt::WA_Resized))
        resize(around.size() * 0.75);
    if (!testAttribute(Qt::WA_Moved))
        move(around.center() - rect().center());
}

void QuickLookPanel::showItem(qsizetype index)
{
    const qsizetype count = m_items.size();
    // Wraps around at both ends: with 5 items, -1 becomes 4 and 5 becomes 0. The list must not be
    // empty here.
    m_index = (index + count) % count;
    const ItemRef item = currentItem();
    const QString name = shownName(item->name());
    setWindowTitle(count == 1 ? name : Text::NameAndPlaceInCount(name, m_index + 1, count));
    m_caption->setText(captionOf(*item));
    m_previous->setVisible(count > 1);
    m_next->setVisible(count > 1);
    m_stage->setAccessibleName(item->name());
    // For a live search result, thumbnail() would create the thumbnail now, and the window would freeze while
    // Glintwick works.
    const QImage stored = item->isRealFinderFoundItem() ? QImage() : item->thumbnail();
    // Must come before readFile(), which looks at the stage's picture to decide whether to read
    // text.
    m_stage->present(stored, item->contentExcerpt(), iconForItem(*item));
    readFile(item);
    m_player.removePlayer();
    // Starting a running timer restarts it, so while people page faster than its interval, nothing
    // plays.
    m_whenPeoplePause.start();
}

// Photos are decoded even if a thumbnail is shown already, while text is read only if there is no
// picture. The other cases stop the reader, so that a job for the previous item can't replace what
// this one shows.
void QuickLookPanel::readFile(const ItemRef &item)
{
    if (item->fileIsInsideArchive())
        m_reader.stop();
    else if (item->isPhoto())
        decodePicture(item);
    else if (picture().isNull() && !item->isMovie() && !item->isSong())
        readText(item);
    else
        m_reader.stop();
}

void QuickLookPanel::readText(const ItemRef &item)
{
    // The job only reads, and the stage is changed in the answer that it returns. If no text is
    // found, the excerpt or icon stays.
    m_reader.start([this, item](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        constexpr quint32 mostLetters = 10'000; // more than fit into the panel
        // Asks first whether the item is still wanted, which saves looking for the files of items
        // that people have already passed.
        const QString path = isWanted() ? item->POSIXPathIfOnline() : QString();
        const QString text = path.isNull() ? QString() : textOfFile(path, mostLetters, {}, isWanted);
        return [this, text] {
            if (!text.isEmpty())
                m_stage->present({}, text);
        };
    });
}

void QuickLookPanel::decodePicture(const ItemRef &item)
{
    // In device pixels, so that the picture is sharp even if the window fills the screen: 1440 ×
    // 900 at a ratio of 2 gives 2880 × 1800.
    const QSize pixels = screen()->size() * screen()->devicePixelRatio();
    m_reader.start([this, item, pixels](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const QString path = isWanted() ? item->POSIXPathIfOnline() : QString();
        const QImage image =
            path.isNull() ? QImage() : inSRgb(loadImageFromURL(path, pixels, isWanted).image);
        return [this, image] {
            if (!image.isNull())
                m_stage->present(image);
        };
    });
}

void QuickLookPanel::play()
{
    const ItemRef item = currentItem();
    // The null check must come first, since the list may be empty.
    const bool canPlay = item && (item->isMovie() || item->isSong()) && !item->itemIsFolder()
        && !item->fileIsInsideArchive() && item->isOnlineNow();
    if (canPlay)
        m_player.setupPlayerForView(m_stage, item).ignore("the picture stays");
}

void QuickLookPanel::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    if (key == Qt::Key_Space || key == Qt::Key_Escape || event->matches(QKeySequence::Close)) {
        // Repeats are dropped, not passed on, so holding the key that opened the panel doesn't
        // close it again.
        if (!event->isAutoRepeat())
            close();
    } else if (m_items.size() > 1 && (key == Qt::Key_Left || key == Qt::Key_Right)) {
        showItem(m_index + (key == Qt::Key_Left ? -1 : 1));
    } else if (m_view) {
        QApplication::sendEvent(m_view, event);
    }
}

void QuickLookPanel::hideEvent(QHideEvent *event)
{
    if (event->spontaneous()) // it was only minimized
        return;
    m_reader.stop();
    m_whenPeoplePause.stop();
    m_player.removePlayer();
    // Also makes the next showItems() see a different list, so that it presents the items again,
    // even the same ones.
    m_items.clear();
    m_stage->present({});
}
