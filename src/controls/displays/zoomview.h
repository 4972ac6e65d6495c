#pragma once

#include <QImage>
#include <QWidget>
#include <functional>

// Shows a picture that people can zoom and move: + and - zoom, = or a double-click fits it to the view, X
// shows it at 100%. Dragging and the wheel move it, and Ctrl with the wheel zooms. All other keys go to the
// parent, and so does all input while `setCanEdit(false)` is in effect.
//
// The scale compares the file's pixels with those of the screen, even while a smaller version of the picture
// is shown.
class KVSuperQLView : public QWidget {
    Q_OBJECT
public:
    explicit KVSuperQLView(QWidget *parent = nullptr);

    std::function<void(double scale)> scaleChanged;

    // Fits the picture to the view, also when the view is resized, until people zoom. If you don't pass the
    // size in the file, the picture's own size is used.
    void displayImage(const QImage &image, const QSize &sizeInFile = {});
    // Replaces it with a sharper version; zoom and position stay.
    void replaceImage(const QImage &image, const QSize &sizeInFile);
    bool isShownEnlarged() const; // true while the file has more pixels than the picture shown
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
    bool event(QEvent *event) override;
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
    QSize m_size = {0, 0}; // the size in the file
    QColor m_background;
    double m_scale = 1;
    QPointF m_offset, m_lastDrag;
    bool m_canEdit = true, m_isFitted = true;
};
