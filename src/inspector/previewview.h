#pragma once

#include "core/base/latestjob.h"

#include <QImage>
#include <QWidget>

// Shows the stored thumbnail of an item. Its height is known immediately; the picture appears when it has
// been decoded. If people want it, faces are marked when they have been found.
class PreviewView : public QWidget {
public:
    explicit PreviewView(QWidget *parent = nullptr);

    void setPicture(const QByteArray &data);
    void setHasGeotag(bool has);
    QImage image() const { return m_image; } // null until the picture is decoded
    QList<QRect> faces() const { return m_faces; } // in pixels of the image

    int heightForWidth(int width) const override;

protected:
    void mousePressEvent(QMouseEvent *) override { } // the keys stay with the photos
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect pictureRect() const;
    void placeGeotag();
    void findFaces();

    QByteArray m_data;
    QSize m_size;
    QImage m_image;
    QPixmap m_scaled; // scaled to the pixels of the screen
    QList<QRect> m_faces;
    QWidget *m_geotag;
    LatestJob m_decoder, m_faceFinder;
};
