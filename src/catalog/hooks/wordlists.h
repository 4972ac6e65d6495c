#pragma once

#include "core/base/hook.h"

#include <QStringList>

// People's lists of keywords, names and text replacements, for suggestions while typing. Main thread.
class WordLists : public Hook<WordLists> {
public:
    enum class Kind { Keywords, People };

    virtual QStringList suggestions(Kind, const QString & /*typed*/) { return {}; }
    // False if only words from the list are allowed.
    virtual bool allows(Kind, const QString & /*word*/) { return true; }
    // Call this after words were added to an item. They become the most recent ones, and are added to the
    // list if people want that.
    virtual void wereGiven(Kind, const QStringList & /*words*/) { }

    virtual QChar replacementDelimiter() { return u'*'; } // stands before and after a code in a text
    virtual QString replacementForCode(const QString & /*code*/) { return {}; }

protected:
    WordLists() = default;
};
