#pragma once

#include <QAbstractButton>

// Shows a color. A click or the space bar lets people choose another one. The accessible name is also the
// title of that dialog.
class TavColorWell : public QAbstractButton {
    Q_OBJECT
public:
    explicit TavColorWell(QWidget *parent = nullptr);

    QColor color() const { return m_color; }
    void setColor(const QColor &color);
    QSize sizeHint() const override;

Q_SIGNALS:
    void colorChosen(const QColor &color); // people have chosen it

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();

    QColor m_color = Qt::black;
};
