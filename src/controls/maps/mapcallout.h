#pragma once

#include <QPixmap>
#include <QWidget>

// A callout above a pin on a map, with a title and a picture that people can click. If there is no room above
// the pin, it appears below or gets smaller.
class MapCallout : public QWidget {
    Q_OBJECT

public:
    MapCallout(const QString &title, const QPixmap &picture, QWidget *map);

    void pointAt(const QPointF &head, const QPointF &tip); // of the pin
    void chooseSide(double above, double below); // how much room the map has above and below the pin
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
