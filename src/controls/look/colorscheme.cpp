/*
 * Turns the XML text of a color scheme into a ColorScheme, or finds just its name for a language.
 * Both ways start by looking up the content of the root element, and a null result there is what
 * makes them give up on a text. Faulty details don't: decode() logs a color that it can't read,
 * leaves it invalid and goes on with the others.
 */
#include "controls/look/colorscheme.h"

#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"

#include <QStringList>

// Pairs each element name with the member that receives its color, so that decode() can fill them
// all in one loop. A new color needs a member in ColorScheme and a row here, or it stays invalid.
static constexpr struct {
    const char *element;
    QColor ColorScheme::*color;
} colors[] = {
    {"windowBackgroundColor", &ColorScheme::windowBackgroundColor},
    {"windowButtonBarBackgroundColor", &ColorScheme::windowButtonBarBackgroundColor},
    {"textColor", &ColorScheme::textColor},
    {"headerTextColor", &ColorScheme::headerTextColor},
    {"labelColor", &ColorScheme::labelColor},
    {"secondaryTextColor", &ColorScheme::secondaryTextColor},
    {"sectionBackgroundColor", &ColorScheme::sectionBackgroundColor},
    {"sectionHeaderBackgroundColor", &ColorScheme::sectionHeaderBackgroundColor},
    {"secondaryBackgroundColor", &ColorScheme::secondaryBackgroundColor},
    {"controlBackgroundColor", &ColorScheme::controlBackgroundColor},
    {"controlSelectedBackgroundColor", &ColorScheme::controlSelectedBackgroundColor},
    {"controlTrackingBackgroundColor", &ColorScheme::controlTrackingBackgroundColor},
    {"controlInactiveBackgroundColor", &ColorScheme::controlInactiveBackgroundColor},
    {"controlMouseOverBackgroundColor", &ColorScheme::controlMouseOverBackgroundColor},
    {"buttonBorderColor", &ColorScheme::buttonBorderColor},
    {"findPopupContentColor", &ColorScheme::findPopupContentColor},
    {"alternatingRowColor", &ColorScheme::alternatingRowColor},
    {"dividerColor", &ColorScheme::dividerColor},
};

static QString contentOfScheme(const QString &text)
{
    return PMRStringSimpleXMLParserFindData(text, "TavrolindColorScheme");
}

// An empty optional is unequal to 1, so text without a number means off, although isDark and
// hasWhiteIcons start as true in the struct.
static bool isOn(const QString &content, const QString &tag)
{
    return leadingNumber(PMRStringSimpleXMLParserFindData(content, tag)) == 1;
}

static QColor colorFromText(const QString &text)
{
    const QStringList parts = text.trimmed().split(' ');
    float values[4] = {};
    // The parts must be separated by single spaces. A double space yields an additional empty
    // part, so the count is five and the color is refused.
    bool isValid = parts.size() == int(std::size(values));
    for (int i = 0; isValid && i < parts.size(); ++i) {
        values[i] = parts[i].toFloat(&isValid);
        // toFloat() overwrites isValid, so the loop has to stop at the first bad part. NaN fails
        // the range test too.
        isValid = isValid && values[i] >= 0 && values[i] <= 1;
    }
    if (isValid)
        return QColor::fromRgbF(values[0], values[1], values[2], values[3]);
    TavLog("wrong RGB color data " + text);
    return {};
}

std::optional<ColorScheme> ColorScheme::decode(const QString &text)
{
    const QString content = contentOfScheme(text);
    if (content.isNull())
        return {};
    ColorScheme scheme;
    const QString oldValue = PMRStringSimpleXMLParserFindData(content, "oldPrefsValue");
    // Stays at -1 if there is no number, which matches neither 0 nor 1.
    scheme.oldPrefsValue = int(leadingNumber(oldValue).value_or(scheme.oldPrefsValue));
    scheme.isDark = isOn(content, "macOSDark");
    scheme.hasWhiteIcons = isOn(content, "whiteIcons");
    scheme.plainFolderName = PMRStringSimpleXMLParserFindData(content, "plainFolderName").trimmed();
    for (const auto &entry : colors)
        scheme.*entry.color = colorFromText(PMRStringSimpleXMLParserFindData(content, entry.element));
    return scheme;
}

QString ColorScheme::nameFor(const QString &text, const QString &languageCode)
{
    const QString content = contentOfScheme(text);
    if (content.isNull())
        return {};
    const QString names = PMRStringSimpleXMLParserFindData(content, "name");
    for (const QString &code : {languageCode, QString("en")}) {
        const QString name = PMRStringSimpleXMLParserFindData(names, code);
        if (!name.isEmpty())
            return name;
    }
    return names.trimmed();
}
