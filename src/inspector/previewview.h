#pragma once

#include "core/base/latestjob.h"

#include <QImage>
#include <QWidget>

// The stored thumbnail of an item. It knows its height at once; the picture follows when it is decoded, and
// the marks of the faces in it when people want them and they are found.
class PreviewView : public QWidget {
public:
    explicit PreviewView(QWidget *parent = nullptr);

    void setPicture(const QByteArray &data);
    void setHasGeotag(bool has);
    QImage image() const { return m_image; } // null until it is decoded
    QList<QRect> faces() const { return m_faces; } // in its pixels

    int heightForWidth(int width) const override;

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect pictureRect() const;
    void placeGeotag();
    void findFaces();

    QByteArray m_data;
    QSize m_size;
    QImage m_image;
    QPixmap m_scaled; // to the pixels of the screen
    QList<QRect> m_faces;
    QWidget *m_geotag;
    LatestJob m_decoder, m_faceFinder;
};
