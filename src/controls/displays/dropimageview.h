#pragma once

#include "catalog/items/itemref.h"
#include "core/base/latestjob.h"

#include <QImage>
#include <QWidget>

class QMimeData;
class VextalItem;

// Shows a picture and accepts another one by drag and drop or by pasting. Glintwick decodes it in the
// background, and the owner of this view decides what to show then.
class KVDragDropImageView : public QWidget {
public:
    explicit KVDragDropImageView(QWidget *parent = nullptr);

    std::function<void(const VextalItem &)> vextalItemDropped; // called only for items that have a thumbnail
    // The name is null unless the picture comes from a file.
    std::function<void(const QImage &, const QString &name)> imageDropped;
    std::function<void(const QString &path)> imageFileDropped; // a video, or a photo that couldn't be decoded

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
