#pragma once

#include "search/query/findquery.h"

#include <QWidget>
#include <functional>

class KVQueryEditorRow;

// The conditions of a search, below each other.
class KVQueryEditorView : public QWidget {
public:
    KVQueryEditorView();

    std::function<void()> controlsChanged; // rows came, went or have other controls

    void setRows(const std::vector<findQueryRow> &rows);
    void addTo(findQueryRecord &query) const;
    int numRows() const { return int(m_rows.size()); }

    void addRowAfterIndex(int index); // with the same comparison; there is a limit
    void removeRowAtIndex(int index); // not the last one
    int rowWithFocus() const; // -1: none
    void makeFirstResponder();

private:
    void insertRow(int index, KVQueryEditorRow *row);
    void rowsHaveChanged();

    QList<KVQueryEditorRow *> m_rows;
};
