#pragma once

#include "core/text/textid.h"

#include <span>

// A kind of file that people can search for.
struct SearchKind {
    int code; // as stored in the settings; Tavrolind uses the same codes
    TextID title;
    const char *icon; // null for "Find everything"
    const char *urlSuffix;
};

std::span<const SearchKind> searchKinds();
const SearchKind &searchKind(int code); // returns "Find everything" for unknown codes

// The link that makes Tavrolind search for the text.
QString searchUrl(const QString &text, const SearchKind &kind);
