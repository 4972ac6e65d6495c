#pragma once

#include "core/base/hook.h"

#include <QtGlobal>

// The lists from which people choose keywords. Main thread.
class KeywordLists : public Hook<KeywordLists> {
public:
    virtual void addKeywordsFromCatalog(quint32 /*catalog*/) { } // after it was made or updated

protected:
    KeywordLists() = default;
};
