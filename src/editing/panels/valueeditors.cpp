/*
 * Builds the widgets that edit one metadata value and connects each to a callback that gets the
 * new value as text. valueEditor picks the widget by the field's form, then by its code, and falls
 * back to a single line of text. Values come in and go out in preset format, so token lists, dates
 * and ratings are converted on both sides. The two text editors also watch the typing and replace
 * a code as soon as its closing delimiter is entered.
 */
#include "editing/panels/valueeditors.h"

#include "catalog/hooks/wordlists.h"
#include "catalog/items/taggercache.h"
#include "catalog/records/metadatachange.h"
#include "catalog/records/stringtypes.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/editors/vocabularypopup.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "core/values/dates.h"

#include <QFormLayout>
#include <QLabel>
#include <QSignalBlocker>

using Form = MetadataField::Form;

namespace {
// The text between the delimiter at the cursor and the previous one.
struct TypedCode {
    int start = -1;
    QString replacement;
};

// With "=" as the delimiter, "a =ny=" and the caret at 6, `end` is 5 and `start` is 2, so the code
// is "ny". An empty replacement tells the callers to leave the text alone, and `start` has no
// meaning then.
TypedCode codeBefore(const QString &text, int caret)
{
    const auto lists = ask<WordLists>();
    const QChar delimiter = lists->replacementDelimiter();
    const int end = caret - 1;
    // A delimiter at position 0 can't close a code. Without this check `end - 1` would be -1,
    // which lastIndexOf takes as the end of the text.
    if (end < 1 || text.at(end) != delimiter)
        return {};
    const int start = int(text.lastIndexOf(delimiter, end - 1));
    // A missing first delimiter and two adjacent delimiters both give an empty code, which isn't
    // looked up.
    const QString code = start < 0 ? QString() : text.sliced(start + 1, end - start - 1);
    return {start, code.isEmpty() ? QString() : lists->replacementForCode(code)};
}

void replaceCode(QLineEdit *line)
{
    const int caret = line->cursorPosition();
    const TypedCode code = codeBefore(line->text(), caret);
    if (code.replacement.isEmpty())
        return;
    const QSignalBlocker once(line); // the replacement may contain another code
    // The selection covers the code with both delimiters, and insert replaces it. The result is
    // still reported, because textEditor reads the whole line when editing finishes.
    line->setSelection(code.start, caret - code.start);
    line->insert(code.replacement);
}

void replaceCode(KVTextField *field)
{
    QTextCursor cursor = field->textCursor();
    const TypedCode code = codeBefore(field->stringValue(), cursor.position());
    // QTextEdit emits textChanged for changes by the program too. Only a field with the focus is
    // being typed in, so others keep their text.
    if (code.replacement.isEmpty() || !field->hasFocus())
        return;
    const QSignalBlocker once(field);
    // The anchor stays at the caret while the position moves to the first delimiter, which selects
    // the whole code. The cursor is a copy, but inserting through it changes the document itself.
    cursor.setPosition(code.start, QTextCursor::KeepAnchor);
    cursor.insertText(code.replacement);
}

// Calls `changed` only if the value differs from the previous one.
std::function<void(const QString &)> onlyChanges(const QString &value, const ValueChanged &changed)
{
    // Starting from "A", the calls "A", "B", "B", "A" report only "B" and the last "A". Null and
    // empty strings count as equal. Each copy of the returned function has its own `last`, so a
    // widget must keep calling the same copy.
    return [last = value, changed](const QString &now) mutable {
        if (std::exchange(last, now) != now)
            changed(now);
    };
}

QWidget *tokensEditor(VextalTokenField *field, const ValueChanged &changed)
{
    // The closure copies `changed`, since the reference may no longer be valid when people edit
    // the tokens.
    field->tagsDidChange = [=] { changed(presetList(field->tokens())); };
    return field;
}

QWidget *dateEditor(const QString &value, const ValueChanged &changed)
{
    auto *field = new DatePickerControl;
    // The value is set before the callback is assigned, as in the other editors here, so that
    // filling in the control can't be reported as an edit.
    field->setDateValue(convISODateStringToNSDate(value));
    field->dateChanged = [=] { changed(field->stringValue()); };
    return field;
}

QWidget *ratingEditor(const QString &value, const ValueChanged &changed)
{
    auto *stars = new StarRatingControl;
    // An empty or non-numeric value becomes 0 stars. In return, 0 stars are reported as a null
    // string and not as "0".
    stars->setRating(value.toInt());
    stars->ratingChosen = [=](int rating) { changed(rating ? QString::number(rating) : QString()); };
    return stars;
}

// Files store the name of a label, and other computers may use different names.
class LabelNamePopup : public VocabularyPopupButton {
public:
    LabelNamePopup()
        : VocabularyPopupButton(Text::Label(), nullptr)
    {
        const VXPrefsManager &preferences = VXPrefsManager::singleton();
        for (int label = 1; label <= 15; ++label) {
            addValue(preferences.getLabelName(label), preferences.getLabelName(label));
            // The label's number is also used as the position of its item, so the labels must be
            // added in this order with nothing between them.
            setItemIcon(label, imageFromColor(preferences.labelColorForIndex(label)));
        }
    }
};

QWidget *choiceEditor(VocabularyPopupButton *popup, const QString &value, const ValueChanged &changed)
{
    // Null is replaced by an empty string so that setValue never gets a null one.
    popup->setValue(value.isNull() ? QString("") : value);
    popup->valueChosen = changed;
    return popup;
}

// These fields get the editor that keeps line breaks. A field that isn't listed gets a single
// line, where breaks are removed unless the value already had some.
bool isLong(const MetadataField &field)
{
    switch (field.code) {
    case IptcText::Caption:
    case IptcText::Instructions:
    case IptcText::UsageTerms:
    case StringType::ContactAddress:
    case StringType::AltText:
    case StringType::ExtendedDescription:
        return true;
    default:
        return false;
    }
}
}

// Sets no callback. The caller assigns tagsDidChange, as tokensEditor does.
VextalTokenField *keywordsEditor(const QStringList &keywords)
{
    auto *field = new VextalTokenField(VextalTokenField::keywordsType,
        [](const QString &typed) { return ask<WordLists>()->suggestions(WordLists::Kind::Keywords, typed); });
    field->setTokens(keywords);
    return field;
}

VextalTokenField *peopleEditor(const QStringList &people)
{
    auto *field = new VextalTokenField(VextalTokenField::peopleType,
        [](const QString &typed) { return ask<WordLists>()->suggestions(WordLists::Kind::People, typed); });
    field->setTokens(people);
    return field;
}

// The new widget has no parent, so the caller has to put it into a layout or a window. Forms are
// checked before codes, so a field with one of the forms below never reaches the checks after the
// switch.
QWidget *valueEditor(const MetadataField &field, const QString &value, const ValueChanged &changed)
{
    switch (field.form) {
    case Form::Keywords:
        return tokensEditor(keywordsEditor(listOfPreset(value)), changed);
    case Form::People:
        return tokensEditor(peopleEditor(listOfPreset(value)), changed);
    case Form::Date:
        return dateEditor(value, changed);
    case Form::Rating:
        return ratingEditor(value, changed);
    case Form::Label:
        return choiceEditor(new LabelNamePopup, value, changed);
    default:
        break;
    }
    if (field.code == StringType::DigitalSource)
        return choiceEditor(new TavDigitalSourcePopupButton, value, changed);
    if (field.code == StringType::DataMining)
        return choiceEditor(new TavDataMiningPopupButton, value, changed);
    if (isLong(field))
        return longTextEditor(value, changed);
    // The getter serves as the name for suggestions, so all editors of the same field share them.
    return textEditor(field.getter, value, changed);
}

KVItemPickerTextField *textEditor(const QString &name, const QString &value, const ValueChanged &changed)
{
    auto *line = new KVItemPickerTextField([name](const QString &typed) {
        return TavTaggerCache::sharedController().copyCompletions(typed, name);
    });
    line->setText(value);
    // setText leaves the cursor at the end, which would hide the start of a long value.
    line->setCursorPosition(0);
    // textEdited isn't emitted by setText, so codes that are already in the stored value stay as
    // they are.
    QObject::connect(line, &QLineEdit::textEdited, line, [line] { replaceCode(line); });
    // Decided once, from the initial value: if it has line breaks, edits are passed on as they
    // are, otherwise they are put on one line.
    const bool hadLines = value != textInOneLine(value); // another program may have written them
    const auto tell = onlyChanges(value, [=](const QString &now) {
        const QString text = hadLines ? now : textInOneLine(now);
        TavTaggerCache::sharedController().setNewFieldValue(text, name);
        changed(text);
    });
    // Pressing Return finishes editing even if nothing was typed, so `tell` filters out unchanged
    // text. The connection ends with the line, which is its context object.
    QObject::connect(line, &QLineEdit::editingFinished, line, [line, tell]() mutable { tell(line->text()); });
    return line;
}

// Unlike textEditor, it passes on the text with its line breaks, adds nothing to the tagger cache
// and leaves it to the field to decide when `edited` is due.
KVTextField *longTextEditor(const QString &value, const ValueChanged &changed)
{
    auto *field = new KVTextField;
    field->setAllowAutoResize(true);
    field->setAllowReturnsInText(true);
    field->setStringValue(value);
    // Connected after the value is set, so that codes in the stored text aren't replaced on
    // opening.
    QObject::connect(field, &QTextEdit::textChanged, field, [field] { replaceCode(field); });
    field->edited = [=] { changed(field->stringValue()); };
    return field;
}

QFormLayout *valueForm()
{
    QFormLayout *form = windowForm();
    // Some styles, such as that of macOS, otherwise keep the fields at their preferred width.
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    return form;
}

void addValueRow(QFormLayout *form, const QString &title, QWidget *editor)
{
    auto *label = new QLabel(title + ':');
    // Otherwise QLabel would guess the format, and a title that looks like HTML would be rendered.
    label->setTextFormat(Qt::PlainText);
    // addRow makes no buddy of a label that is passed as a widget, so assistive tools get the
    // title from here.
    editor->setAccessibleName(title);
    form->addRow(label, editor);
}
