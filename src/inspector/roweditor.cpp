/*
 * Provides the controls in which people edit the rows of the inspector. Each editor is both a
 * widget and a RowEditor: make() picks the class for a row, showRow() stores the row and has
 * fill() put its value into the control, and tell() reports a new value to the owner. The editors
 * write nothing themselves. Values that fill() sets must not come back as if people had entered
 * them, and a refresh must not disturb what is being typed.
 */
#include "inspector/roweditor.h"

#include "catalog/hooks/wordlists.h"
#include "controls/commands/popupmenus.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/editors.texts.h"
#include "controls/editors/starrating.h"
#include "controls/editors/suggestionlist.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/editors/vocabularypopup.h"
#include "core/base/runloop.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/rowowner.h"
#include "inspector/sections/sections.texts.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QListView>
#include <QScopedValueRollback>
#include <bit>

using Kind = InspectorRow::Kind;
using Tag = VXInspectorFieldTag;

namespace {
QString withoutEmptyLinesAtEnd(QString text)
{
    while (text.endsWith('\n'))
        text.chop(1);
    return text;
}

// Edits plain text, offers suggestions and replaces codes while people type. Changes made by the
// program also emit textChanged, so they are wrapped in a rollback that sets m_isTyped to false;
// without it, textTyped() would treat them as typing.
class TextEditor final : public KVTextField, public RowEditor {
public:
    TextEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : KVTextField(parent)
        , RowEditor(row, owner)
        , m_list(this)
    {
        setAllowAutoResize(true);
        // A name never takes a line break, even if its row is several lines high.
        setAllowReturnsInText(row.lines > 1 && row.tag != Tag::Name);
        edited = [this] {
            m_list.offer({});
            tell(withoutEmptyLinesAtEnd(stringValue()));
        };
        m_list.chosen = [this](const QString &suggestion) {
            const QScopedValueRollback notTyped(m_isTyped, false);
            selectAll();
            insertPlainText(suggestion); // people can undo this, unlike setPlainText()
            // Waits until this callback has returned and m_isTyped has been restored.
            if (placeNameOf(m_row)) // the other fields must show the rest of the place
                RunLoop::after(0, this, [this] { endEditing(); });
        };
        connect(this, &QTextEdit::textChanged, this, &TextEditor::textTyped);
    }

    QWidget *widget() override { return this; }
    bool isInEdit() const override { return isEditing(); }
    void endEditing() override { KVTextField::endEditing(); }

    int heightForWidth(int width) const override
    {
        // A row of 3 lines is at least the minimum height plus 2 line spacings high, even when
        // empty. Longer text makes it grow.
        const int ofOtherLines = (m_row.lines - 1) * fontMetrics().lineSpacing();
        return qMax(KVTextField::heightForWidth(width), minimumSizeHint().height() + ofOtherLines);
    }

private:
    void fill() override
    {
        setPlaceholderText(m_row.isMixed ? Text::DifferentValues() : QString());
        // The text document may return a text in a different form. If the field already shows the text, don't
        // set it again, so that the cursor stays in place.
        const bool isShown = (m_row.text == m_shown && stringValue() == m_asGivenBack)
            // People may have begun another line when what they had typed was saved.
            || (hasFocus() && withoutEmptyLinesAtEnd(stringValue()) == m_row.text);
        if (!isShown && stringValue() != m_row.text) {
            const QScopedValueRollback notTyped(m_isTyped, false);
            setStringValue(m_row.text);
        }
        // Remembers the pair even if the text wasn't set, so the next fill() can recognize the
        // same value in the form that the field returns.
        m_shown = m_row.text;
        m_asGivenBack = stringValue();
    }

    void textTyped()
    {
        if (!m_isTyped || !hasFocus() || !isEditing())
            return;
        {
            // Replacing a code changes the text and would call this method again. The block ends
            // before the suggestions are fetched, and these are for the text after the
            // replacement.
            const QScopedValueRollback notTyped(m_isTyped, false);
            replaceCode();
        }
        QStringList suggestions =
            stringValue().isEmpty() ? QStringList() : m_owner.suggestions(m_row, stringValue());
        // Choosing what is already there would change nothing.
        suggestions.removeAll(stringValue());
        m_list.offer(suggestions);
    }

    // When people type the second delimiter of a code, the code is replaced by its text.
    void replaceCode()
    {
        // Suppose the delimiter is "=" and the text "see =ab=", with the cursor at its end, 8.
        // Then end is 7, start is 4 and the code is the 2 characters from 5, "ab".
        const auto lists = ask<WordLists>();
        const QChar delimiter = lists->replacementDelimiter();
        QTextCursor cursor = textCursor();
        const QString text = stringValue();
        const int end = cursor.position() - 1;
        if (cursor.hasSelection() || end < 1 || text[end] != delimiter)
            return;
        const int start = int(text.lastIndexOf(delimiter, end - 1));
        // Without a first delimiter, or with nothing between the two, the text stays as typed. So
        // it does for a code that has no replacement.
        if (start < 0 || start + 1 == end)
            return;
        const QString replacement = lists->replacementForCode(text.sliced(start + 1, end - start - 1));
        if (replacement.isEmpty())
            return;
        // The anchor stays behind the second delimiter, so the selection covers the code with both
        // delimiters.
        cursor.setPosition(start, QTextCursor::KeepAnchor);
        setTextCursor(cursor);
        insertGivenText(replacement);
    }

    SuggestionList m_list;
    QString m_shown, m_asGivenBack;
    bool m_isTyped = true; // true if people made the current change
};

class TokenEditor final : public VextalTokenField, public RowEditor {
public:
    TokenEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : VextalTokenField(
            row.tag == Tag::People ? peopleType : keywordsType,
            [this](const QString &typed) { return m_owner.suggestions(m_row, typed); }, parent)
        , RowEditor(row, owner)
    {
        setPlaceholderText(row.tag == Tag::People ? Text::AddPeopleHint()
                : row.tag == Tag::FinderTags      ? Text::AddTagsHint()
                                                  : Text::AddKeywordsHint());
        isForSeveral = true; // also set for a single item, since writeField() can tell the difference
        tagsDidChange = [this] { tell(tokens() + givenAgain()); };
        addMenuCommands = [this](QMenu &menu, const QString &token) {
            m_owner.addTokenCommands(menu, m_row, token);
        };
    }

    QWidget *widget() override { return this; }
    bool isInEdit() const override { return isTyping(); }
    void endEditing() override { VextalTokenField::endEditing(); }

private:
    void fill() override
    {
        removesAtOnce = m_row.number > 1;
        // There is one token on each line. Skipping empty parts makes an empty text give no tokens
        // instead of an empty one.
        setTokens(m_row.text.split('\n', Qt::SkipEmptyParts));
    }
};

class DateEditor final : public DatePickerControl, public RowEditor {
public:
    DateEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : DatePickerControl(parent)
        , RowEditor(row, owner)
        , m_hint(placeholderText())
    {
        keepsTime = true;
        // The date may be null, which the owner receives like any other value.
        dateChanged = [this] { tell(dateValueCanBeNULL()); };
    }

    QWidget *widget() override { return this; }
    bool isInEdit() const override { return DatePickerControl::isInEdit(); }
    void endEditing() override { DatePickerControl::endEditing(); }

private:
    void fill() override
    {
        setPlaceholderText(m_row.isMixed ? Text::DifferentValues() : m_hint);
        setDateValue(m_row.date);
    }

    const QString m_hint;
};

class RatingEditor final : public StarRatingControl, public RowEditor {
public:
    RatingEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : StarRatingControl(parent)
        , RowEditor(row, owner)
    {
        // A rating is complete once chosen, so it goes to the owner immediately.
        ratingChosen = [this](int rating) { tell(rating); };
    }

    QWidget *widget() override { return this; }

private:
    void fill() override { setRating(m_row.number); }
};

// The value doesn't change while people look through the choices with the arrow keys.
class ChoiceBox : public QComboBox {
protected:
    explicit ChoiceBox(QWidget *parent)
        : QComboBox(parent)
    {
        // Makes the preferred width independent of the choices, so a long one doesn't widen the
        // inspector.
        setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    }
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down || event->key() == Qt::Key_Space)
            showPopup();
        else
            event->ignore();
    }
};

class ChoiceEditor final : public ChoiceBox, public RowEditor {
public:
    ChoiceEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : ChoiceBox(parent)
        , RowEditor(row, owner)
        , m_list(new QListView(this))
    {
        setView(m_list);
        // Unlike currentIndexChanged, this signal isn't emitted when fill() sets the index. It
        // does come when people pick the current choice again, which is no change.
        connect(this, &QComboBox::activated, this, [this](int index) {
            if (index != m_row.number)
                tell(index);
        });
    }

    QWidget *widget() override { return this; }

private:
    void fill() override
    {
        if (m_row.choices != m_choices) {
            m_choices = m_row.choices;
            clear();
            addItems(m_choices);
            // Empty choices are hidden, not left out, so that positions in the box and in the row
            // agree. With "A", "" and "B", choosing "B" reports 2. Hiding rows is why the box has
            // its own QListView.
            for (int i = 0; i < m_choices.size(); ++i)
                m_list->setRowHidden(i, m_choices[i].isEmpty());
        }
        setCurrentIndex(m_row.number);
    }

    QListView *m_list;
    QStringList m_choices;
};

template <class Popup>
class VocabularyEditor final : public Popup, public RowEditor {
public:
    VocabularyEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : Popup(parent)
        , RowEditor(row, owner)
    {
        this->valueChosen = [this](const QString &address) { tell(address); };
    }

    QWidget *widget() override { return this; }

private:
    // No value stands for different values, which keeps them apart from an empty text that the
    // items share.
    void fill() override { this->setValue(m_row.isMixed ? std::nullopt : std::optional(m_row.text)); }
};

class LabelEditor final : public ChoiceBox, public RowEditor {
public:
    LabelEditor(const InspectorRow &row, QWidget *parent, RowOwner &owner)
        : ChoiceBox(parent)
        , RowEditor(row, owner)
    {
        setupLabelMenuForButton(this);
        setPlaceholderText(Text::DifferentValues());
        connect(this, &QComboBox::activated, this, [this] { tell(getLabelValueFromMenu(this)); });
    }

    QWidget *widget() override { return this; }

private:
    void fill() override
    {
        // The number is a set of bits, one for each label that occurs. With 0b0101, two labels are
        // marked in the menu and the index becomes -1, so the box shows its placeholder. With a
        // single bit, that label is selected.
        const auto labels = quint16(m_row.number);
        const int first = markLabels(this, labels);
        setCurrentIndex(std::popcount(labels) > 1 ? -1 : first);
    }
};
}

// The constructors here don't call fill(), so a new editor shows its value only after showRow().
// Kinds without a case of their own get a text field.
RowEditor *RowEditor::make(const InspectorRow &row, QWidget *parent, RowOwner &owner)
{
    switch (row.kind) {
    case Kind::Tokens:
        return new TokenEditor(row, parent, owner);
    case Kind::Date:
        return new DateEditor(row, parent, owner);
    case Kind::Rating:
        return new RatingEditor(row, parent, owner);
    case Kind::Choice:
        return new ChoiceEditor(row, parent, owner);
    case Kind::Vocabulary:
        if (row.tag == Tag::DataMining)
            return new VocabularyEditor<TavDataMiningPopupButton>(row, parent, owner);
        return new VocabularyEditor<TavDigitalSourcePopupButton>(row, parent, owner);
    case Kind::Label:
        return new LabelEditor(row, parent, owner);
    default:
        return new TextEditor(row, parent, owner);
    }
}

void RowEditor::showRow(const InspectorRow &row)
{
    // During an edit, m_row stays as it was too, so tell() reports the row with which the edit
    // began. Token fields take new rows even while people type.
    if (isInEdit() && row.kind != Kind::Tokens)
        return;
    m_row = row;
    fill();
}

void RowEditor::startEditing()
{
    // The first key replaces a value, but not a long text.
    const bool selectsAll = m_row.tag != VXInspectorFieldTag::Excerpt;
    widget()->setFocus(selectsAll ? Qt::TabFocusReason : Qt::OtherFocusReason);
    // Unlike a line edit, a QTextEdit doesn't select its text when it gets the focus by Tab. If
    // people are already editing, their cursor stays where it is.
    if (auto *text = qobject_cast<QTextEdit *>(widget()); text && selectsAll && !isInEdit())
        text->selectAll();
}

// Passes a copy, because the owner may show an alert, and the row may be deleted before that closes.
void RowEditor::tell(const QVariant &value)
{
    const InspectorRow asBegun = m_row;
    // If an excerpt goes from "a" to "ab" and then to "abc", the owner gets the row with "a" first
    // and the one with "ab" next. This must come before the call below, after which the editor may
    // no longer exist.
    if (m_row.tag == VXInspectorFieldTag::Excerpt)
        m_row.text = value.toString(); // the next edit starts with this text
    m_owner.changeValue(asBegun, value);
}
