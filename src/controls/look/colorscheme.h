#pragma once

#include <QColor>
#include <QString>
#include <optional>

// A color scheme. People can write their own, as XML with the root element TavrolindColorScheme:
//   name             one element per language code, such as <en>; or plain text
//   oldPrefsValue    0: the one for dark desktops, 1: the one for light ones
//   macOSDark        1: dark
//   whiteIcons       1: icons are drawn light
//   plainFolderName  the icon of a plain folder; optional
//   every color      red, green, blue and alpha from 0 to 1, "0.2 0.2 0.2 1"
struct ColorScheme {
    int oldPrefsValue = -1;
    bool isDark = true;
    bool hasWhiteIcons = true;
    QString plainFolderName;

    // Invalid if the file doesn't define them.
    QColor windowBackgroundColor, windowButtonBarBackgroundColor, textColor, headerTextColor, labelColor,
        secondaryTextColor, sectionBackgroundColor, sectionHeaderBackgroundColor, secondaryBackgroundColor,
        controlBackgroundColor, controlSelectedBackgroundColor, controlTrackingBackgroundColor,
        controlInactiveBackgroundColor, controlMouseOverBackgroundColor, buttonBorderColor,
        findPopupContentColor, alternatingRowColor, dividerColor;

    static std::optional<ColorScheme> decode(const QString &text); // empty if it isn't a color scheme
    // Returns the name in this language, or else in English, or a name without a language. Null if it isn't a
    // color scheme.
    static QString nameFor(const QString &text, const QString &languageCode);
};
