/*
 * Checks the web addresses made from a tag and, for Mastodon, from the server in the preferences.
 */
#include "controls/commands/socialtags.h"

#include <gtest/gtest.h>

TEST(SocialTags, AreSafeInAddresses)
{
    // The leading # and white space go, and characters with a meaning in addresses are escaped:
    // "%" becomes "%25" and "/" becomes "%2F".
    const std::pair<const char *, const char *> tags[] = {
        {"#two words\n", "twowords"}, {"50%/a?b", "50%25%2Fa%3Fb"}};
    for (const auto &[tag, inAddress] : tags)
        EXPECT_EQ(TavSocMedConnector::pageOnPixelfed(tag),
            QString("https://pixelfed.social/discover/tags/") + inAddress);
    EXPECT_TRUE(TavSocMedConnector::pageOnPixelfed(" # ").isNull());

    // An empty server or one without https falls back to mastodon.social, and a final slash isn't
    // doubled.
    const std::pair<const char *, const char *> servers[] = {{"", "https://mastodon.social/tags/a"},
        {"http://b.example", "https://mastodon.social/tags/a"},
        {"https://b.example/", "https://b.example/tags/a"}};
    for (const auto &[server, page] : servers) {
        Prefs::mastodonAddress.set(server);
        EXPECT_EQ(TavSocMedConnector::pageOnMastodon("a"), page) << server;
    }
    Prefs::mastodonAddress.reset();
}
