#pragma once

#include <QSplitter>

// Panes separated by thin lines. People can't close a pane by dragging; the size limits of its widget apply.
class SplitView : public QSplitter {
public:
    explicit SplitView(Qt::Orientation orientation, QWidget *parent = nullptr);

protected:
    QSplitterHandle *createHandle() override;
};
