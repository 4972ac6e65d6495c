#include "quickfind/searchkinds.h"

#include "quickfind/quickfind.texts.h"

#include <algorithm>

static const SearchKind kinds[] = {
    {13000, Text::FindEverything, nullptr, ""},
    {13001, Text::FindPhotos, "MediaIconPhotos", "&kind=photo"},
    {13002, Text::FindVideos, "MediaIconVideos", "&kind=video"},
    {13003, Text::FindSongs, "MediaIconSongs", "&kind=audio"},
    {13004, Text::FindMediaFiles, "MediaIconAllMedia", "&kind=media"},
};

std::span<const SearchKind> searchKinds()
{
    return kinds;
}

const SearchKind &searchKind(int code)
{
    const auto *found = std::ranges::find(kinds, code, &SearchKind::code);
    return found != std::end(kinds) ? *found : kinds[0];
}

QString searchUrl(const QString &text, const SearchKind &kind)
{
    return "tavrolind://find/b64quickfind/&name=" + text.toUtf8().toBase64() + kind.urlSuffix;
}
