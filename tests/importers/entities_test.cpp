/*
 * Checks that withoutEntities() decodes a text just once, so an escaped ampersand before lt; does
 * not turn into a bracket.
 */
#include "importers/lines/entities.h"

#include <gtest/gtest.h>

TEST(Entities, BecomeTheirCharacters)
{
    // A null expected value means that the text must come back unchanged.
    const struct {
        const char *value, *expected;
    } cases[] = {{"R&amp;D", "R&D"}, {"&lt;a&gt; &quot;b&apos;&#39;", "<a> \"b''"},
        {"M&#252;ll &#x1F600;", "Müll 😀"}, {"&amp;lt;", "&lt;"}, {"A & B; C", "A & B; C"}, {"&", "&"},
        {"&;&#;&#x;&#0;&#xD800;&#x110000;&nbsp;", nullptr}, {"", ""}};
    for (const auto &c : cases)
        EXPECT_EQ(withoutEntities(c.value), c.expected ? c.expected : c.value) << c.value;
}
