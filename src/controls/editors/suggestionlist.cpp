#include "controls/editors/suggestionlist.h"

#include "controls/editors/fieldparts.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QMouseEvent>
#include <QStringListModel>
#include <QWindow>

SuggestionList::SuggestionList(QWidget *field)
    : QObject(field)
    , m_field(field)
    , m_suggested(new QStringListModel(this))
    , m_list(new QCompleter(m_suggested, this))
{
    m_list->setWidget(field); // setCompleter() would filter the suggestions again
    m_list->popup()->installEventFilter(this);
    field->installEventFilter(this);
    connect(m_list, qOverload<const QString &>(&QCompleter::activated), this, &SuggestionList::choose);
}

void SuggestionList::offer(const QStringList &suggestions)
{
    m_suggested->setStringList(suggestions);
    if (suggestions.isEmpty())
        return m_list->popup()->hide();
    m_list->popup()->setFocusProxy(m_field);
    m_list->complete();
    m_list->popup()->setCurrentIndex({});
}

void SuggestionList::choose(const QString &suggestion)
{
    if (const auto tell = chosen)
        tell(suggestion);
}

// A click outside the list is meant for what is there. QCompleter only closes the list.
bool SuggestionList::passOn(const QMouseEvent &click)
{
    const QPoint place = click.globalPosition().toPoint();
    if (m_list->popup()->rect().contains(m_list->popup()->mapFromGlobal(place)))
        return false;
    m_list->popup()->hide();
    QWidget *clicked = QApplication::widgetAt(place);
    if (!clicked)
        return true;
    focusAsIfClicked(clicked);
    QWindow *window = clicked->window()->windowHandle();
    QMouseEvent again(click.type(), window->mapFromGlobal(place), place, click.button(), click.buttons(),
        click.modifiers(), click.pointingDevice());
    again.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(window, &again);
    return true;
}

// QCompleter would send these keys to the field first, which would then end its edit with an incomplete word.
bool SuggestionList::eventFilter(QObject *watched, QEvent *event)
{
    // A shortcut can take people to another field. An open list would hide that from its field and send it
    // the next key.
    if (watched == m_field && event->type() == QEvent::FocusOut
        && endsEditing(static_cast<const QFocusEvent &>(*event)))
        m_list->popup()->hide();
    // A busy program hears only later that the list had the focus. By then, people may be in another field,
    // and the proxy would take them back to this one.
    if (watched == m_list->popup() && event->type() == QEvent::Hide)
        m_list->popup()->setFocusProxy(nullptr);
    if (watched == m_list->popup() && event->type() == QEvent::MouseButtonPress)
        return passOn(static_cast<const QMouseEvent &>(*event));
    if (event->type() != QEvent::KeyPress || watched != m_list->popup())
        return false;
    auto *key = static_cast<QKeyEvent *>(event);
    const bool takes = isReturnKey(*key) || key->key() == Qt::Key_Tab;
    if (!takes && key->key() != Qt::Key_Escape)
        return false;
    const QModelIndex current = m_list->popup()->currentIndex();
    m_list->popup()->hide();
    if (takes && current.isValid())
        choose(current.data().toString());
    else if (takes)
        QCoreApplication::sendEvent(m_field, key);
    return true;
}
