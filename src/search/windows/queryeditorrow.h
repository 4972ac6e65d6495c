#pragma once

#include "search/windows/queryinputs.h"

#include <QHash>

class KVColorButton;
class QComboBox;
class QLabel;
class WrapLayout;

// One condition of a search: what is compared, how, and with what. A stored condition that is not offered is
// only described, and goes into the query as it is.
class KVQueryEditorRow : public QWidget {
public:
    KVQueryEditorRow(); // any text
    explicit KVQueryEditorRow(const findQueryRow &stored);

    std::function<void()> addRow, removeRow; // the buttons
    std::function<void()> controlsChanged; // Tab may have to find new ones

    void addTo(findQueryRecord &query) const; // nothing while the value is missing
    void compareLike(const KVQueryEditorRow &other); // takes field and comparison, not the value
    void setButtonStates(bool canAdd, bool canRemove);
    void makeFirstResponder(); // its value, else its field

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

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
    QHash<QueryInputMaker, QueryInput *> m_inputs; // so that a value comes back with its comparison
    QueryInput *m_input = nullptr;
    KVColorButton *m_add;
    KVColorButton *m_remove;
};
