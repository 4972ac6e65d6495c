#pragma once

#include "catalog/items/itemref.h"
#include "controls/commands/windowcontrollerprotocol.h"

#include <QObject>
#include <functional>

class QMenu;
class TavSegmentedControl;
struct pmrToken;

// The roots that a window has shown, for the buttons Back and Forward. Each remembers its last selection and
// scroll position, and search results remember their search. A long press or a right-click on a button opens
// a list.
class KVNavigationButtonController : public QObject {
public:
    // Adds its two buttons to the control and exists as long as the control.
    KVNavigationButtonController(TavSegmentedControl *control, VextalWindowControllerProtocol *window);

    // Call this before every change of the root, and before another search replaces the results that the root
    // shows. The previous root may be null.
    void newRootItem(
        const ItemRef &root, const ItemRef &previous, const ItemList &selection, int firstVisibleItem);
    void doNagivation(bool back) { go(back ? Back : Forward, 0); }
    bool canGoBack() const { return !m_places[Back].isEmpty(); }
    bool canGoForward() const { return !m_places[Forward].isEmpty(); }

private:
    enum Direction { Back, Forward };
    struct Place {
        ItemRef root;
        ItemList selection;
        int firstVisibleItem = 0;
        std::optional<ResultsInHistory> results;
    };

    void addButton(Direction direction, const QString &imageName, const QString &name);
    void observeModel();
    void go(Direction direction, qsizetype placesToSkip);
    void forget(const std::function<bool(const VextalItem &root)> &isGone);
    void forgetSelected(const pmrToken &catalog);
    void fillMenu(QMenu *menu, Direction direction);
    void checkBackAndForwardButtonStatus();

    TavSegmentedControl *const m_control;
    VextalWindowControllerProtocol *const m_window;
    QList<Place> m_places[2]; // nearest first
    bool m_weAreChanging = false;
};
