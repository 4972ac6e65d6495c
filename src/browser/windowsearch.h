#pragma once

#include "search/query/findquery.h"

#include <QDeadlineTimer>
#include <optional>

// The search whose results the main window lists (see search/found/founditems.h). Most searches come from the
// window itself, others from tools that find similar photos, for example. A new search replaces this as a
// whole. When people leave a smart folder, its search stops. When they return to a smart folder, or to
// results that another search has replaced, the search runs again.
struct WindowSearch {
    enum class State {
        None, // people have just come to a smart folder
        Waiting, // until the search before has ended, or the catalogs are loaded
        Running,
        Done,
        Outdated, // the results were removed because their catalog was updated
        Replaced, // by another search, and only the tool that found them can do so again
        Refused, // because of an invalid regular expression
        NoCatalogs, // people have selected none
        NoConditions, // the smart folder has none, or can't be read
    };
    enum class Focus {
        MovesToResults,
        StaysInField, // while people type in the search field
        StaysAway, // a script searched while people were typing, and the rest must not run commands on
                   // results
        StaysAnywhere, // nobody has asked for this search, so it has no sound and no panel, either
    };

    State state = State::None;
    std::optional<findQueryRecord> query = {}; // null if a tool has searched
    QString words = {}; // what people typed in the search field; null for other searches
    Focus focus = Focus::MovesToResults;
    // While people type, each pause starts a search. Until this time, the next one only continues this one,
    // so the history skips it. Expired if people pressed Return.
    QDeadlineTimer typingMayGoOn = {};
    bool mayLackSome = false; // a catalog was updated after it, so there may be new files
    bool isOfSmartFolder = false; // stays true after people have left that
};
