/*
 * Checks the text taken from documents at two levels: rtfText() gets RTF bytes directly, and
 * pmrThumbGetRTFContent() gets the path of a file in a temporary folder. The expected texts show
 * what is left out, such as deleted passages, and where lines end. Damaged, unreadable and missing
 * input must still give a short or empty text. Both functions take the length limit as their
 * second argument.
 */
#include "helper/documents/documenttext.h"
#include "helper/documents/rtftext.h"
#include "helper/documents/samples.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

TEST(RtfText, ContainsOnlyVisibleText)
{
    const struct {
        const char *rtf, *text;
    } cases[] = {
        {"{\\rtf1\\ansi Some {\\b bold\\b0  words}.\\par\nMore\\tab}", "Some bold words.\nMore\t"},
        {"{\\rtf1{\\fonttbl{\\f0 Times;}}{\\info{\\title T}}{\\*\\generator G;}{\\pict 00ff}text}", "text"},
        {"{\\rtf1{\\field{\\*\\fldinst HYPERLINK \"x\"}{\\fldrslt link}}}", "link"},
        {"{\\rtf1\\ansi\\ansicpg1252 \\'e4\\'80\\{\\}\\\\\\~\\emdash}", "ä€{}\\\u00A0—"},
        {"{\\rtf1\\ansicpg1251{\\fonttbl{\\f0\\fcharset0 A;}{\\f1\\fcharset128 B;}}\\'cf\\f1\\'82\\'a0}",
            "Пあ"},
        {"{\\rtf1\\mac \\'8a}", "ä"},
        {"{\\rtf1\\uc1\\u1078?\\u-10179 ?\\u-8704 ?{\\uc2\\u228 \\'61bc}}", "ж😀äc"},
        {"{\\rtf1\\bin3 }}}a\\bin99999 b", "a"},
        {"{\\rtf1 a}}}b{{{c\\", "abc"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(rtfText(c.rtf, 100), QString(c.text)) << c.rtf;
    EXPECT_EQ(rtfText("{\\rtf1 one\\par two}", 5), "one\nt");
}

TEST(RtfText, SurvivesDamagedBytes)
{
    const QByteArray sound =
        "{\\rtf1\\ansicpg932{\\fonttbl{\\f1\\fcharset128 B;}}\\uc2\\u228 ab\\f1\\'82\\'a0"
        "\\bin3 abc{\\*\\x y}\\par end}";
    Fuzzer fuzzer;
    // Damage can change the text in unpredictable ways, so just the limit is checked.
    while (fuzzer.goesOn())
        EXPECT_LE(rtfText(fuzzer.damaged(sound), 20).size(), 20);
}

namespace {
// The w:tab inside w:tabs defines a tab stop and must not become a tab in the text.
const QByteArray wordDocument = R"(<w:document xmlns:w="w" xmlns:mc="mc"><w:body>
  <w:p><w:pPr><w:tabs><w:tab/></w:tabs></w:pPr><w:r><w:t>One</w:t><w:tab/><w:t> &amp; two</w:t></w:r></w:p>
  <w:del><w:r><w:delText>gone</w:delText></w:r></w:del><mc:Fallback><w:t>again</w:t></mc:Fallback>
  <w:p><w:r><w:t>three</w:t></w:r></w:p></w:body></w:document>)";
const QByteArray openDocument = R"(<office:document-content xmlns:office="o" xmlns:text="t"><office:body>
  <office:text><text:tracked-changes><text:p>gone</text:p></text:tracked-changes>
  <text:h>One<text:tab/></text:h><text:p> &amp; <text:span>two</text:span><text:s/>three
  </text:p></office:text></office:body></office:document-content>)";
}

TEST(DocumentText, IsReadFromEveryFormat)
{
    const SampleFolder folder;
    // The cut after 250 bytes falls behind the first paragraph, whose text survives. The content
    // of d.doc needs an explicit length of 10 because it contains a zero byte.
    const struct {
        QString path;
        const char *text;
    } cases[] = {
        {folder.archive("a.docx", {{"a", ""}, {"word/document.xml", wordDocument}}), "One\t & two\nthree\n"},
        {folder.archive("a.odt", {{"content.xml", openDocument}}), "One\t\n & two three\n  \n"},
        {folder.save("old.doc", oldWordDocument("Old w\xF6rds\r")), "Old wörds\n"},
        {folder.save("a.doc", "{\\rtf1 by another name}"), "by another name"},
        {folder.save("b.doc", "<html><table><tr><td>A report</table></html>"), "A report"},
        {folder.save("c.doc", "Notes with \xE4"), "Notes with ä"},
        {folder.save("d.doc", QByteArray("\xDB\xA5-\0 older", 10)), ""},
        {folder.archive("damaged.docx", {{"word/document.xml", wordDocument.first(250)}}), "One\t & two\n"},
        {folder.archive("other.docx", {{"a", "b"}}), ""},
        {folder.save("empty.doc", ""), ""},
        {folder.path("missing.rtf"), ""},
    };
    for (const auto &c : cases)
        EXPECT_EQ(pmrThumbGetRTFContent(c.path, 256, nullptr), c.text) << qPrintable(c.path);
    // The emoji needs two UTF-16 units, but after the "a" there is room for one. It is dropped,
    // not split.
    EXPECT_EQ(
        pmrThumbGetRTFContent(folder.save("a.rtf", "{\\rtf1 a\\u-10179 ?\\u-8704 ?}"), 2, nullptr), "a");
}
