#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QWidget>

class KVColorButton;
class KVLabelButtonWithMenu;
class RowEditor;
class RowOwner;

// A row of a section, with its title on the left and its value on the right, or below each other if the
// inspector is narrow. The commands of the title are also in the context menu of the value, so that people
// can reach them with the keyboard.
class RowView : public QWidget {
    Q_OBJECT
public:
    RowView(const InspectorRow &row, QWidget *parent, RowOwner &owner);

    bool canShow(const InspectorRow &row) const;
    void showRow(const InspectorRow &row);
    const InspectorRow &row() const { return m_row; }
    QWidget *field() const { return m_field; } // the widget that takes the focus
    RowEditor *editor() const { return m_editor; } // null if the value can't be changed
    bool isInEdit() const;

    int heightForWidth(int width) const override;

Q_SIGNALS:
    void heightChanged(); // sent while people type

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
    KVColorButton *m_list = nullptr; // opens the list of keywords or people
    RowEditor *m_editor = nullptr;
    QWidget *m_field;
};
