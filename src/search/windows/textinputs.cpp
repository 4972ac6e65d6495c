// Conditions on texts.
#include "search/windows/queryinputs.h"

#include "catalog/database/database.h"
#include "catalog/hooks/wordlists.h"
#include "catalog/media/codecnames.h"
#include "controls/editors/pickerfield.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/fillfield.h"
#include "search/windows/inputparts.h"
#include "search/windows/query.texts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QMenu>

namespace {
class TextInput : public QueryInput {
public:
    explicit TextInput(KVItemPickerTextField::Suggestions suggestions = {})
        : m_line(new KVItemPickerTextField(std::move(suggestions)))
    {
        m_line->setAccessibleName(Text::Value());
        m_line->setMinimumWidth(60);
        layout()->addWidget(m_line);
        setFocusProxy(m_line);
    }
    void setValue(const findQueryRow &row) override { m_line->setText(valueOfRow(row).toString()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        if (!m_line->text().isEmpty())
            findAddStringParamToQuery(query, kind, comparison, m_line->text());
    }

    TextInput *withPatterns()
    {
        const std::pair<TextID, const char *> patterns[] = {{Text::PatternEmpty, "##"},
            {Text::PatternNotEmpty, "@@"}, {Text::PatternExactly, "=="}, {Text::PatternNotEqual, "!="},
            {Text::PatternNotContaining, "!!"}};
        auto *button = new VXPopupButton("gear", Text::Patterns());
        for (const auto &[title, sign] : patterns) {
            button->menu()->addAction(title(), m_line, [line = m_line, sign = QString(sign)] {
                fillField(*line, sign);
                line->setFocus();
            });
        }
        layout()->addWidget(button);
        return this;
    }

private:
    KVItemPickerTextField *const m_line;
};

KVItemPickerTextField::Suggestions wordsOf(WordLists::Kind kind)
{
    return [kind](const QString &typed) { return ask<WordLists>()->suggestions(kind, typed); };
}

// The names that people have given to annotation fields in this database. A stored search can contain other
// names.
class AnnotationNameInput : public QueryInput {
public:
    AnnotationNameInput()
    {
        if (VXCoreDatabase *database = VXCoreDatabase::instance())
            m_names->addItems(database->annoationsFieldNames());
    }
    void setValue(const findQueryRow &row) override { setName(valueOfRow(row).toString()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        if (!name().isEmpty())
            findAddStringParamToQuery(query, kind, comparison, name());
    }

protected:
    QString name() const { return m_names->currentText(); }
    void setName(const QString &name)
    {
        if (!name.isEmpty() && m_names->findText(name) < 0)
            m_names->addItem(name);
        m_names->setCurrentText(name);
    }

private:
    QComboBox *const m_names = addPopUp(*this, Text::AnnotationField());
};

class AnnotationInput : public AnnotationNameInput {
public:
    AnnotationInput()
        : m_line(new QLineEdit)
    {
        m_line->setAccessibleName(Text::Value());
        m_line->setMinimumWidth(40);
        auto *row = static_cast<QHBoxLayout *>(layout());
        row->insertWidget(0, m_line, 1);
        row->insertWidget(1, new QLabel(Text::InTheField()));
        setFocusProxy(m_line);
    }
    void setValue(const findQueryRow &row) override
    {
        QString text;
        setName(valueOfRow(row, &text).toString());
        m_line->setText(text);
    }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        if (!name().isEmpty() && !m_line->text().isEmpty())
            findAddTwoStringParamToQuery(query, kind, comparison, name(), m_line->text());
    }

private:
    QLineEdit *const m_line;
};
}

QueryInput *textInput()
{
    return new TextInput;
}

QueryInput *patternInput()
{
    return (new TextInput)->withPatterns();
}

QueryInput *keywordInput()
{
    return new TextInput(wordsOf(WordLists::Kind::Keywords));
}

QueryInput *keywordPatternInput()
{
    return (new TextInput(wordsOf(WordLists::Kind::Keywords)))->withPatterns();
}

QueryInput *personInput()
{
    return new TextInput(wordsOf(WordLists::Kind::People));
}

QueryInput *audioCodecInput()
{
    return new TextInput([](const QString &) { return miAVKnownAudioCodecs(); });
}

QueryInput *annotationInput()
{
    return new AnnotationInput;
}

QueryInput *annotationNameInput()
{
    return new AnnotationNameInput;
}
