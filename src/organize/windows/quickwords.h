#pragma once

#include "catalog/hooks/wordlists.h"
#include "controls/dialogs/toolwindow.h"
#include "core/text/textid.h"

class EmptyStateView;
class QListWidget;
class WordList;

// The keywords or people that were given to items last. A click gives one to what is selected in the window
// in front.
class QuickWords : public ToolWindow {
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
