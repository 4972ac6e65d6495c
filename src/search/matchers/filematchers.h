/*
 * Declares the factories that turn one search row into a matcher for a property of a file; callers
 * have to be ready for a null result.
 */
#pragma once

#include "search/matchers/rowmatcher.h"

// Conditions on a file's name, dates, size, location and so on.
RowMatcherRef makeNameMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeCommentMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeContentMatcher(const findQueryRow &row, const FindSettings &settings);
// The row's value must be 32 hexadecimal digits, in capital or small letters.
RowMatcherRef makeChecksumMatcher(const findQueryRow &row, const FindSettings &settings);
// The kind is in row.number; row.comparison just says whether it is wanted.
RowMatcherRef makeFileKindMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeSizeMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeLabelMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeDateMatcher(const findQueryRow &row, const FindSettings &settings); // both dates
RowMatcherRef makePathMatcher(const findQueryRow &row, const FindSettings &settings);
