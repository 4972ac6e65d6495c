#pragma once

#include <QHash>
#include <QSplitter>

// Panes with a hairline between them. None collapses by dragging: their limits are those of their widgets.
class SplitView : public QSplitter {
public:
    explicit SplitView(Qt::Orientation orientation, QWidget *parent = nullptr);

    // Dragging the grip, which lies in some pane, moves the divider in front of this pane.
    void addGrip(QWidget *grip, int pane);

protected:
    QSplitterHandle *createHandle() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    int along(const QPoint &point) const { return orientation() == Qt::Horizontal ? point.x() : point.y(); }

    QHash<const QObject *, int> m_panesOfGrips;
    int m_gripOffset = 0; // from the pointer to the divider
};
