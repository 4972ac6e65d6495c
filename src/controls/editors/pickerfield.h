#pragma once

#include "controls/editors/suggestionlist.h"

#include <QLineEdit>

// A text field that suggests keywords, people or places while people type.
class KVItemPickerTextField : public QLineEdit {
public:
    using Suggestions = std::function<QStringList(const QString &typed)>;

    explicit KVItemPickerTextField(Suggestions suggestions = {}, QWidget *parent = nullptr);

    Suggestions suggestions;
    std::function<void()> suggestionChosen; // the field already contains it
    bool chooseHighlighted() { return m_list->chooseHighlighted(); } // false if no suggestion is highlighted

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void suggest();

    SuggestionList *m_list;
    bool m_willSuggest = false;
};
