#pragma once

#include <QWidget>

class KVColorButton;

// Buttons that belong together, in one frame. Checkable segments exclude each other.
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
