#include "controls/editors/pickerfield.h"

#include "controls/widgets/fillfield.h"
#include "core/base/runloop.h"

#include <QCoreApplication>
#include <QKeyEvent>

KVItemPickerTextField::KVItemPickerTextField(Suggestions suggestions, QWidget *parent)
    : QLineEdit(parent)
    , suggestions(std::move(suggestions))
    , m_list(new SuggestionList(this))
{
    m_list->chosen = [this](const QString &suggestion) {
        fillField(*this, suggestion);
        if (const auto tell = suggestionChosen)
            tell();
    };
    // The list must not stay open while the owner writes the text that it has just taken.
    connect(this, &QLineEdit::textChanged, this, [this] {
        if (!isModified())
            m_list->offer({});
    });
    // Later, because the owner may remove the text first.
    connect(this, &QLineEdit::textEdited, this, [this] {
        m_willSuggest = true;
        RunLoop::after(
            0, this, [this] { suggest(); }, RunLoop::During::Always);
    });
}

// After a slow disk, several keys can come at once, and the list isn't open yet when people choose from it.
void KVItemPickerTextField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Down || !m_willSuggest)
        return QLineEdit::keyPressEvent(event);
    suggest();
    QCoreApplication::sendEvent(this, event);
}

void KVItemPickerTextField::suggest()
{
    m_willSuggest = false;
    const QString typed = text().trimmed();
    const bool asks = suggestions && isModified() && !typed.isEmpty() && hasFocus();
    m_list->offer(asks ? suggestions(typed) : QStringList());
}
