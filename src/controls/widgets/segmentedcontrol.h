#pragma once

#include <QWidget>

class KVColorButton;

// A group of buttons in one frame. If they are checkable, only one can be checked.
class TavSegmentedControl : public QWidget {
public:
    explicit TavSegmentedControl(const QString &name, QWidget *parent = nullptr);

    KVColorButton *addSegment(const QString &imageName, const QString &name);
    KVColorButton *segment(int index) const { return m_segments.value(index); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QList<KVColorButton *> m_segments;
};
