/*
 * Checks that parseFindUrl gives back the text and kind that searchUrl put into a link, for each
 * search kind and for texts with umlauts, URL delimiters, symbols and 300 characters.
 */
#include "app/findurl.h"
#include "quickfind/searchkinds.h"

#include <gtest/gtest.h>

TEST(QuickFindLinks, TavrolindReadsWhatSkelmarWrites)
{
    const QString texts[] = {"Bach", "Süden & Norden=100 %", ">>>~~~", QString(300, 'x')};
    for (const QString &text : texts) {
        for (const SearchKind &kind : searchKinds()) {
            const FindRequest request = parseFindUrl(searchUrl(text, kind));
            const auto *quick = std::get_if<QuickFindRequest>(&request);
            ASSERT_TRUE(quick);
            EXPECT_EQ(quick->text, text);
            EXPECT_EQ(int(quick->kind), kind.code);
        }
    }
    EXPECT_EQ(searchKind(0).code, 13000);
}
