#pragma once

#include <QPixmap>
#include <QWidget>

// What a map says about a pin, right above it: a picture to click and a title. Where the world has no room
// above the pin, it lies below or gets smaller.
class MapCallout : public QWidget {
    Q_OBJECT

public:
    MapCallout(const QString &title, const QPixmap &picture, QWidget *map);

    void pointAt(const QPointF &head, const QPointF &tip); // of the pin
    void chooseSide(double above, double below); // of the pin: the world has so much room there
    bool isBelow() const { return m_isBelow; }
    bool hasPicture() const { return m_hasPicture; }

Q_SIGNALS:
    void pictureClicked();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const bool m_hasPicture;
    bool m_isBelow = false;
};
