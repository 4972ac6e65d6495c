#pragma once

#include <QWidget>
#include <functional>

// Five stars to click, and a dot for no stars that appears when the pointer is over the control. The arrow
// keys, + and -, and digits work, too. Clicks next to the stars change nothing.
class StarRatingControl : public QWidget {
    Q_OBJECT
public:
    explicit StarRatingControl(QWidget *parent = nullptr);

    std::function<void(int rating)> ratingChosen; // called when people choose a different rating

    int rating() const { return m_rating; }
    void setRating(int rating);
    QRectF starsRect() const;
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QRectF noStarsRect() const;
    int ratingUnder(const QPointF &point) const; // the current rating if the point isn't on a star
    void choose(int rating);

    int m_rating = 0;
    int m_shown = 0; // follows the pointer while the button is down
};
