/*
 * Checks the small scanner that cuts elements and attributes out of text by searching for tags,
 * and the functions that write such text. Nothing is escaped or decoded: content may hold bare &
 * and < characters and comes back as written. Null stands for not found, empty for an element
 * without content.
 */
#include "core/formats/xmlscanning.h"
#include "core/text/textformats.h"

#include <QStringList>
#include <gtest/gtest.h>

TEST(SmallXml, FindsTheFirstElement)
{
    // Content that merely states a number of bytes of binary data counts as not found, and so does
    // an element in another case or without an end.
    const struct {
        QString text, expected;
    } cases[] = {
        {"<b>1</b><a>2</a><a>3</a>", "2"},
        {"<a x=\"1\">2</a>", "2"},
        {"<a>Tom & <b></a>", "Tom & <b>"},
        {"<a></a>", ""},
        {"<a>x<</a>", "x<"}, // the closing tag starts inside a partial match
        {"<a>Binary data 1234 bytes</a>", {}},
        {"<a>open", {}},
        {"</a><a>", {}},
        {"<A>2</A>", {}},
    };
    for (const auto &c : cases) {
        const QString found = PMRStringSimpleXMLParserFindData(c.text, "a");
        EXPECT_EQ(found, c.expected) << qPrintable(c.text);
        // QString finds null and empty equal, so the difference needs its own check.
        EXPECT_EQ(found.isNull(), c.expected.isNull()) << qPrintable(c.text);
    }
}

TEST(SmallXml, ReadsBackItsOwnOutput)
{
    QString text;
    PMRStringAppendXMLTag(text, "R&B <live>", "name");
    PMRStringAppendXMLTag(text, QString(), "none");
    // The largest value, 2^64 - 1, would not fit a signed number.
    PMRStringAppendXMLTagUInt64(text, ~quint64(0), "size");
    EXPECT_EQ(text, "<name>R&B <live></name>\n<none></none>\n<size>18446744073709551615</size>\n");
    EXPECT_EQ(PMRStringSimpleXMLParserFindData(text, "name"), "R&B <live>");

    text.clear();
    appendXMLTag(text, "name", "R&B");
    appendXMLTag(text, "none", QString());
    appendXMLTagWithBOOL(text, "flag", true);
    EXPECT_EQ(text, "\t<name>R&B</name>\n\t<none></none>\n\t<flag>YES</flag>\n");
    EXPECT_TRUE(XMLTagContentBOOL(text, "flag"));
}

TEST(SmallXml, FindsAttributesAndLaterElements)
{
    const QString text = "<Lens modelName=\"50 mm\" x=\"\"/><m>1</m><M>2</M><m>3";
    EXPECT_EQ(PMRStringSimpleXMLParserFindTag(text, "<Lens modelName="), "50 mm");
    EXPECT_TRUE(PMRStringSimpleXMLParserFindTag("<Lens modelName=", "<Lens modelName=").isNull());
    // Elements count from 1, and here case is ignored, so the capital M is the second. The third
    // has no end and is not found.
    EXPECT_EQ(PMRStringSimpleXMLParserFindNthData(text, "m", 2), "2");
    EXPECT_TRUE(PMRStringSimpleXMLParserFindNthData(text, "m", 0).isNull());
    EXPECT_TRUE(PMRStringSimpleXMLParserFindNthData(text, "m", 3).isNull());
    QStringList all;
    PMRStringSimpleXMLParserForEachItem(text, "m", [&](const QString &content) { all += content; });
    EXPECT_EQ(all, QStringList({"1", "2"}));
}

TEST(SmallXml, ChangesElementsInPlace)
{
    QString text = "-<m>1</m>-<m>2</m>-<m>1</m>-<m>3</m>";
    QStringList seen;
    // The callback gets the element with its tags, and returning true puts its version in place of
    // each identical element. Changing the first thus changes the third as well, which is then
    // visited in its new form. Clearing an element removes it.
    PMRStringSimpleXMLParserForEachItemCanModify(text, "m", [&](QString &element) {
        seen += element;
        if (element == "<m>1</m>")
            element = "<m>one</m>";
        else if (element == "<m>3</m>")
            element.clear();
        else
            return false;
        return true;
    });
    EXPECT_EQ(text, "-<m>one</m>-<m>2</m>-<m>one</m>-");
    EXPECT_EQ(seen, QStringList({"<m>1</m>", "<m>2</m>", "<m>one</m>", "<m>3</m>"}));
}
