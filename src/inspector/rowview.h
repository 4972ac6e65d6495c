#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QWidget>

class KVColorButton;
class KVLabelButtonWithMenu;
class RowEditor;
class RowOwner;

// One row of a section: its title at the left and its value at the right, or one above the other where the
// inspector is narrow. The commands of its title are also in the context menu of its value, for the keyboard.
class RowView : public QWidget {
    Q_OBJECT
public:
    RowView(const InspectorRow &row, QWidget *parent, RowOwner &owner);

    bool canShow(const InspectorRow &row) const;
    void showRow(const InspectorRow &row);
    const InspectorRow &row() const { return m_row; }
    QWidget *field() const { return m_field; } // what takes the focus
    RowEditor *editor() const { return m_editor; } // null: nobody can change the value
    bool isInEdit() const;

    int heightForWidth(int width) const override;

Q_SIGNALS:
    void heightChanged(); // while people type

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    struct Places {
        QRect title, symbol, field, list;
    };

    QWidget *makeField();
    void makeListButton();
    void watchForMenus();
    void placeWidgets();
    int symbolSize() const;
    QRect placeTitle(int width, Places &places) const;
    Places placesFor(int width) const;

    InspectorRow m_row;
    RowOwner &m_owner;
    KVLabelButtonWithMenu *m_title;
    KVColorButton *m_list = nullptr; // opens the list that the tokens come from
    RowEditor *m_editor = nullptr;
    QWidget *m_field;
};
