#pragma once

#include "catalog/storage/token.h"
#include "core/base/hook.h"

#include <vector>

// What people have selected, for searches that only look there. Main thread.
class SearchSelection : public Hook<SearchSelection> {
public:
    virtual std::vector<pmrToken> selection() { return {}; }

protected:
    SearchSelection() = default;
};
