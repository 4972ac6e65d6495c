#include "browser/quickfindfield.h"

#include "browser/browser.texts.h"
#include "core/base/format.h"
#include "core/preferences/preferences.h"
#include "search/search.texts.h"

#include <QActionGroup>
#include <QMenu>

static constexpr char kindKey[] = "qfFindType", scopeKey[] = "qfCatSel";
static constexpr int allCatalogs = 13100, selectedCatalogs = 13101;
static constexpr std::chrono::milliseconds typingPause(180);

QuickFindField::QuickFindField(std::function<int()> numberOfSelectedCatalogs)
    : SearchField(Text::Search(), "qfRecentSearches")
    , m_numberOfSelectedCatalogs(std::move(numberOfSelectedCatalogs))
{
    setOptions([this](QMenu *menu) { addOptions(menu); });
    showKind();
    m_pause.setSingleShot(true);
    m_pause.setInterval(typingPause);
    connect(this, &QLineEdit::textEdited, &m_pause, qOverload<>(&QTimer::start));
    connect(&m_pause, &QTimer::timeout, this, [this] { Q_EMIT searchWanted(false); });
    connect(this, &QLineEdit::editingFinished, this, &SearchField::noteRecentSearch); // few press Return
    connect(this, &QLineEdit::returnPressed, this, [this] {
        forgetTyping();
        Q_EMIT searchWanted(true);
    });
}

QuickFindKind QuickFindField::kind() const
{
    return quickFindKindInfo(QuickFindKind(VXPrefsManager::singleton().prefGetNumber(kindKey))).kind;
}

bool QuickFindField::searchesSelectedCatalogs() const
{
    return VXPrefsManager::singleton().prefGetNumber(scopeKey, allCatalogs) == selectedCatalogs;
}

void QuickFindField::addOptions(QMenu *menu)
{
    const auto addChoice = [&](const QString &title, const char *key, int value, bool isChosen) {
        QAction *action = menu->addAction(title, this, [this, key, value] { choose(key, value); });
        action->setCheckable(true);
        action->setChecked(isChosen);
        (new QActionGroup(action))->addAction(action); // drawn as one of several
    };
    for (const QuickFindKindInfo &info : quickFindKinds())
        addChoice(info.text(), kindKey, int(info.kind), info.kind == kind());
    menu->addSeparator();
    addChoice(Text::AllCatalogs(), scopeKey, allCatalogs, !searchesSelectedCatalogs());
    addChoice(formatText("%@ (%i)", {Text::SelectedCatalogs(), m_numberOfSelectedCatalogs()}), scopeKey,
        selectedCatalogs, searchesSelectedCatalogs());
}

void QuickFindField::choose(const QString &key, int value)
{
    VXPrefsManager::singleton().prefSetNumber(value, key);
    showKind();
    m_pause.start();
}

void QuickFindField::showKind()
{
    const QuickFindKindInfo &info = quickFindKindInfo(kind());
    setImage(info.imageName);
    setPlaceholderText(info.kind == QuickFindKind::Everything ? Text::Search() : info.text());
}
