/*
 * Stores texts as fields of a flexible store or as items of a small buffer, and reads them back as
 * UTF-8 or MacRoman. The cases show where null and empty differ, what happens to characters that
 * an encoding can't hold, and that a length limit gives way to the nearest whole character before
 * it.
 */
#include "core/base/results.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"

#include <gtest/gtest.h>

using namespace Qt::Literals::StringLiterals;

static constexpr quint32 item = 7, field = 1;

// Each test starts with an empty store. Tests that need bytes no text function would write put
// them in directly with setBytes().
class StringFields : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(memNewFlexDynArray(store, 0), Result::Ok); }
    void setBytes(QByteArrayView bytes)
    {
        ASSERT_EQ(memChangeFlexData(store, item, field, bytes.size(), bytes.data()), Result::Ok);
    }

    flexDynArray store;
};

TEST_F(StringFields, AnEmptyFieldIsNotAMissingOne)
{
    EXPECT_TRUE(PMRStringFromFlexItem(store, item, field, true).isNull());
    for (const QString &text : {QString(""), QString()}) {
        EXPECT_EQ(dbSetFlexDynItemUTF8FromCFString(store, item, field, text), Result::Ok);
        for (const bool utf8 : {true, false}) {
            EXPECT_EQ(PMRStringFromFlexItem(store, item, field, utf8), "");
            // A null string also equals "", so just this check tells an empty field from a missing
            // one.
            EXPECT_FALSE(PMRStringFromFlexItem(store, item, field, utf8).isNull());
        }
        EXPECT_FALSE(UTF8FlexDynItem(store, item, field).isNull());
    }
}

TEST_F(StringFields, OldCatalogsContainMacRoman)
{
    EXPECT_EQ(PMRStringStoreInFlexItem(u"caf\u00E9"_s, store, item, field, false), Result::Ok);
    // MacRoman has no such letter, so the text is refused and the field keeps its old value.
    EXPECT_EQ(PMRStringStoreInFlexItem(u"\u0141"_s, store, item, field, false), Result::BadParameter);
    // Reports success but leaves the field alone, as the next line shows;
    // dbSetFlexDynItemUTF8FromCFString() does store an empty text.
    EXPECT_EQ(PMRStringStoreInFlexItem("", store, item, field, false), Result::Ok);
    EXPECT_EQ(MacRomanFlexDynItem(store, item, field), u"caf\u00E9"_s);
    // The single MacRoman byte for the accented letter isn't valid UTF-8. This function then falls
    // back to MacRoman, while UTF8FlexDynItem() gives null.
    EXPECT_EQ(PMRStringFromFlexItem(store, item, field, true), u"caf\u00E9"_s);
    EXPECT_TRUE(UTF8FlexDynItem(store, item, field).isNull());
    EXPECT_EQ(PMRStringStoreInFlexItem(u"\u0141"_s, store, item, field, true), Result::Ok);
    EXPECT_EQ(UTF8FlexDynItem(store, item, field), u"\u0141"_s);
}

TEST_F(StringFields, ALimitNeverSplitsACharacter)
{
    // Six bytes: a limit of 5 falls into the second accented letter, so the text ends after 4.
    setBytes("ab\xC3\xA9\xC3\xA9");
    EXPECT_EQ(PMRStringFromFlexItemMaxLength(store, item, field, true, 5), u"ab\u00E9"_s);
    EXPECT_EQ(PMRStringFromFlexItemMaxLength(store, item, field, true, 100), u"ab\u00E9\u00E9"_s);
    EXPECT_EQ(PMRStringFromFlexItemMaxLength(store, item, field, false, 2), "ab");
    EXPECT_FALSE(PMRStringFromFlexItemMaxLength(store, item, field, true, 0).isNull());
}

TEST_F(StringFields, HalfACharacterDoesNotLoseTheText)
{
    // The character takes two UTF-16 units. The first one alone has no UTF-8 form and is stored as
    // a question mark.
    const QString cut = "name " + QString(u"\U0001F34E"_s).left(1);
    EXPECT_EQ(FlexDynItemUTF8FromCFString(store, item, field, cut), Result::Ok);
    EXPECT_EQ(UTF8FlexDynItem(store, item, field), "name ?");
}

TEST(SmallBufferTexts, AreReplacedRemovedAndCutAtACharacter)
{
    miniFlexDynArray buffer;
    EXPECT_EQ(PMRStringStoreInMiniFDA(QString(), buffer, 4), 1);
    EXPECT_EQ(PMRStringStoreInMiniFDA("old", buffer, 4), 0);
    EXPECT_EQ(PMRStringStoreInMiniFDA("other", buffer, 5), 0);
    EXPECT_EQ(PMRStringStoreInMiniFDA("new", buffer, 4), 0);
    EXPECT_EQ(PMRStringFromMiniFDA(buffer, 4), "new");
    // An empty text removes the item, so reading it gives null. In the flexible store it can be a
    // value.
    EXPECT_EQ(PMRStringStoreInMiniFDA("", buffer, 4), 0);
    EXPECT_TRUE(PMRStringFromMiniFDA(buffer, 4).isNull());
    const QString accents(40000, QChar(0xE9)); // two bytes each
    // The text needs 80000 bytes. It is cut to 32767 characters, which are 65534 bytes; one more
    // would exceed what 16 bits can count.
    EXPECT_EQ(PMRStringStoreInMiniFDA(accents, buffer, 4), 0);
    EXPECT_EQ(PMRStringFromMiniFDA(buffer, 4), accents.left(32767));
    EXPECT_EQ(PMRStringFromMiniFDA(buffer, 5), "other");
}
