/*
 * Turns text that couldn't be saved, was lost or was replaced into messages that show it and offer
 * to copy it. A failure goes through tellUnsavedText(), which hands it to the innermost
 * UnsavedTexts object if one exists and otherwise tells at once. Such an object groups failures by
 * title and tells them in tell(), at the latest when it is destroyed.
 */
#include "controls/dialogs/unsavedtext.h"

#include "catalog/changes/itemchange.h"
#include "controls/dialogs/dialogs.texts.h"
#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/resulttext.h"
#include "core/text/common.texts.h"

#include <utility>

static UnsavedTexts *currentTexts = nullptr;

QString typedTextIn(const ItemChange &change)
{
    return (change.texts.values() + change.annotations.values() + change.keywords.add + change.people.add
        + change.tags.add)
        .join('\n');
}

static void tell(const QString &title, const QString &reason, const QString &text)
{
    offerToCopy(title, reason + "\n\n" + Text::ThisWasNotSaved() + '\n' + text, text);
}

void tellUnsavedText(TextID operation, Result result, const QString &name, const QString &text)
{
    // Comes before the check for empty text, so it also runs for failures that show only the usual
    // message.
    EditedItems::writingFails();
    if (text.isEmpty())
        return ioErrorNameRef(operation, result, name);
    const QString title = Text::CouldNot(operation()) + "\n\n" + name;
    if (UnsavedTexts *together = UnsavedTexts::current())
        together->add(title, resultText(result), text);
    else
        tell(title, resultText(result), text);
}

void tellLostTexts(const QString &texts)
{
    tell(Text::ItemsOfTextsAreGone(), Text::WhyItemsOfTextsAreGone(), texts);
}

// If a text was in a file and also in its catalog, which is merged later, people are told only once.
static QString &textsToldAbout()
{
    static QString texts;
    return texts;
}

void tellReplacedTexts(const QString &texts)
{
    // The line break keeps entries apart for the search in tellTextsReplacedInMerge(), which looks
    // for "item: text" anywhere in this string.
    textsToldAbout() += texts + '\n';
    offerToCopy(Text::UnseenTextsWereReplaced(), Text::WhyTextsWereUnseen() + "\n\n" + texts, texts);
}

void tellTextsReplacedInMerge(const QList<ReplacedText> &replaced)
{
    QStringList unseen;
    for (const auto &[item, text, newText] : replaced) {
        const QString shown = item + ": " + text;
        if (EditedItems::wasTyped(newText) && !EditedItems::wasTyped(text)
            && !textsToldAbout().contains(shown))
            unseen << shown;
    }
    const QString texts = unseen.join('\n');
    if (!texts.isEmpty())
        offerToCopy(Text::UnseenTextsWereReplaced(), Text::UnseenTextsCanBeCopied() + "\n\n" + texts, texts);
}

TellFailures tellingText(const ItemChange &change)
{
    // Collects the text now, so the function still has it if the change is gone when the failure
    // comes.
    return [text = typedTextIn(change)](TextID operation, int error, const QString &names) {
        tellUnsavedText(operation, error, names, text);
    };
}

UnsavedTexts::UnsavedTexts()
    : m_outer(std::exchange(currentTexts, this))
{
}

UnsavedTexts::~UnsavedTexts()
{
    // Comes before tell(), so that a failure during the messages goes to the outer object and not
    // to this one, which is about to vanish.
    currentTexts = m_outer;
    tell();
}

void UnsavedTexts::tell()
{
    // Empties the list first. Texts added while a message is open can't disturb the loop, and a
    // second call doesn't repeat anything.
    for (const Unsaved &text : std::exchange(m_texts, {}))
        ::tell(text.title, text.reason, text.parts.join('\n'));
}

UnsavedTexts *UnsavedTexts::current()
{
    return currentTexts;
}

void UnsavedTexts::add(const QString &title, const QString &reason, const QString &text)
{
    // The title contains the operation and the name. If "sea" and "sky" fail with the same title,
    // one message shows both, with the reason of the first.
    auto known = std::ranges::find(m_texts, title, &Unsaved::title);
    if (known == m_texts.end())
        known = m_texts.insert(known, {title, reason});
    if (!known->parts.contains(text))
        known->parts << text;
    known->attempts.push_back(EditedItems::currentAttempt()); // the same text can belong to several fields
}
