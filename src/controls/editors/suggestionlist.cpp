/*
 * Keeps a list next to a text field and works it through event filters, since the keys go to the
 * field. offer() fills, places and opens the list, and the filter acts only while it is visible.
 * Clicks on an item and accepting keys both end in chooseHighlighted(), which hands the text to
 * the owner.
 */
#include "controls/editors/suggestionlist.h"

#include "controls/editors/fieldparts.h"
#include "controls/look/announcement.h"

#include <QListWidget>
#include <QScreen>
#include <QWindow>

SuggestionList::SuggestionList(QWidget *field)
    : QObject(field)
    , m_field(field)
    , m_list(new QListWidget(field))
{
    m_list->setWindowFlags(Qt::ToolTip);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(m_list, &QListWidget::itemClicked, this, &SuggestionList::chooseHighlighted);
}

void SuggestionList::offer(const QStringList &suggestions)
{
    m_list->clear();
    m_list->addItems(suggestions);
    if (suggestions.isEmpty())
        return m_list->hide();
    // Each time, because the last filter gets the keys first, and the field's owner may have one.
    m_field->installEventFilter(this);
    // The native window reports its own moves and the clicks anywhere in it, not just those on the
    // field. It must exist by now, as windowHandle() is null before.
    m_field->window()->windowHandle()->installEventFilter(this);
    place();
    m_list->show();
}

void SuggestionList::place()
{
    constexpr int mostRows = 7;
    const int rows = qMin(m_list->count(), mostRows);
    const QSize size(m_field->width(), rows * m_list->sizeHintForRow(0) + 2 * m_list->frameWidth());
    QRect list(m_field->mapToGlobal(QPoint(0, m_field->height())), size);
    // Without room below, the list goes above the field, ending at the pixel row just before it.
    if (list.bottom() > m_field->screen()->availableGeometry().bottom())
        list.moveBottom(m_field->mapToGlobal(QPoint()).y() - 1);
    m_list->setGeometry(list);
}

bool SuggestionList::chooseHighlighted()
{
    if (!m_list->isVisible() || !m_list->currentItem())
        return false;
    // Copied before the callback runs, because that can lead to offer(), which deletes the items.
    const QString suggestion = m_list->currentItem()->text();
    m_list->hide();
    if (const auto tell = chosen)
        tell(suggestion);
    return true;
}

// Returns false if the field gets the key.
bool SuggestionList::takeKey(const QKeyEvent &key)
{
    if (key.key() == Qt::Key_Down || key.key() == Qt::Key_Up) {
        const int stops = m_list->count() + 1; // between the last and the first, none is selected
        const int step = key.key() == Qt::Key_Down ? 1 : stops - 1;
        // Row -1 means none. With 3 suggestions there are 4 stops: Down goes from -1 to 0 and from
        // 2 to -1, and Up goes from -1 to 2.
        m_list->setCurrentRow((m_list->currentRow() + 1 + step) % stops - 1);
        if (const QListWidgetItem *current = m_list->currentItem())
            tellScreenReaders(*m_field->window(), current->text());
        return true;
    }
    if (key.key() == Qt::Key_Escape) {
        m_list->hide();
        return true;
    }
    if (!isReturnKey(key) && key.key() != Qt::Key_Tab && key.key() != Qt::Key_Backtab)
        return false;
    // With a selection, the key is used up here. Otherwise the list closes and the field handles
    // the key as usual.
    if (chooseHighlighted())
        return true;
    m_list->hide();
    return false;
}

bool SuggestionList::eventFilter(QObject *watched, QEvent *event)
{
    if (!m_list->isVisible())
        return false;
    switch (event->type()) {
    case QEvent::KeyPress:
        // The native window sees the same key before the field does, so only the field's event
        // counts.
        return watched == m_field && takeKey(static_cast<const QKeyEvent &>(*event));
    case QEvent::FocusOut:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel: // can scroll the field away
        m_list->hide();
        return false;
    case QEvent::Move:
    case QEvent::Resize:
        place();
        return false;
    default:
        return false;
    }
}
