/*
 * Checks how tokens such as (Tavrolind:Total) in a page are replaced by values, and how an index
 * page is split into the part that repeats for each item and the page around it. The callback
 * passed to filled gets the bare token and returns its value, so the tests can observe both the
 * resulting text and the order of the requests. After a split, the list and the page are filled
 * separately.
 */
#include "export/gallery/templatetext.h"

#include <QStringList>
#include <gtest/gtest.h>

static std::string filled(const QString &text)
{
    return TemplateText(text).filled([](const QString &token) { return '<' + token + '>'; }).toStdString();
}

TEST(TemplateText, ReplacesTokensWithValues)
{
    // The prefix matches in any case, and even an empty token is asked for. Without its closing
    // bracket a token stays as plain text.
    EXPECT_EQ(filled("a (Tavrolind:Total) b (IVIEW:Date)(tavrolind:)"), "a <Total> b <Date><>");
    EXPECT_EQ(filled("no (Tavrolind:end"), "no (Tavrolind:end");
    const TemplateText comment = QString("(Tavrolind:Comment)");
    // A value that looks like a token must not be replaced in turn, since names and comments can
    // contain such text.
    EXPECT_EQ(comment.filled([](const QString &) { return "(Tavrolind:Total)"; }), "(Tavrolind:Total)");
}

TEST(TemplateText, EscapesValuesInScripts)
{
    const QString page =
        "(Tavrolind:A)<script>a='(Tavrolind:A)'</script><p onclick=\"b('(iView:A)')\">(Tavrolind:A)"
        "<a href='javascript:c(\"(Tavrolind:A)\")' title='(Tavrolind:A)'>";
    const QString value = "\\\n&#39;%27";
    const auto valueOf = [&](const QString &) { return value; };
    const QString inString = "\\u005c\\u000a\\u0026#39;\\u002527";
    EXPECT_EQ(TemplateText(page).filled(valueOf),
        value + "<script>a='" + inString + "'</script><p onclick=\"b('" + inString + "')\">" + value
            + "<a href='javascript:c(\"" + inString + "\")' title='" + value + "'>");

    // The list starts in the middle of a script and must still escape for one, though its own text
    // has no script tag. The finished items are then put into the page unchanged; escaping them
    // twice would spoil them.
    const auto index =
        IndexTemplate::of("<script>x=[(Tavrolind:IndexStart)'(Tavrolind:A)',(iView:IndexEnd)]</script>");
    ASSERT_TRUE(index);
    EXPECT_EQ(index->list.filled(valueOf), '\'' + inString + "',");
    EXPECT_TRUE(
        index->page.filled([](const QString &token) { return token == IndexTemplate::items ? "'a&b'" : ""; })
            .contains("'a&b'"));
}

TEST(TemplateText, LooksForTheOlderTokenFirst)
{
    QStringList asked;
    // All iView tokens are asked for in the order of the text, then all Tavrolind ones.
    TemplateText("(Tavrolind:A)(iView:B)(Tavrolind:C)(iView:D)").filled([&](const QString &token) {
        asked << token;
        return QString();
    });
    EXPECT_EQ(asked.join(' '), "B D A C");
}

TEST(TemplateText, ReadsNumbers)
{
    // The iView number wins although it comes second, so the result is 180 and not 1.
    EXPECT_EQ(numberInTemplate("(Tavrolind:InThumbSize 1)(iView:inthumbsize   180)", "InThumbSize"), 180);
    EXPECT_EQ(numberInTemplate("(Tavrolind:InMediaWidth 640)", "InThumbSize"), std::nullopt);
    EXPECT_EQ(numberInTemplate("(Tavrolind:InThumbSize 180", "InThumbSize"), std::nullopt);
}

// The page, with "#" for each cell of the template and "*" where the items go.
static QString outline(const QString &page)
{
    const auto index = IndexTemplate::of(page);
    if (!index)
        return "none";
    return index->page.filled([&](const QString &token) -> QString {
        if (token == IndexTemplate::items)
            return index->cells.empty() ? "*" : QString(qsizetype(index->cells.size()), '#');
        // "+" shows where a second index was; other tokens vanish.
        return token == IndexTemplate::furtherItems ? "+" : "";
    });
}

TEST(IndexTemplate, FindsTheRepeatedPart)
{
    // In a plain table the row tags go away with the cells, but with row markers only the part
    // between them does, so <tr> stays. Of nested tables the inner one counts, and a table without
    // cells is passed over.
    const struct {
        const char *page, *outline;
    } cases[] = {
        {"<table>\n<tr><TD>a</TD></tr></table>!", "<table>\n#</table>!"},
        {"<table><tr><td>a</td><td>b</td></tr></table>", "<table>##</table>"},
        {"<table><td><table border=0><td>a</td></table></td></table>",
            "<table><td><table border=0>#</table></td></table>"},
        {"<table><tr>(Tavrolind:IndexRowStart)<td>a</td>(iView:IndexRowEnd)<td>last</td></table>",
            "<table><tr>#<td>last</td></table>"},
        {"<ul>(iView:IndexStart)<li>(iView:IndexEnd)</ul>", "<ul>*</ul>"},
        {"(Tavrolind:IndexStart)a(Tavrolind:IndexEnd) (Tavrolind:IndexStart)b(Tavrolind:IndexEnd)", "* +"},
        {"<table></table>(Tavrolind:IndexStart)a(Tavrolind:IndexEnd)", "<table></table>*"},
        {"(Tavrolind:IndexStart)a", "none"},
        {"<table><td>a", "none"},
        {"plain", "none"},
    };
    for (const auto &each : cases)
        EXPECT_EQ(outline(each.page).toStdString(), each.outline) << each.page;
}
