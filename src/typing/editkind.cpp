/*
 * Kinds of edits register themselves by name, so that stored edits can find them.
 */
#include "typing/editkind.h"

#include <QHash>

static QHash<QString, const EditKind *> &editKinds()
{
    // Created on first use, because static kinds elsewhere may be constructed earlier.
    static QHash<QString, const EditKind *> kinds;
    return kinds;
}

EditKind::EditKind(const QString &name, Text text, Read value, Change change, Write write)
    : name(name)
    , text(text)
    , value(value)
    , change(change)
    , write(write)
{
    editKinds().insert(name, this);
}

const EditKind *EditKind::named(const QString &name)
{
    return editKinds().value(name);
}
