/*
 * Puts a table of keyword edits through KeywordsAndPaths::change() and compares both resulting
 * lists with what the row expects. In a path, "|" separates the levels, and change() writes those
 * levels into the plain list as keywords of their own, so one edit can touch both lists. A row
 * gives the lists before, one change and the lists after. The lists are built anew for each row,
 * so rows don't depend on their order.
 */
#include "catalog/records/metadatachange.h"

#include <gtest/gtest.h>

TEST(MetadataChange, KeywordsKeepTheirPlacesAndNeverTakeOthersWithThem)
{
    // Skipping empty parts turns "" into a list without keywords instead of a list with one empty
    // keyword.
    const auto list = [](const char *text) { return QString(text).split(", ", Qt::SkipEmptyParts); };
    const struct {
        const char *plain, *paths; // before
        const char *remove, *add;
        // If true, the added keyword takes the place of the removed one: "first, second" becomes
        // "eins, second". A name that is there already isn't doubled: renaming a to c turns "a, b,
        // c" into "c, b".
        bool renames;
        // A plain keyword without a path gets its own entry as soon as a path is added: lake plus
        // lake|shore gives "lake, lake|shore".
        const char *plainAfter, *pathsAfter;
    } cases[] = {
        // people add a keyword below another one, and remove it again
        {"lake", "", "", "lake|shore", false, "lake, shore", "lake, lake|shore"},
        {"lake, shore", "lake, lake|shore", "lake|shore", "", false, "lake", "lake"},
        {"Places, Rome, lake", "Places|Rome", "", "lake|shore", false, "Places, Rome, lake, shore",
            "Places|Rome, lake, lake|shore"},
        {"lake, shore", "lake|shore", "", "lake", false, "lake, shore", "lake|shore, lake"},
        // they drag one onto another and back
        {"lake, mountain", "", "mountain", "lake|mountain", true, "lake, mountain", "lake, lake|mountain"},
        {"lake, mountain", "lake, lake|mountain", "lake|mountain", "mountain", true, "lake, mountain",
            "lake, mountain"},
        // another program has stored whole paths as plain keywords
        {"sea, Tools|Saw, Saw", "", "Tools|Saw", "", false, "sea, Saw", ""},
        {"Tools|Saw, sea", "", "Tools|Saw", "Zeug|Saw", true, "sea, Zeug, Saw", "Zeug|Saw, sea"},
        {"Tools|Saw, sea", "Tools|Saw, sea", "Tools|Saw", "", false, "sea", "sea"},
        {"Tools|Saw, sea", "Tools|Saw, sea", "Tools|Saw", "Zeug|Saw", true, "sea, Zeug, Saw",
            "Zeug|Saw, sea"},
        // new names
        {"first, second", "", "first", "eins", true, "eins, second", ""},
        {"Tools, Saw, sea", "Tools|Saw, sea", "Tools|Saw", "Zeug|Saw", true, "Zeug, Saw, sea",
            "Zeug|Saw, sea"},
        {"a, b, c", "", "a", "c", true, "c, b", ""},
        // another program has stored only the last levels as plain keywords
        {"Rome, sea", "Places|Italy|Rome, sea", "Places|Italy|Rome", "Places|Italy|Roma", true, "Roma, sea",
            "Places|Italy|Roma, sea"},
        {"Rome, sea", "Places|Italy|Rome, sea", "Places|Italy|Rome", "Places|Italia|Rome", true, "Rome, sea",
            "Places|Italia|Rome, sea"},
        {"Rome, sea", "Places|Italy|Rome, sea", "Places|Italy|Rome", "World|Places|Italy|Rome", true,
            "Rome, sea", "World|Places|Italy|Rome, sea"},
        {"Rome, sea", "Places|Italy|Rome, sea", "Places|Italy|Rome", "Cities|Rome", true, "Rome, sea",
            "Cities|Rome, sea"},
    };
    for (const auto &test : cases) {
        KeywordsAndPaths keywords = {list(test.plain), list(test.paths)};
        keywords.change(
            {.keywords = {.add = list(test.add), .remove = list(test.remove), .renames = test.renames}});
        const std::string name = std::string(test.plain) + " - " + test.remove + " + " + test.add;
        EXPECT_EQ(keywords.plain.join(", "), test.plainAfter) << name;
        EXPECT_EQ(keywords.paths.join(", "), test.pathsAfter) << name;
    }
}
