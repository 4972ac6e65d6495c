#pragma once

#include <QPixmap>
#include <QWidget>

// What a map says about a pin, right above it: a picture to click and a title.
class MapCallout : public QWidget {
    Q_OBJECT

public:
    MapCallout(const QString &title, const QPixmap &picture, QWidget *map);

    void pointAt(const QPointF &point);
    bool hasPicture() const { return m_hasPicture; }

Q_SIGNALS:
    void pictureClicked();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const bool m_hasPicture;
};
