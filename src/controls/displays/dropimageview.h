#pragma once

#include "catalog/items/itemref.h"
#include "core/base/latestjob.h"

#include <QImage>
#include <QWidget>

class QMimeData;
class VextalItem;

// Shows a picture, and takes another one by a drop or by pasting. Glintwick decodes it in the background;
// what is shown then is the owner's choice.
class KVDragDropImageView : public QWidget {
public:
    explicit KVDragDropImageView(QWidget *parent = nullptr);

    std::function<void(const VextalItem &)> vextalItemDropped; // one that has a thumbnail
    std::function<void(const QImage &, const QString &name)> imageDropped; // only a file has one
    std::function<void(const QString &path)> imageFileDropped; // a film, or a photo that gave no picture

    void setImage(const QImage &image);
    void setCanReceiveDrags(bool can);
    QSize sizeHint() const override { return {160, 120}; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    bool take(const QMimeData &data);
    void decode(const QString &path, const QByteArray &bytes);

    QImage m_image;
    bool m_isDropTarget = false;
    LatestJob m_decoding;
};
