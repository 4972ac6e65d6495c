/*
 * Turns a condition of a search into the matcher that checks it. makeRowMatcher() looks up the
 * row's kind in a table and leaves the rest to the function found there, which interprets the
 * row's comparison and values itself. A new kind of condition therefore needs an entry in the
 * table, or it is never fulfilled.
 */
#include "search/matchers/filematchers.h"
#include "search/matchers/metadatamatchers.h"

// All kinds of conditions, with the functions that create their matchers.
struct RowKind {
    quint16 kind;
    RowMatcherRef (*make)(const findQueryRow &row, const FindSettings &settings);
};

// Kinds can share a function, as the two dates do. It gets the whole row and can still tell them
// apart by row.kind.
static const RowKind rowKinds[] = {
    {FindKind::Name, makeNameMatcher},
    {FindKind::Comment, makeCommentMatcher},
    {FindKind::Content, makeContentMatcher},
    {FindKind::Kind, makeFileKindMatcher},
    {FindKind::Size, makeSizeMatcher},
    {FindKind::Label, makeLabelMatcher},
    {FindKind::CreationDate, makeDateMatcher},
    {FindKind::ModificationDate, makeDateMatcher},
    {FindKind::Path, makePathMatcher},
    {FindKind::Checksum, makeChecksumMatcher},
    {FindKind::AnyText, makeAnyTextMatcher},
    {FindKind::Tags, makeTagsMatcher},
    {FindKind::People, makePeopleMatcher},
    {FindKind::Annotations, makeAnnotationMatcher},
    {FindKind::Rating, makeRatingMatcher},
    {FindKind::Iptc, makeIptcMatcher},
    {FindKind::VeridaneTagger, makeTaggerMatcher},
    {FindKind::Exif, makeExifMatcher},
    {FindKind::Duration, makeDurationMatcher},
    {FindKind::Mp3Info, makeMp3Matcher},
    {FindKind::Photo, makePhotoMatcher},
    {FindKind::Resolution, makeResolutionMatcher},
    {FindKind::Video, makeVideoMatcher},
};

RowMatcherRef makeRowMatcher(const findQueryRow &row, const FindSettings &settings)
{
    for (const RowKind &kind : rowKinds) {
        // The function can also return null, for example if it doesn't know the row's comparison.
        // Callers must be ready for that.
        if (kind.kind == row.kind)
            return kind.make(row, settings);
    }
    return nullptr;
}
