#pragma once

#include "controls/splitview.h"

// The content of a window between its library and its inspector. The side panes keep their widths, also
// across restarts, and give way while the window is too narrow for them.
class WindowPanes : public SplitView {
    Q_OBJECT
public:
    enum Side { Library, Inspector };

    // A window without a library gives none. A grip lies in the content, and shows while its pane does.
    struct Pane {
        QWidget *widget = nullptr;
        QWidget *grip = nullptr;
    };
    WindowPanes(const Pane &library, QWidget *content, const Pane &inspector);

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

    Pane m_sides[2];
    bool m_gaveWay[2] = {};
};
