#pragma once

#include "core/text/textid.h"
#include "search/query/findquery.h"

// The kinds of files that a quick search can look for. These numbers are stored in the preferences.
enum class QuickFindKind { Everything = 13000, Photos, Movies, Songs, AllMedia };

struct QuickFindKindInfo {
    QuickFindKind kind;
    qint16 fileKind; // a FindFileKind; unused for Everything
    TextID text;
    const char *imageName;
};
const std::vector<QuickFindKindInfo> &quickFindKinds();
// Returns that of Everything for unknown numbers.
const QuickFindKindInfo &quickFindKindInfo(QuickFindKind kind);

// A search of all catalogs for a text. It has no conditions if the text contains nothing to search for. If
// `canParse` is true, every word must be found, and double quotes mark phrases.
findQueryRecord quickFindQuery(const QString &text, bool canParse, QuickFindKind kind);
