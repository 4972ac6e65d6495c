/*
 * Arranges the library, the content and the inspector side by side, and hides side panes that
 * don't fit. A pane that is hidden for lack of width is marked in m_gaveWay and returns when the
 * window is wide enough. What people choose in a narrow window is stored and overrides this
 * hiding. Widths are stored after dragging and restored whenever a pane is shown or hidden.
 */
#include "browser/itemwindow/windowpanes.h"

#include "controls/look/textsize.h"

#include <QResizeEvent>
#include <QScreen>

static constexpr int narrowestContent = 100;
// The library and the inspector hide in narrower windows.
static constexpr int windowWidthNeeded[] = {800, 600};

static Pref<bool> staysInNarrowWindow(const SidePane &side)
{
    return Pref<bool>(side.width.stored.key() + "StaysWhenNarrow");
}

WindowPanes::WindowPanes(std::optional<SidePane> library, QWidget *content, SidePane inspector)
    : SplitView(Qt::Horizontal)
    , m_sides{std::move(library), std::move(inspector)}
{
    if (m_sides[Library])
        addWidget(m_sides[Library]->widget);
    addWidget(content);
    addWidget(m_sides[Inspector]->widget);
    content->setMinimumWidth(narrowestContent);
    // Only the content stretches, so the side panes keep their widths when the window is resized.
    setStretchFactor(indexOf(content), 1);
    for (const std::optional<SidePane> &side : m_sides) {
        if (!side)
            continue;
        side->widget->setMinimumWidth(side->width.narrowest);
        side->widget->setMaximumWidth(side->width.widest);
        side->widget->show();
    }
    restoreWidths();
    connect(this, &QSplitter::splitterMoved, this, &WindowPanes::saveWinMetrics);
}

bool WindowPanes::isShown(Side side) const
{
    // Asks isHidden() because isVisible() would be false for every pane until the window itself is
    // shown.
    return m_sides[side] && !m_sides[side]->widget->isHidden();
}

bool WindowPanes::fits(Side side) const
{
    return width() >= windowWidthNeeded[side];
}

// If people show the library in a window 700 wide, which is less than its 800, this is stored and
// resizeEvent() leaves it open.
void WindowPanes::setShown(Side side, bool shown)
{
    if (m_sides[side] && isVisible() && !fits(side)) // otherwise it isn't what people chose
        staysInNarrowWindow(*m_sides[side]).set(shown);
    showOrHide(side, shown);
}

void WindowPanes::showOrHide(Side side, bool shown)
{
    // An explicit choice cancels the automatic return of a pane.
    m_gaveWay[side] = false;
    if (!m_sides[side] || isShown(side) == shown)
        return;
    // Sent before hiding, so that receivers can still act while the pane is shown.
    if (!shown)
        Q_EMIT aboutToHide(m_sides[side]->widget);
    m_sides[side]->widget->setVisible(shown);
    restoreWidths();
    Q_EMIT shownChanged();
}

void WindowPanes::showWhenItFits(Side side)
{
    if (fits(side))
        showOrHide(side, true);
    else if (!isShown(side))
        m_gaveWay[side] = true;
}

int WindowPanes::widthOf(const SidePane &side) const
{
    const auto &[stored, narrowest, widest] = side.width;
    // If the default is 200, the text needs 260 and the screen is 1200 wide, the usual width is
    // 1200 / 5 = 240. A width that people have set ignores this limit, but not narrowest and
    // widest.
    const int most = std::max(stored.byDefault(), screen()->availableSize().width() / 5);
    const int usual = std::min(widthForText(stored.byDefault(), font()), most);
    return std::clamp(stored.isStored() ? stored.get() : usual, narrowest, widest);
}

void WindowPanes::restoreWidths()
{
    QList<int> widths(count(), narrowestContent); // the content gets the remaining width
    for (const std::optional<SidePane> &side : m_sides) {
        if (side)
            widths[indexOf(side->widget)] = widthOf(*side);
    }
    setSizes(widths);
}

// Called only after people have dragged. If panes shrink in a narrow window, that wasn't their choice.
void WindowPanes::saveWinMetrics()
{
    for (const Side side : {Library, Inspector}) {
        if (isShown(side))
            m_sides[side]->width.stored.set(m_sides[side]->widget->width());
    }
}

void WindowPanes::resizeEvent(QResizeEvent *event)
{
    for (const Side side : {Library, Inspector}) {
        if (fits(side) && m_gaveWay[side]) {
            // With its limit of 600, the inspector hides at 590 and returns at 600. A change of
            // height alone hides nothing.
            showOrHide(side, true);
        } else if (!fits(side) && isShown(side) && event->oldSize().width() != width()
            && !staysInNarrowWindow(*m_sides[side]).get()) {
            showOrHide(side, false);
            // Must follow showOrHide(), which clears the mark.
            m_gaveWay[side] = true;
        }
    }
    SplitView::resizeEvent(event);
}
