#pragma once

#include <QToolButton>

// A flat button in the colours of the scheme: a drawing of resources/icons, or without one its text in a
// frame. A click leaves the focus where it is; Tab reaches the button.
class KVColorButton : public QToolButton {
public:
    // The name is the tool tip, and what a screen reader says.
    KVColorButton(const QString &imageName, const QString &name, QWidget *parent = nullptr);

    void setName(const QString &name);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QColor fillColor() const;
    int arrowWidth() const;
};

// The same with a menu, which it owns, and a small arrow. Without an image it shows what setText() was given.
class VXPopupButton : public KVColorButton {
public:
    VXPopupButton(const QString &imageName, const QString &name, QWidget *parent = nullptr);
};
