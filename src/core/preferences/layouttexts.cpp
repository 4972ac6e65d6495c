/*
 * Turns layout tokens into display texts by splitting off a trailing "...", recognising the token
 * by its first characters and looking up the number behind it. Both translate functions try the
 * shared tokens first and then their own two-character prefixes. The dots go back on texts from
 * the numbered tables. Text that matches no token comes back without its dots, and so does a
 * number of zero.
 */
#include "core/preferences/layouttexts.h"

#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "core/text/texts.h"

#include <optional>

static constexpr quint32 dialogTexts = 1001;
static constexpr quint32 menuTexts = 1011;
static constexpr quint32 generalTexts = 1100;
static constexpr quint32 panelTexts = 1105;

// A layout text, without the "..." of commands that open a dialog.
struct LayoutText {
    // `text` is computed from `hadDots`, so `hadDots` must stay declared first: members are
    // initialized in declaration order.
    explicit LayoutText(const QString &layout)
        : hadDots(layout.endsWith("..."))
        , text(hadDots ? layout.chopped(3) : layout)
    {
    }
    // A found text that already ends in dots gets no second set.
    QString withDots(const QString &found) const
    {
        return hadDots && !found.endsWith("...") ? found + "..." : found;
    }

    bool hadDots;
    QString text;
};

static quint32 numberAfter(const QString &text, qsizetype start)
{
    return quint32(PMRStringGetIntValue(text.sliced(start)));
}

static QString textForKey(const QString &key) // `key` looks like "STR#1100:12"
{
    static const QString start = "STR#";
    // The caller has checked the "STR#" prefix, so a colon can't come before position 4. For
    // "STR#1100:12" it is at 8, which gives table 1100 and index 12. If the table has no such
    // text, the key itself is shown.
    const qsizetype colon = key.indexOf(':');
    if (colon < 0)
        return key;
    const quint32 table = key.sliced(start.size(), colon - start.size()).toUInt();
    const quint32 index = key.sliced(colon + 1).toUInt();
    return textExists(table, index) ? PMRStringGetFromTable(table, index) : key;
}

// Tokens with the same meaning in all layouts.
static std::optional<QString> commonToken(const LayoutText &layout)
{
    static const QString xmp = "#XMP#", xmpContact = "#XMP-Contact#";
    const QString &text = layout.text;
    if (text.startsWith("STR#"))
        return layout.withDots(textForKey(text));
    if (text.startsWith(xmp, Qt::CaseInsensitive))
        return XMPStringFromTable(numberAfter(text, xmp.size()));
    if (text.startsWith(xmpContact, Qt::CaseInsensitive))
        return XMPContactStringFromTable(numberAfter(text, xmpContact.size()));
    return {};
}

QString translateAString(const QString &text, quint32 table)
{
    const LayoutText layout(text);
    if (layout.text.size() <= 2)
        return layout.text;
    if (const auto common = commonToken(layout))
        return *common;
    // "##" looks in the caller's table, "!!" in the general one: with table 1011, "##12..." is
    // text 12 of 1011 plus dots.
    const bool ofTable = layout.text.startsWith("##");
    if (!ofTable && !layout.text.startsWith("!!"))
        return layout.text;
    const quint32 index = numberAfter(layout.text, 2);
    if (index == 0)
        return layout.text;
    return layout.withDots(PMRStringGetFromTable(ofTable ? table : generalTexts, index));
}

static quint32 tableOfToken(QStringView token)
{
    if (token == u"!#")
        return panelTexts;
    if (token == u"##")
        return generalTexts;
    if (token == u"+#")
        return dialogTexts;
    return token == u"++" ? menuTexts : 0;
}

QString translateADialogString(const QString &text)
{
    const LayoutText layout(text);
    if (layout.text.size() <= 2)
        return layout.text;
    if (const auto common = commonToken(layout))
        return *common;
    // Only one digit is read, so "**3" gives the name of extra field 3. The length check above
    // makes position 2 valid.
    if (layout.text.startsWith("**") && layout.text[2] >= u'0' && layout.text[2] <= u'9')
        return prefGetExtraFieldName(layout.text[2].unicode() - '0');
    const quint32 table = tableOfToken(QStringView(layout.text).first(2));
    const quint32 index = numberAfter(layout.text, 2);
    // Table 0 marks an unknown prefix, so ordinary words end here.
    if (table == 0 || index == 0)
        return layout.text;
    const QString found = PMRStringGetFromTable(table, index);
    // The text loses its colon if the token has one too: "##12:" with "Name:" gives "Name".
    if (layout.text.endsWith(':') && found.endsWith(':'))
        return found.chopped(1);
    return layout.withDots(found);
}
