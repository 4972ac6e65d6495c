#pragma once

#include "quickfind/searchkinds.h"

#include <QWidget>
#include <functional>

class QLabel;
class QLineEdit;
class QMenu;
class QToolButton;

// The search field at the top of the screen. It has no window frame, so people drag its background to move
// it.
class QSRWindow : public QWidget {
public:
    explicit QSRWindow(QMenu *menu);

    void placeAtTopCentre();
    bool isOnScreen() const;
    void open(); // brings it to the front, ready for typing
    void showKind(const SearchKind &kind);
    bool isBeingMoved() const; // moving can take the focus away for a moment

    std::function<void(const QString &text)> search;
    std::function<void()> wasHidden;

protected:
    void changeEvent(QEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QPixmap drawing(const char *name, QPalette::ColorRole role, bool hasArrow) const;
    void colorIcons();
    void roundCorners();

    QToolButton *m_menuButton;
    QLineEdit *m_searchField;
    QLabel *m_kindImage;
    const SearchKind *m_kind;
    bool m_isMoving = false; // until the window is active again
};
