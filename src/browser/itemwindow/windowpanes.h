#pragma once

#include "controls/widgets/splitview.h"
#include "core/preferences/pref.h"

#include <optional>

// A pane beside the content of a window, and what the window remembers of its width.
struct SidePane {
    struct Width {
        Pref<int> stored;
        int narrowest, widest;
    };

    QWidget *widget;
    Width width;
};

// The content of a window between its library and its inspector. The side panes keep their widths, also
// across restarts, and give way while the window is too narrow for them.
class WindowPanes : public SplitView {
    Q_OBJECT
public:
    enum Side { Library, Inspector };

    WindowPanes(std::optional<SidePane> library, QWidget *content, SidePane inspector);

    bool isShown(Side side) const;
    void setShown(Side side, bool shown);
    void showWhenItFits(Side side);

Q_SIGNALS:
    void shownChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    int widthOf(const SidePane &side) const; // as people have left it, else enough for the text
    void restoreWidths();
    void saveWinMetrics();

    const std::optional<SidePane> m_sides[2];
    bool m_gaveWay[2] = {};
};
