#include "controls/dialogs/unsavedtext.h"

#include "catalog/items/itemchange.h"
#include "controls/dialogs/dialogs.texts.h"
#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/resulttext.h"
#include "core/text/common.texts.h"

#include <QApplication>
#include <QClipboard>

QString typedTextIn(const ItemChange &change)
{
    return (change.texts.values() + change.annotations.values() + change.keywords.add + change.people.add
        + change.tags.add)
        .join('\n');
}

void tellUnsavedText(TextID operation, Result result, const QString &name, const QString &text)
{
    if (text.isEmpty())
        return ioErrorNameRef(operation, result, name);
    const int answer = runAlert({.message = Text::CouldNot(operation()) + "\n\n" + name,
        .information = resultText(result) + "\n\n" + Text::ThisWasNotSaved() + '\n' + text,
        .buttons = {Text::CopyText(), Text::OK()},
        .style = AlertStyle::Critical});
    if (answer == AlertAnswer::FirstButton)
        QApplication::clipboard()->setText(text);
}
