#pragma once

#include "core/text/textid.h"
#include "search/query/findquery.h"

// What a quick find looks for. Preferences hold these numbers.
enum class QuickFindKind { Everything = 13000, Photos, Movies, Songs, AllMedia };

struct QuickFindKindInfo {
    QuickFindKind kind;
    qint16 fileKind; // FindFileKind; not for Everything
    TextID text;
    const char *imageName;
};
const std::vector<QuickFindKindInfo> &quickFindKinds();
const QuickFindKindInfo &quickFindKindInfo(QuickFindKind kind); // of Everything for an unknown number

// The search of all catalogues for a text; without rows when the text holds nothing to search for. Parsed,
// each word must be found, or the phrase between double quotes.
findQueryRecord quickFindQuery(const QString &text, bool canParse, QuickFindKind kind);
