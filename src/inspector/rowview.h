#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QWidget>

// One row of a section: its title at the left and its value at the right, or one above the other where the
// inspector is narrow.
class RowView : public QWidget {
    Q_OBJECT
public:
    RowView(const InspectorRow &row, QWidget *parent);

    bool canShow(const InspectorRow &row) const;
    void showRow(const InspectorRow &row);
    const InspectorRow &row() const { return m_row; }
    QWidget *field() const { return m_field; } // what takes the focus

    int heightForWidth(int width) const override;

Q_SIGNALS:
    void commandChosen(InspectorCommand command);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    struct Places {
        QRect title, symbol, field;
        int titleFlags = 0;
    };

    QWidget *makeField();
    int symbolSize() const;
    QRect placeTitle(int width, Places &places) const;
    Places placesFor(int width) const;

    InspectorRow m_row;
    QWidget *m_field;
};
