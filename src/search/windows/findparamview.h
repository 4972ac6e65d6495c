#pragma once

#include "catalog/items/itemref.h"
#include "controls/look/colorview.h"
#include "search/query/findquery.h"

#include <QStringList>
#include <functional>

class KVQueryEditorView;
class QCheckBox;
class QComboBox;
class QPushButton;
class QScrollArea;
class SearchScope;

// The find editor: where to search, the conditions, and whether all or any of them must match. Shows a stored
// search and returns the edited one. Before saving that, check hasChanged().
class VXFindParamViewController : public KVColorView {
public:
    explicit VXFindParamViewController(const findQueryRecord &query); // without rows: uses findDefaultQuery()

    std::function<void()> buttonHitFind; // called only when the query is valid
    std::function<void()> buttonHitSave;
    std::function<void()> controlsChanged; // for updating the Tab order
    void enableSaveButton(bool enable); // the button is hidden until this is called

    findQueryRecord currentQuery() const; // leaves out conditions without a value
    bool hasChanged() const; // since the query was shown or noteSaved() was called
    void noteSaved();

    void searchTheseItems(const ItemList &items); // takes catalogs and catalog folders
    // If the conditions need more room, they scroll. If even one doesn't fit, everything scrolls.
    void setMostHeight(int height);
    void makeFirstResponder();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    // What people can change here. If a catalog appears or disappears meanwhile, that isn't their change.
    struct Content {
        QString conditions;
        QStringList catalogs;
        bool operator==(const Content &) const = default;
    };

    void layOut();
    void connectControls();
    Content content() const;
    void findOrSave(const std::function<void()> &act);
    void fitHeight();
    void showFocus();

    SearchScope *const m_scope;
    QComboBox *const m_andOr;
    QCheckBox *const m_disks;
    QPushButton *const m_save;
    QPushButton *const m_find;
    KVQueryEditorView *const m_rows;
    QWidget *const m_header;
    QScrollArea *const m_scroller; // the conditions
    QScrollArea *const m_everything;
    int m_mostHeight = QWIDGETSIZE_MAX;
    Content m_saved;
    QObject m_focusWatcher; // destroyed before the controls, because the focus moves when they are
};
