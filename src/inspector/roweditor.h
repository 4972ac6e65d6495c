#pragma once

#include "inspector/sections/inspectorrows.h"

class QWidget;
class RowOwner;

// The control in which people change the value of a row. It is also a widget, which its parent deletes.
class RowEditor {
public:
    static RowEditor *make(const InspectorRow &row, QWidget *parent, RowOwner &owner);
    virtual ~RowEditor() = default;

    virtual QWidget *widget() = 0;
    void showRow(const InspectorRow &row); // keeps what people are typing
    // True if people have typed something that hasn't been reported yet.
    virtual bool isInEdit() const { return false; }
    virtual void endEditing() { }
    virtual void startEditing(); // takes the focus and selects all text, unless it's an excerpt

protected:
    RowEditor(const InspectorRow &row, RowOwner &owner)
        : m_row(row)
        , m_owner(owner)
    {
    }
    virtual void fill() = 0; // shows the value of m_row
    void tell(const QVariant &value); // reports the new value to the owner

    InspectorRow m_row; // the row as it was when people began to edit
    RowOwner &m_owner;
};
