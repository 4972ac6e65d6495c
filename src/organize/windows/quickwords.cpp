/*
 * Keeps a floating list of recent words in step with its WordList and gives a chosen word to the
 * items selected in the frontmost window. Showing the panel fills the list anew, while later
 * changes fill it only if other words are in it. The subclasses just choose the kind of words, the
 * title and the keys.
 */
#include "organize/windows/quickwords.h"

#include "controls/commands/itemwindows.h"
#include "controls/widgets/emptystate.h"
#include "core/base/notifications.h"
#include "organize/windows/windows.texts.h"
#include "organize/words/wordedits.h"
#include "organize/words/wordlist.h"

#include <QBoxLayout>
#include <QListWidget>
#include <QSet>

QuickWords::QuickWords(Keys keys, WordLists::Kind kind, TextID title)
    : FloatingPanel(keys)
    , m_kind(kind)
    , m_list(WordList::of(kind))
    , m_recents(new QListWidget)
    , m_nothing(new EmptyStateView(m_recents))
{
    setWindowTitle(title());
    m_recents->setAccessibleName(title());
    m_recents->setFrameShape(QFrame::NoFrame);
    m_recents->setCursor(Qt::PointingHandCursor);
    const auto give = [this](const QListWidgetItem *word) {
        // Asks for the selection at the time of the click, so the panel needn't follow the
        // windows.
        giveWords(m_kind, {word->text()}, ask<ItemWindows>()->frontmostSelection());
    };
    connect(m_recents, &QListWidget::itemClicked, this, give);
    connect(m_recents, &QListWidget::itemActivated, this, [=](const QListWidgetItem *word) { give(word); });

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_recents);
    resize(30 * fontMetrics().horizontalAdvance('0'), 24 * fontMetrics().height());
    Notifications::center().observe(Notify::WordListChanged, this, [this] { showRecents(); });
}

void QuickWords::showEvent(QShowEvent *)
{
    // Fills the list without comparing, because showRecents() alone would keep an outdated order.
    fill(m_list.recents());
    showRecents();
}

void QuickWords::showRecents()
{
    const QStringList recents = m_list.recents();
    // Sets ignore the order. If "sea, sky" becomes "sky, sea", the rows stay, but a third word
    // fills the list again.
    QSet<QString> shown;
    for (int row = 0; row < m_recents->count(); ++row)
        shown << m_recents->item(row)->text();
    // Keep the order while people look at the list. Otherwise, a second click would hit another word.
    if (shown != QSet(recents.begin(), recents.end()))
        fill(recents);
    m_nothing->setState(recents.isEmpty()
            ? EmptyState{"FilterLabel", Text::NoRecentWords(), Text::NoRecentWordsAdvice()}
            : EmptyState());
}

void QuickWords::fill(const QStringList &recents)
{
    const QString current = m_recents->currentItem() ? m_recents->currentItem()->text() : QString();
    m_recents->clear();
    for (const QString &word : recents)
        (new QListWidgetItem(word, m_recents))->setSizeHint({0, fontMetrics().height() + 8});
    // If the former word is gone, indexOf() gives -1 and the first row becomes the current one.
    m_recents->setCurrentRow(qMax(0, int(recents.indexOf(current))));
}

TavQuickTagController::TavQuickTagController()
    : QuickWords(keys, WordLists::Kind::Keywords, Text::QuickTags)
{
}

TavQuickPersonController::TavQuickPersonController()
    : QuickWords(keys, WordLists::Kind::People, Text::QuickPersons)
{
}
