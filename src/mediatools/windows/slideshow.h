#pragma once

#include "catalog/items/itemref.h"
#include "metadata/pictures/picturecache.h"
#include "platform/desktop/desktop.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QPixmap>
#include <QTimer>
#include <QVariantAnimation>

// Each of these is an index in the dialog's menu.
struct SlideShowSettings {
    enum Presentation { InWindow, FullScreen };
    enum Transition { None, CrossFade, FromRight, FromLeft };
    enum Afterwards { Close, StayOnLast, StartAgain };

    int order = 0; // an index into slideOrders()
    int presentation = FullScreen;
    int transition = CrossFade;
    int afterwards = Close;
    int displayTime = 5; // in seconds, not counting the transition
    QColor background = Qt::black;
};

// Shows photos one after another until people close it. Arrow keys go to the next or previous photo, a click
// goes to the next one, a long click goes back, and the space bar pauses. It's a dialog so that menu
// shortcuts don't affect the windows behind it.
class TavSlideShow : public QDialog {
public:
    TavSlideShow(const ItemList &slides, const SlideShowSettings &settings, QScreen *screen);

    // True if the first picture is decoded, so that the show can start.
    bool hasFirstPicture() const { return m_cache.find(*m_slides.first()); }
    void runTheSlideShow();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    // A picture, scaled to the size at which it was last painted.
    class Fitted {
    public:
        Fitted() = default;
        explicit Fitted(const QImage &picture)
            : m_picture(picture)
        {
        }
        QRect placeIn(const QRect &window) const; // empty if there is no picture
        void paint(QPainter &painter, const QRect &window);

    private:
        QImage m_picture;
        QPixmap m_pixmap;
    };

    void closeWhenItemsChange();
    void wantPicturesFrom(qsizetype index);
    Fitted pictureOf(const VextalItem &slide) const;
    void showNextItem();
    void showSlide(qsizetype index, bool withTransition);
    void step(bool forward);
    void pauseContinueSlideShow();
    void beginDisplayTime();
    void setTitle();

    const ItemList m_slides;
    const SlideShowSettings m_settings;
    qsizetype m_index = -1;
    bool m_isPaused = false;
    Fitted m_before, m_shown;
    PictureCache m_cache;
    QTimer m_displayTime;
    QVariantAnimation m_transition; // runs from 0 to 1
    QElapsedTimer m_mouseDown; // invalid unless a mouse button is pressed
    const platform::StayAwake m_awake;
};
