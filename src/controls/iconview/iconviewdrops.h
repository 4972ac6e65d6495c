#pragma once

#include "controls/iconview/icongridlayout.h"

#include <QStringList>

class QDropEvent;
class QEvent;
class QSRIconView;

// Handles drags over the icon grid. The data source decides whether a drop goes to an item or to the view. If
// people can arrange the items, dragged items can also be dropped between two cells.
class IconViewDrops {
public:
    explicit IconViewDrops(QSRIconView &view)
        : m_view(view)
    {
    }

    void setFormats(const QString &itemFormat, const QStringList &otherFormats);
    // Takes events of the viewport; returns true if it has handled the event.
    bool handle(QEvent &event, bool isOwnDrag);
    void follow(int newTarget); // call this when the items have changed

    bool isOver() const { return m_state.isOver; }
    int target() const { return m_state.target; } // the item that would receive the drop
    bool targetsTheView() const { return m_state.isAccepted && m_state.target < 0; }
    int gapBefore(int index, const IconGridLayout &layout) const; // how far the cell moves aside
    QRect insertionMarker() const; // empty unless people are arranging items

private:
    struct State {
        bool isOver = false;
        bool isAccepted = false;
        int target = -1;
        IconGridLayout::Insertion insertion;
        bool operator==(const State &) const = default;
    };

    bool isForTheGrid(const QDropEvent &event) const;
    State evaluate(QDropEvent &event, bool isOwnDrag) const;
    bool perform(QDropEvent &event, bool isOwnDrag);
    void show(const State &state);

    QSRIconView &m_view;
    QString m_itemFormat;
    QStringList m_formats;
    State m_state;
};
