#pragma once

#include <QLayout>

// A row of controls that continues in a second row if its widget is narrow. Controls that can expand share
// the remaining width of their row. Before a third row is needed, the controls shrink a little.
class WrapLayout : public QLayout {
public:
    explicit WrapLayout(QWidget *parent = nullptr);
    ~WrapLayout() override;

    void addItem(QLayoutItem *item) override;
    int count() const override { return int(m_items.size()); }
    QLayoutItem *itemAt(int index) const override { return m_items.value(index); }
    QLayoutItem *takeAt(int index) override;

    Qt::Orientations expandingDirections() const override; // the directions in which its controls can expand
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    void setGeometry(const QRect &rect) override;

private:
    using Line = QList<QLayoutItem *>;

    QList<Line> linesFor(int width) const;
    QList<Line> wrapped(int width, int (*neededWidth)(const QLayoutItem &)) const;
    QList<int> widthsOf(const Line &line, int width) const;
    QSize withMargins(const QSize &size) const;

    QList<QLayoutItem *> m_items;
};
