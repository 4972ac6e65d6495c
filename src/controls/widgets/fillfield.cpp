/*
 * Replaces the whole text with signals blocked, then sends textChanged() by hand, even for an
 * equal text.
 */
#include "controls/widgets/fillfield.h"

#include <QLineEdit>
#include <QSignalBlocker>

void fillField(QLineEdit &field, const QString &text)
{
    {
        const QSignalBlocker notTyped(field); // textEdited() would look for suggestions again
        field.selectAll();
        field.insert(text);
    }
    Q_EMIT field.textChanged(field.text());
}
