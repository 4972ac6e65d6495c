/*
 * Feeds small RSS texts to the parser to pin down which version and link it picks, and what makes
 * it ignore an item or the whole feed.
 */
#include "online/updatefeed.h"

#include <gtest/gtest.h>

TEST(UpdateFeed, TheHighestVersionWinsWithItsOwnLink)
{
    // Versions compare by number, so 9.10 beats 9.9. A link to a local file is dropped while its
    // version stays, hence "11 " with nothing after the space. A version counts only inside an
    // item, and not with nine parts. Broken XML at the end spoils the feed, even though 12 came
    // before it.
    const struct {
        const char *items, *expected;
    } cases[] = {
        {"<item><version>9.9</version><link>https://a/9</link></item>"
         "<item><link> https://a/10 </link><x:version>9.10</x:version></item>"
         "<item><version>9.4</version><link>https://a/4</link></item>",
            "9.10 https://a/10"},
        {"<item><enclosure url='https://a/file' any:version='10.0.1'/><link>http://a/</link></item>",
            "10.0.1 http://a/"},
        {"<item><version>11</version><link>file:///bin/sh</link></item>", "11 "},
        {"<item><version>11</version><link>/home/program.desktop</link></item>", "11 "},
        {"<item><title version='12'/><x:minimumSystemVersion>12</x:minimumSystemVersion></item>", "none"},
        {"<version>12</version><item><version>soon</version></item>", "none"},
        {"<item><version>12.1.1.1.1.1.1.1.1</version></item>", "none"},
        {"<item><version>12</version></item><item><version>13", "none"},
    };
    for (const auto &[items, expected] : cases) {
        const auto newest =
            newestRelease(QByteArray("<rss version='20'><channel>") + items + "</channel></rss>");
        EXPECT_EQ(newest ? (newest->version.toString() + ' ' + newest->link).toStdString() : "none", expected)
            << items;
    }
}

TEST(UpdateFeed, DeclaredEntitiesAreNotExpanded)
{
    const QByteArray feed = "<rss><item><version>12</version></item></rss>";
    EXPECT_TRUE(newestRelease("<!DOCTYPE rss>" + feed));
    // The entity is not even used; declaring it is enough to refuse the feed.
    EXPECT_FALSE(newestRelease("<!DOCTYPE rss [<!ENTITY many 'words'>]>" + feed));
}
