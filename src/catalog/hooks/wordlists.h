#pragma once

#include "core/base/hook.h"

#include <QStringList>

// The lists that people keep of keywords, people and text replacements, asked while they type. Main thread.
class WordLists : public Hook<WordLists> {
public:
    enum class Kind { Keywords, People };

    virtual QStringList suggestions(Kind, const QString & /*typed*/) { return {}; }
    virtual bool allows(Kind, const QString & /*word*/) { return true; } // else only words of the list count
    // Words that were given to an item: they are the latest ones, and join the list if people want that.
    virtual void wereGiven(Kind, const QStringList & /*words*/) { }

    virtual QChar replacementDelimiter() { return u'*'; } // stands before and after a code in a text
    virtual QString replacementForCode(const QString & /*code*/) { return {}; }

protected:
    WordLists() = default;
};
