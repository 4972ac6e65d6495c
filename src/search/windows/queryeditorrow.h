#pragma once

#include "search/windows/queryinputs.h"

#include <QHash>

class KVColorButton;
class QComboBox;
class QLabel;
class WrapLayout;

// The controls for one condition of a search: field, comparison and value. If a stored condition can't be
// edited here, the row just describes it and returns it unchanged.
class KVQueryEditorRow : public QWidget {
public:
    KVQueryEditorRow(); // begins with "Any text"
    explicit KVQueryEditorRow(const findQueryRow &stored);

    std::function<void()> addRow, removeRow; // called by the buttons
    std::function<void()> controlsChanged; // for updating the Tab order

    void addTo(findQueryRecord &query) const; // adds nothing if the value is missing
    void compareLike(const KVQueryEditorRow &other); // copies the field and comparison, but not the value
    void setButtonStates(bool canAdd, bool canRemove);
    void makeFirstResponder(); // focuses the value, or else the field

private:
    class PopUp;
    class ValueArea;

    void fillFields();
    void setFirstMenuTo(quint16 kind);
    void setSecondMenuTo(quint16 comparison);
    void fillComparisons();
    void setInput();
    void chosen(bool withFieldOpen);

    quint16 kind() const;
    quint16 comparison() const;

    std::optional<findQueryRow> m_unlisted;
    WrapLayout *m_line;
    PopUp *m_fields = nullptr;
    PopUp *m_comparisons = nullptr;
    QWidget *m_value = nullptr;
    QLabel *m_unit = nullptr;
    QHash<QueryInputMaker, QueryInput *> m_inputs; // keeps values, in case people switch back
    QueryInput *m_input = nullptr;
    KVColorButton *m_add;
    KVColorButton *m_remove;
};
