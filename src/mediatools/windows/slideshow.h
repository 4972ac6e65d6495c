#pragma once

#include "catalog/items/itemref.h"
#include "metadata/pictures/picturecache.h"
#include "platform/desktop.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QPixmap>
#include <QTimer>
#include <QVariantAnimation>

// As their pop-ups in the dialog have them.
struct SlideShowSettings {
    enum Presentation { InWindow, FullScreen };
    enum Transition { None, CrossFade, FromRight, FromLeft };
    enum Afterwards { Close, StayOnLast, StartAgain };

    int order = 0; // a place among slideOrders()
    int presentation = FullScreen;
    int transition = CrossFade;
    int afterwards = Close;
    int displayTime = 5; // in seconds; a transition comes on top of it
    QColor background = Qt::black;
};

// Shows photos one after another until people close it. The arrow keys and clicks step, a long click back;
// the space bar pauses. It is a dialog so that no shortcut of the menu bar acts on the windows behind it.
class TavSlideShow : public QDialog {
public:
    TavSlideShow(const ItemList &slides, const SlideShowSettings &settings, QScreen *screen);

    // Once it is decoded it can begin.
    bool hasFirstPicture() const { return m_cache.find(*m_slides.first()); }
    void runTheSlideShow();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    // A picture at the size at which it was painted last.
    class Fitted {
    public:
        Fitted() = default;
        explicit Fitted(const QImage &picture)
            : m_picture(picture)
        {
        }
        QRect placeIn(const QRect &window) const; // empty without a picture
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
    QVariantAnimation m_transition; // from 0 to 1
    QElapsedTimer m_mouseDown; // invalid while no button is held
    const platform::StayAwake m_awake;
};
