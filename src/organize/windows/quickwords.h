#pragma once

#include "catalog/hooks/wordlists.h"
#include "controls/dialogs/floatingpanel.h"
#include "core/text/textid.h"

class EmptyStateView;
class QListWidget;
class WordList;

// Shows recently used keywords or people. A click adds one to the selected items in the frontmost window.
class QuickWords : public FloatingPanel {
protected:
    QuickWords(Keys keys, WordLists::Kind kind, TextID title);

    void showEvent(QShowEvent *event) override;

private:
    void showRecents();
    void fill(const QStringList &recents);

    const WordLists::Kind m_kind;
    WordList &m_list;
    QListWidget *const m_recents;
    EmptyStateView *const m_nothing;
};

class TavQuickTagController : public QuickWords {
public:
    static constexpr Keys keys = {"quickTagsFrame", "quickTagsWO"};
    TavQuickTagController();
};

class TavQuickPersonController : public QuickWords {
public:
    static constexpr Keys keys = {"quickPersonsFrame", "quickPersonsWO"};
    TavQuickPersonController();
};
