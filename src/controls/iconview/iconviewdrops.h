#pragma once

#include "controls/iconview/icongridlayout.h"

#include <QStringList>

class QDropEvent;
class QEvent;
class QSRIconView;

// A drag over the icon grid. It ends on an item or on the view, as the data source allows; or, where the
// order can be rearranged and items are dragged, between two items.
class IconViewDrops {
public:
    explicit IconViewDrops(QSRIconView &view)
        : m_view(view)
    {
    }

    void setFormats(const QString &itemFormat, const QStringList &otherFormats);
    bool handle(QEvent &event, bool isOwnDrag); // of the viewport; whether it is used up
    void follow(int newTarget); // the items have changed

    bool isOver() const { return m_state.isOver; }
    int target() const { return m_state.target; } // the item that would take the drop
    bool targetsTheView() const { return m_state.isAccepted && m_state.target < 0; }
    int gapBefore(int index, const IconGridLayout &layout) const; // how far the cell gives way
    QRect insertionMarker() const; // empty unless items are being rearranged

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
