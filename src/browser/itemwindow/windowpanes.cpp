#include "browser/itemwindow/windowpanes.h"

#include "core/preferences/pref.h"

#include <QResizeEvent>

static constexpr int narrowestContent = 100;

static const struct {
    Pref<int> width;
    int narrowest, widest;
    int windowWidthNeeded;
} sides[] = {
    {Pref<int>{"mWSourceWidth", 220}, 100, 800, 800},
    {Pref<int>{"mWInspWidth", 320}, 200, 900, 600},
};

WindowPanes::WindowPanes(QWidget *library, QWidget *content, QWidget *inspector)
    : SplitView(Qt::Horizontal)
    , m_sides{library, inspector}
{
    for (QWidget *pane : {library, content, inspector}) {
        if (pane)
            addWidget(pane);
    }
    content->setMinimumWidth(narrowestContent);
    setStretchFactor(indexOf(content), 1);
    for (const Side side : {Library, Inspector}) {
        QWidget *pane = m_sides[side];
        if (!pane)
            continue;
        pane->setMinimumWidth(sides[side].narrowest);
        pane->setMaximumWidth(sides[side].widest);
        pane->show();
    }
    restoreWidths();
    connect(this, &QSplitter::splitterMoved, this, &WindowPanes::saveWinMetrics);
}

bool WindowPanes::isShown(Side side) const
{
    return m_sides[side] && !m_sides[side]->isHidden();
}

void WindowPanes::setShown(Side side, bool shown)
{
    m_gaveWay[side] = false;
    if (!m_sides[side] || isShown(side) == shown)
        return;
    m_sides[side]->setVisible(shown);
    restoreWidths();
    Q_EMIT shownChanged();
}

void WindowPanes::showWhenItFits(Side side)
{
    if (width() >= sides[side].windowWidthNeeded)
        setShown(side, true);
    else if (!isShown(side))
        m_gaveWay[side] = true;
}

void WindowPanes::restoreWidths()
{
    QList<int> widths(count(), narrowestContent); // the content takes what is left
    for (const Side side : {Library, Inspector}) {
        const auto &rule = sides[side];
        const int stored = rule.width.get();
        if (m_sides[side])
            widths[indexOf(m_sides[side])] = std::clamp(stored, rule.narrowest, rule.widest);
    }
    setSizes(widths);
}

// Only after people have dragged: what a narrow window does to the panes is not their choice.
void WindowPanes::saveWinMetrics()
{
    for (const Side side : {Library, Inspector}) {
        if (isShown(side))
            sides[side].width.set(m_sides[side]->width());
    }
}

void WindowPanes::resizeEvent(QResizeEvent *event)
{
    for (const Side side : {Library, Inspector}) {
        const bool fits = width() >= sides[side].windowWidthNeeded;
        if (fits && m_gaveWay[side]) {
            setShown(side, true);
        } else if (!fits && isShown(side) && event->oldSize().width() != width()) {
            setShown(side, false);
            m_gaveWay[side] = true;
        }
    }
    SplitView::resizeEvent(event);
}
