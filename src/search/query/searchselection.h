#pragma once

#include "catalog/storage/token.h"
#include "core/base/hook.h"

#include <vector>

// What people have selected, for a search that looks only there. Main thread.
class SearchSelection : public Hook<SearchSelection> {
public:
    virtual std::vector<pmrToken> selection() { return {}; }

protected:
    SearchSelection() = default;
};
