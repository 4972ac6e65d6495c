/*
 * Turns typing and menu choices into searchWanted(). Typing and choosing start the same timer,
 * whose end asks for a preliminary search, while Return stops the timer and asks for the final one
 * at once. Kind and scope live only in the preferences, where kind() and
 * searchesSelectedCatalogs() read them each time.
 */
#include "browser/quickfindfield.h"

#include "controls/dialogs/dialogs.texts.h"
#include "core/preferences/pref.h"
#include "search/search.texts.h"
#include "search/windows/windows.texts.h"

#include <QActionGroup>
#include <QMenu>

static constexpr int allCatalogs = 13100, selectedCatalogs = 13101;
static const Pref<int> quickFindKind{"qfFindType"};
static const Pref<int> quickFindScope{"qfCatSel", allCatalogs};
static const Pref<QStringList> recentQuickFinds{"qfRecentSearches"};
static constexpr std::chrono::milliseconds typingPause(180);

QuickFindField::QuickFindField(std::function<int()> numberOfSelectedCatalogs)
    : SearchField(Text::Search(), recentQuickFinds)
    , m_numberOfSelectedCatalogs(std::move(numberOfSelectedCatalogs))
{
    setOptions([this](QMenu *menu) { addOptions(menu); });
    showKind();
    m_pause.setSingleShot(true);
    m_pause.setInterval(typingPause);
    // Starting a running timer begins its 180 ms again, so the search waits for the last
    // keystroke. textEdited is not sent when the program sets the text.
    connect(this, &QLineEdit::textEdited, &m_pause, qOverload<>(&QTimer::start));
    connect(&m_pause, &QTimer::timeout, this, [this] { Q_EMIT searchWanted(false); });
    // Few people press Return.
    connect(this, &QLineEdit::editingFinished, this, &SearchField::noteRecentSearch);
    connect(this, &QLineEdit::returnPressed, this, [this] {
        // Otherwise the timer would ask for a second, preliminary search after the final one.
        forgetTyping();
        Q_EMIT searchWanted(true);
    });
}

QuickFindKind QuickFindField::kind() const
{
    // The lookup turns a number that isn't in the table into Everything.
    return quickFindKindInfo(QuickFindKind(quickFindKind.get())).kind;
}

bool QuickFindField::searchesSelectedCatalogs() const
{
    // Every number other than 13101 means all catalogs.
    return quickFindScope.get() == selectedCatalogs;
}

void QuickFindField::addOptions(QMenu *menu)
{
    const auto addChoice = [&](const QString &title, const Pref<int> &option, int value, bool isChosen) {
        // The lambda outlives this call, so it copies the option and the value.
        QAction *action = menu->addAction(title, this, [this, option, value] { choose(option, value); });
        action->setCheckable(true);
        action->setChecked(isChosen);
        (new QActionGroup(action))->addAction(action); // makes it look like one of several choices
    };
    for (const QuickFindKindInfo &info : quickFindKinds())
        addChoice(info.text(), quickFindKind, int(info.kind), info.kind == kind());
    menu->addSeparator();
    addChoice(Text::AllCatalogs(), quickFindScope, allCatalogs, !searchesSelectedCatalogs());
    addChoice(Text::SelectedCatalogsCount(m_numberOfSelectedCatalogs()), quickFindScope, selectedCatalogs,
        searchesSelectedCatalogs());
}

void QuickFindField::choose(const Pref<int> &option, int value)
{
    // Must be set before showKind(), which reads the preference.
    option.set(value);
    showKind();
    // Searches after the usual pause, so isBeingTyped() is also true just after a choice.
    m_pause.start();
}

void QuickFindField::showKind()
{
    const QuickFindKindInfo &info = quickFindKindInfo(kind());
    setImage(info.imageName);
    setPlaceholderText(info.kind == QuickFindKind::Everything ? Text::Search() : info.text());
}
