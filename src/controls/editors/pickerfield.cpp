#include "controls/editors/pickerfield.h"

#include "controls/editors/fieldparts.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QCoreApplication>
#include <QStringListModel>

KVItemPickerTextField::KVItemPickerTextField(Suggestions suggestions, QWidget *parent)
    : QLineEdit(parent)
    , suggestions(std::move(suggestions))
    , m_suggested(new QStringListModel(this))
    , m_list(new QCompleter(m_suggested, this))
{
    m_list->setWidget(this); // not setCompleter(), which would filter the suggestions once more
    m_list->popup()->installEventFilter(this);
    connect(m_list, qOverload<const QString &>(&QCompleter::activated), this, &KVItemPickerTextField::choose);
    // Queued, for the owner may take the text away first.
    connect(this, &QLineEdit::textEdited, this, &KVItemPickerTextField::suggest, Qt::QueuedConnection);
}

void KVItemPickerTextField::suggest()
{
    const QString typed = text().trimmed();
    const bool asks = suggestions && isModified() && !typed.isEmpty() && window()->focusWidget() == this;
    m_suggested->setStringList(asks ? suggestions(typed) : QStringList());
    if (m_suggested->rowCount() == 0)
        return m_list->popup()->hide();
    m_list->complete();
    m_list->popup()->setCurrentIndex({});
}

void KVItemPickerTextField::choose(const QString &suggestion)
{
    setText(suggestion);
    if (const auto tell = suggestionChosen)
        tell();
}

// QCompleter would show these keys to the field first, which then ended its edit with half a word.
bool KVItemPickerTextField::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || watched != m_list->popup())
        return QLineEdit::eventFilter(watched, event);
    auto *key = static_cast<QKeyEvent *>(event);
    const bool takes = isReturnKey(*key) || key->key() == Qt::Key_Tab;
    if (!takes && key->key() != Qt::Key_Escape)
        return false;
    const QModelIndex chosen = m_list->popup()->currentIndex();
    m_list->popup()->hide();
    if (takes && chosen.isValid())
        choose(chosen.data().toString());
    else if (takes)
        QCoreApplication::sendEvent(this, key);
    return true;
}
