#pragma once

#include <QWidget>
#include <functional>

// Five stars to click on, and a dot for no stars, which shows when the pointer is over the control. The
// arrows, + and -, and the digits choose as well. A click beside all of these changes nothing.
class StarRatingControl : public QWidget {
public:
    explicit StarRatingControl(QWidget *parent = nullptr);

    std::function<void(int rating)> ratingChosen; // by people, when it is another one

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
    int ratingUnder(const QPointF &point) const; // the present one beside the stars
    void choose(int rating);

    int m_rating = 0;
    int m_shown = 0; // follows the pointer while the button is down
};
