#pragma once

#include "controls/widgets/splitview.h"

// The content of a window between its library and its inspector. The side panes keep their widths, also
// across restarts, and give way while the window is too narrow for them.
class WindowPanes : public SplitView {
    Q_OBJECT
public:
    enum Side { Library, Inspector };

    WindowPanes(QWidget *library, QWidget *content, QWidget *inspector); // the library may be null

    bool isShown(Side side) const;
    void setShown(Side side, bool shown);
    void showWhenItFits(Side side);

Q_SIGNALS:
    void shownChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void restoreWidths();
    void saveWinMetrics();

    QWidget *const m_sides[2];
    bool m_gaveWay[2] = {};
};
