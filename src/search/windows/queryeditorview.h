#pragma once

#include "search/query/findquery.h"

#include <QWidget>
#include <functional>

class KVQueryEditorRow;

// The list of conditions of a search.
class KVQueryEditorView : public QWidget {
public:
    KVQueryEditorView();

    std::function<void()> controlsChanged; // rows were added or removed, or have new controls

    void setRows(const std::vector<findQueryRow> &rows);
    void addTo(findQueryRecord &query) const;
    int numRows() const { return int(m_rows.size()); }

    void addRowAfterIndex(int index); // copies the comparison; does nothing if there are too many
    void removeRowAtIndex(int index); // never removes the only row
    int rowWithFocus() const; // -1: none
    void makeFirstResponder();

private:
    void insertRow(int index, KVQueryEditorRow *row);
    void rowsHaveChanged();

    QList<KVQueryEditorRow *> m_rows;
};
