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

// The find editor: where to look, how many conditions count, and the conditions. It shows a stored query and
// answers the edited one. Whoever stores it again asks first whether people have changed anything.
class VXFindParamViewController : public KVColorView {
public:
    explicit VXFindParamViewController(const findQueryRecord &query); // without rows: findDefaultQuery()

    std::function<void()> buttonHitFind; // the query is valid by then
    std::function<void()> buttonHitSave;
    std::function<void()> controlsChanged; // Tab has to find new ones
    void enableSaveButton(bool enable); // hidden until then

    findQueryRecord currentQuery() const; // without conditions that lack their value
    bool hasChanged() const; // since it was shown, or noteSaved()
    void noteSaved();

    void searchTheseItems(const ItemList &items); // catalogues and catalogue folders
    void setMostHeight(int height); // its rows scroll when they need more
    void makeFirstResponder();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    // What people can change. A catalogue that comes or goes meanwhile is no change of theirs.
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
    QScrollArea *const m_scroller;
    int m_mostHeight = QWIDGETSIZE_MAX;
    Content m_saved;
    QObject m_focusWatcher; // gone before the controls, whose end moves the focus
};
