#pragma once

#include "core/base/hook.h"

#include <QtGlobal>

// The keyword lists that people choose from. Main thread.
class KeywordLists : public Hook<KeywordLists> {
public:
    virtual void addKeywordsFromCatalog(quint32 /*catalog*/) { } // called after it was made or updated

protected:
    KeywordLists() = default;
};
