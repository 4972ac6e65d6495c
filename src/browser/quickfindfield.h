#pragma once

#include "browser/quickfindquery.h"
#include "controls/widgets/searchfield.h"
#include "core/preferences/pref.h"

#include <QTimer>

// The main window's search field, with the kind and the scope of the search in its menu.
class QuickFindField : public SearchField {
    Q_OBJECT
public:
    explicit QuickFindField(std::function<int()> numberOfSelectedCatalogs);

    QuickFindKind kind() const;
    bool searchesSelectedCatalogs() const;
    bool isBeingTyped() const { return m_pause.isActive(); }
    void forgetTyping() { m_pause.stop(); } // no search follows for what was just typed

Q_SIGNALS:
    // At a pause in the typing, or a change of kind or scope; `isFinal` at Return.
    void searchWanted(bool isFinal);

private:
    void addOptions(QMenu *menu);
    void choose(const Pref<int> &option, int value);
    void showKind();

    const std::function<int()> m_numberOfSelectedCatalogs;
    QTimer m_pause;
};
