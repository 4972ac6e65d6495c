#include "mediatools/windows/slideshow.h"

#include "catalog/items/vextalitem.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/formats/jpegdata.h"
#include "core/text/safetexts.h"
#include "mediatools/windows/slideshow.texts.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScreen>

static constexpr int msInSecond = 1000;

TavSlideShow::TavSlideShow(const ItemList &slides, const SlideShowSettings &settings, QScreen *screen)
    : m_slides(slides)
    , m_settings(settings)
    , m_cache(screen->size() * screen->devicePixelRatio())
    , m_awake(Text::SlideShow())
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setWindowFlags(Qt::Window);
    setScreen(screen);
    setGeometry(screen->availableGeometry()); // for desktops without a window manager that maximizes windows

    m_displayTime.setSingleShot(true);
    connect(&m_displayTime, &QTimer::timeout, this, &TavSlideShow::showNextItem);
    constexpr int transitionTime = 2;
    m_transition.setStartValue(0.0);
    m_transition.setEndValue(1.0);
    m_transition.setDuration(transitionTime * msInSecond);
    connect(&m_transition, &QVariantAnimation::valueChanged, this, [this] { update(); });
    connect(&m_transition, &QVariantAnimation::finished, this, &TavSlideShow::beginDisplayTime);

    m_cache.arrived = [this](const ItemRef &slide) {
        if (m_index < 0 || !slide->sameItem(*m_slides[m_index]))
            return;
        m_shown = pictureOf(*slide);
        update();
    };
    closeWhenItemsChange();
    wantPicturesFrom(0);
}

// After an update, IDs may belong to other files.
void TavSlideShow::closeWhenItemsChange()
{
    Notifications &center = Notifications::center();
    for (const auto &name : {Notify::CatalogWillUpdate, Notify::CatalogUpdated, Notify::ItemDeleted}) {
        center.observe(name, this, [this](const pmrToken &changed) {
            const auto isInside = [&](const ItemRef &slide) { return slide->catalogID() == changed.catID; };
            if (changed.theClass == ItemClass::Catalog && std::ranges::any_of(m_slides, isInside))
                close();
        });
    }
    center.observe(Notify::DatabaseWillLoad, this, [this] { close(); });
}

void TavSlideShow::wantPicturesFrom(qsizetype index)
{
    constexpr qsizetype ahead = 8;
    ItemList wanted = m_slides.mid(index, 1 + ahead);
    if (index > 0)
        wanted.append(m_slides[index - 1]); // for going back
    const qsizetype beyondEnd = std::min(index + 1 + ahead - m_slides.size(), index - 1);
    if (m_settings.afterwards == SlideShowSettings::StartAgain && beyondEnd > 0)
        wanted += m_slides.first(beyondEnd);
    m_cache.want(wanted);
}

TavSlideShow::Fitted TavSlideShow::pictureOf(const VextalItem &slide) const
{
    if (const PictureCache::Picture *picture = m_cache.find(slide))
        return Fitted(picture->image);
    // Live search results would create a thumbnail now, and the slide show would have to wait for Glintwick.
    return slide.isLooseFile() ? Fitted() : Fitted(inSRgb(slide.thumbnail()));
}

void TavSlideShow::runTheSlideShow()
{
    if (m_settings.presentation == SlideShowSettings::FullScreen) {
        setCursor(Qt::BlankCursor);
        showFullScreen();
    } else {
        showMaximized();
    }
    raise();
    activateWindow();
    showNextItem();
}

void TavSlideShow::showNextItem()
{
    if (m_isPaused || m_mouseDown.isValid())
        return;
    if (m_index + 1 < m_slides.size())
        showSlide(m_index + 1, true);
    else if (m_settings.afterwards == SlideShowSettings::StartAgain)
        showSlide(0, true);
    else if (m_settings.afterwards == SlideShowSettings::Close)
        close();
}

void TavSlideShow::showSlide(qsizetype index, bool withTransition)
{
    m_displayTime.stop();
    m_transition.stop();
    m_index = index;
    wantPicturesFrom(index);
    m_before = std::exchange(m_shown, pictureOf(*m_slides[index]));
    setTitle();
    if (withTransition && m_settings.transition != SlideShowSettings::None)
        m_transition.start();
    else
        beginDisplayTime();
    update();
}

void TavSlideShow::beginDisplayTime()
{
    m_before = {};
    if (!m_isPaused)
        m_displayTime.start(m_settings.displayTime * msInSecond);
}

void TavSlideShow::step(bool forward)
{
    const qsizetype index = m_index + (forward ? 1 : -1);
    if (index >= 0 && index < m_slides.size())
        showSlide(index, false);
    else if (m_transition.state() != QVariantAnimation::Running)
        beginDisplayTime();
}

void TavSlideShow::pauseContinueSlideShow()
{
    m_isPaused = !m_isPaused;
    m_displayTime.stop();
    setTitle();
    showNextItem();
}

void TavSlideShow::setTitle()
{
    const QString title =
        Text::SlideTitle(shownName(m_slides[m_index]->name()), m_index + 1, m_slides.size());
    setWindowTitle(m_isPaused ? title + Text::SlideShowIsPaused() : title);
}

void TavSlideShow::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape || event->matches(QKeySequence::Close))
        close();
    else if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        step(event->key() == Qt::Key_Right);
    else if (event->key() == Qt::Key_Space && !event->isAutoRepeat())
        pauseContinueSlideShow();
    else
        event->ignore();
}

void TavSlideShow::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        m_mouseDown.start();
}

void TavSlideShow::mouseReleaseEvent(QMouseEvent *event)
{
    constexpr int longClick = msInSecond;
    if (event->button() != Qt::LeftButton || !m_mouseDown.isValid())
        return;
    const bool isShort = !m_mouseDown.hasExpired(longClick);
    m_mouseDown.invalidate();
    step(isShort);
}

QRect TavSlideShow::Fitted::placeIn(const QRect &window) const
{
    if (m_picture.isNull())
        return {};
    QRect place({}, m_picture.size().scaled(window.size(), Qt::KeepAspectRatio));
    place.moveCenter(window.center());
    return place;
}

void TavSlideShow::Fitted::paint(QPainter &painter, const QRect &window)
{
    if (m_picture.isNull())
        return;
    const QRect place = placeIn(window);
    const QSize pixels = place.size() * painter.device()->devicePixelRatio();
    if (m_pixmap.size() != pixels)
        m_pixmap =
            QPixmap::fromImage(m_picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    painter.drawPixmap(place, m_pixmap, m_pixmap.rect());
}

void TavSlideShow::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), m_settings.background);
    if (m_transition.state() != QVariantAnimation::Running)
        return m_shown.paint(painter, rect());

    const double share = m_transition.currentValue().toDouble();
    if (m_settings.transition == SlideShowSettings::CrossFade) {
        m_before.paint(painter, rect());
        painter.setOpacity(share);
        const QRegion beside = QRegion(rect()) - m_shown.placeIn(rect());
        for (const QRect &part : beside)
            painter.fillRect(part, m_settings.background);
        return m_shown.paint(painter, rect());
    }
    const int side = m_settings.transition == SlideShowSettings::FromLeft ? -width() : width();
    painter.translate(-qRound(share * side), 0);
    m_before.paint(painter, rect());
    painter.translate(side, 0);
    m_shown.paint(painter, rect());
}
