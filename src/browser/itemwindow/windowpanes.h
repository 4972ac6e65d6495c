#pragma once

#include "controls/widgets/splitview.h"
#include "core/preferences/pref.h"

#include <optional>

// A pane at the side of a window, and the settings that remember its width.
struct SidePane {
    struct Width {
        Pref<int> stored;
        int narrowest, widest;
    };

    QWidget *widget;
    Width width;
};

// The content of a window between its library and its inspector. The side panes keep their widths, even after
// a restart, but shrink or disappear while the window is too narrow. A pane that people show in a narrow
// window stays there, also after a restart.
class WindowPanes : public SplitView {
    Q_OBJECT
public:
    enum Side { Library, Inspector };

    WindowPanes(std::optional<SidePane> library, QWidget *content, SidePane inspector);

    bool isShown(Side side) const;
    void setShown(Side side, bool shown);
    void showWhenItFits(Side side);

Q_SIGNALS:
    void aboutToHide(QWidget *pane);
    void shownChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    bool fits(Side side) const;
    void showOrHide(Side side, bool shown);
    int widthOf(const SidePane &side) const; // the width that people have set, or else enough for the text
    void restoreWidths();
    void saveWinMetrics();

    const std::optional<SidePane> m_sides[2];
    bool m_gaveWay[2] = {};
};
