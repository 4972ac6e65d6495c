#pragma once

#include <QColor>
#include <QString>
#include <optional>

// A colour scheme, as people can write one: XML with the root element TavrolindColorScheme.
//   name             one element per language code, such as <en>; or plain text
//   oldPrefsValue    0: the one for dark desktops, 1: the one for light ones
//   macOSDark        1: dark
//   whiteIcons       1: icons are drawn light
//   plainFolderName  the icon of a plain folder; optional
//   every colour     red, green, blue and alpha from 0 to 1, "0.2 0.2 0.2 1"
struct ColorScheme {
    int oldPrefsValue = -1;
    bool isDark = true;
    bool hasWhiteIcons = true;
    QString plainFolderName;

    // Invalid when the file lacks them.
    QColor windowBackgroundColor, windowButtonBarBackgroundColor, textColor, headerTextColor, labelColor,
        secondaryTextColor, sectionBackgroundColor, sectionHeaderBackgroundColor, secondaryBackgroundColor,
        controlBackgroundColor, controlSelectedBackgroundColor, controlTrackingBackgroundColor,
        controlInactiveBackgroundColor, controlMouseOverBackgroundColor, buttonBorderColor,
        findPopupContentColor, alternatingRowColor, dividerColor;

    static std::optional<ColorScheme> decode(const QString &text); // empty: no colour scheme
    // Falls back to English, then to a name without a language; null when it is no colour scheme.
    static QString nameFor(const QString &text, const QString &languageCode);
};
