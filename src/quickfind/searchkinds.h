#pragma once

#include "core/text/textid.h"

#include <span>

// What can be searched for.
struct SearchKind {
    int code; // as it is stored; Tavrolind has the same ones
    TextID title;
    const char *icon; // null for everything
    const char *urlSuffix;
};

std::span<const SearchKind> searchKinds();
const SearchKind &searchKind(int code); // everything, for an unknown one

// The link with which Tavrolind finds the text.
QString searchUrl(const QString &text, const SearchKind &kind);
