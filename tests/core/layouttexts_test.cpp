/*
 * Checks how tokens in layout texts are replaced by entries of the string tables, and when the
 * unit for sizes is chosen. One table of cases goes through both translating functions, since some
 * tokens are understood by only one of them. The test of sizes changes a shared preference and
 * reads it in again by hand.
 */
#include "core/preferences/layouttexts.h"
#include "core/preferences/preferences.h"
#include "core/preferences/textsetup.h"
#include "core/text/textformats.h"
#include "core/text/texts.h"

#include <gtest/gtest.h>

TEST(LayoutTexts, TokensBecomeTexts)
{
    constexpr quint32 tabTexts = 1008;
    const QString name = StringFromTable(1100, 12);
    // The second column is for translateAString with table 1100, the third for
    // translateADialogString. A token with a missing or unreadable number comes back unchanged,
    // while plain text such as "Open..." still loses its dots.
    const struct {
        QString layout, translated, inDialog;
    } cases[] = {
        {"##12...", name + "...", name + "..."},
        {"##12:", name, name},
        {"##43...", "Locate Folder...", "Locate Folder..."}, // the text already ends with dots
        {"##0", "##0", "##0"},
        {"##abc", "##abc", "##abc"},
        {"##:", "##:", "##:"},
        {"#12", "#12", "#12"},
        {"ab...", "ab", "ab"},
        {"Open...", "Open", "Open"},
        {"STR#1100:12", name, name},
        {"STR#1100:99999", "STR#1100:99999", "STR#1100:99999"},
        {"STR#", "STR#", "STR#"},
        {"#xmp#12...", "XMP " + name, "XMP " + name},
        {"#XMP-Contact#12", XMPContactStringFromTable(12), XMPContactStringFromTable(12)},
        {"!!12", name, "!!12"},
        {"!#8", "!#8", StringFromTable(1105, 8)},
        {"++55", "++55", StringFromTable(1011, 55)},
        {"**3", "**3", prefGetExtraFieldName(3)},
        {"**x", "**x", "**x"},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(translateAString(c.layout, 1100), c.translated) << qPrintable(c.layout);
        EXPECT_EQ(translateADialogString(c.layout), c.inDialog) << qPrintable(c.layout);
    }
    // The number of the table matters for "##" tokens: the same "##1" is looked up in 1008 here
    // instead of 1100.
    EXPECT_EQ(translateAString("##1", tabTexts), StringFromTable(tabTexts, 1));
    // If both the text and the layout end with a colon, the label has none.
    EXPECT_EQ(translateADialogString("##2219:"), StringFromTable(1100, 2219).chopped(1));
}

TEST(LayoutTexts, TheUnitOfSizesIsReadOnlyAtStart)
{
    auto &preferences = VXPrefsManager::singleton();
    // Setting the preference alone changes nothing, so 1024 still ends with "KB" until
    // pmrStringInitString reads it.
    preferences.prefSetBOOL(false, "KiloIs1000");
    EXPECT_TRUE(PMRStringMakeSizeString(1024).endsWith("KB"));
    pmrStringInitString();
    EXPECT_EQ(PMRStringMakeSizeString(1024), "1.0 KiB");
    preferences.prefSetBOOL(true, "KiloIs1000");
    pmrStringInitString();
    EXPECT_EQ(PMRStringMakeSizeString(1000), "1.0 KB");
}
