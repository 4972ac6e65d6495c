#pragma once

#include <QImage>
#include <QWidget>
#include <functional>

// A picture to zoom and move: + and - zoom, = or a double click fits it, X shows it at 100 %; dragging and
// the wheel move it, with Ctrl the wheel zooms. Every other key, and all input while it cannot be edited,
// goes on to the parent.
//
// The scale is that of the file's pixels on the screen, also while a reduced picture of it is shown.
class KVSuperQLView : public QWidget {
public:
    explicit KVSuperQLView(QWidget *parent = nullptr);

    std::function<void(double scale)> scaleChanged;

    // Fitted, also to later sizes of the view, until people zoom. Without the size in the file, the picture
    // is as large as that.
    void displayImage(const QImage &image, const QSize &sizeInFile = {});
    void replaceImage(const QImage &image, const QSize &sizeInFile); // by a sharper one: zoom and place stay
    bool isShownEnlarged() const; // while the file has more pixels
    void setCanEdit(bool canEdit) { m_canEdit = canEdit; }
    void setBackgroundColor(const QColor &color);

    void scalePlus();
    void scaleMinus();
    void scale100() { setScale(1); }
    void scaleFullSize();
    void adjustScale(double factor);
    double scale() const { return m_scale; }
    QRectF imageRect() const;

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void setScale(double scale, bool isFitted = false);
    void moveImage(const QPointF &by);

    QImage m_image, m_reduced;
    QSize m_size = {0, 0}; // in the file
    QColor m_background;
    double m_scale = 1;
    QPointF m_offset, m_lastDrag;
    bool m_canEdit = true, m_isFitted = true;
};
