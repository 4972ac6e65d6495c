#pragma once

#include "browser/quickfindquery.h"
#include "controls/widgets/searchfield.h"
#include "core/preferences/pref.h"

#include <QTimer>

// The main window's search field. Its menu contains the kind and scope of the search.
class QuickFindField : public SearchField {
    Q_OBJECT
public:
    explicit QuickFindField(std::function<int()> numberOfSelectedCatalogs);

    QuickFindKind kind() const;
    bool searchesSelectedCatalogs() const;
    bool isBeingTyped() const { return m_pause.isActive(); }
    void forgetTyping() { m_pause.stop(); } // cancels the search for what was just typed

Q_SIGNALS:
    // Sent when people pause typing, change the kind or scope, or press Return (`isFinal`).
    void searchWanted(bool isFinal);

private:
    void addOptions(QMenu *menu);
    void choose(const Pref<int> &option, int value);
    void showKind();

    const std::function<int()> m_numberOfSelectedCatalogs;
    QTimer m_pause;
};
