#pragma once

#include <QToolButton>

// A flat button in the colors of the color scheme. It shows a drawing from resources/icons, or if there is
// none, its text in a frame. A click doesn't take the focus from other controls, but people can reach the
// button with Tab.
class KVColorButton : public QToolButton {
public:
    // The name appears as the tool tip and is what screen readers say.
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

// The same with a menu, which the button owns, and a small arrow. Without an image it shows the text from
// setText().
class VXPopupButton : public KVColorButton {
public:
    VXPopupButton(const QString &imageName, const QString &name, QWidget *parent = nullptr);
};
