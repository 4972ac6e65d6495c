#include "controls/editors/pickerfield.h"

#include "controls/widgets/fillfield.h"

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
    // Queued, because the owner may remove the text first.
    connect(this, &QLineEdit::textEdited, this, &KVItemPickerTextField::suggest, Qt::QueuedConnection);
}

void KVItemPickerTextField::suggest()
{
    const QString typed = text().trimmed();
    const bool asks = suggestions && isModified() && !typed.isEmpty() && window()->focusWidget() == this;
    m_list->offer(asks ? suggestions(typed) : QStringList());
}
