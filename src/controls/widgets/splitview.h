#pragma once

#include <QSplitter>

// Panes with a hairline between them. None collapses by dragging: their limits are those of their widgets.
class SplitView : public QSplitter {
public:
    explicit SplitView(Qt::Orientation orientation, QWidget *parent = nullptr);

protected:
    QSplitterHandle *createHandle() override;
};
