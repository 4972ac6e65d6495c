#include "core/text/textformats.h"

// A separator at the beginning is part of the name: ".profile" has no extension.
static qsizetype lastSeparator(const QString &text, QChar separator)
{
    const qsizetype at = text.lastIndexOf(separator);
    return at > 0 ? at : -1;
}

QString PMRStringStripExtension(const QString &name)
{
    return name.left(lastSeparator(name, '.'));
}

QString PMRStringGetItemPath(const QString &text, QChar separator)
{
    const qsizetype at = lastSeparator(text, separator);
    return at < 0 ? QString() : text.left(at);
}

QString PMRStringGetItemName(const QString &text, QChar separator)
{
    return text.sliced(lastSeparator(text, separator) + 1);
}
