#pragma once

#include "inspector/sections/inspectorrows.h"

class QWidget;
class RowOwner;

// The control in which people change the value of a row. It is a widget too, which its parent deletes.
class RowEditor {
public:
    static RowEditor *make(const InspectorRow &row, QWidget *parent, RowOwner &owner);
    virtual ~RowEditor() = default;

    virtual QWidget *widget() = 0;
    void showRow(const InspectorRow &row); // leaves what people are typing
    virtual bool isInEdit() const { return false; } // something is typed that nobody has been told of
    virtual void endEditing() { }
    virtual void startEditing(); // takes the focus, with all of its text selected unless it is an excerpt

protected:
    RowEditor(const InspectorRow &row, RowOwner &owner)
        : m_row(row)
        , m_owner(owner)
    {
    }
    virtual void fill() = 0; // from m_row
    void tell(const QVariant &value); // to the owner

    InspectorRow m_row; // as it was when the edit began
    RowOwner &m_owner;
};
