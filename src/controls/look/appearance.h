#pragma once

#include "controls/look/colorscheme.h"

#include <QIcon>
#include <QObject>
#include <QStringList>

// The colors of the program's windows. Widgets get them through the application's palette. Code that paints
// for itself must ask here each time and repaint after Notify::AppearanceChanged. Main thread only.
class KVAppearance : public QObject {
public:
    static KVAppearance &singleton();

    void prepareAppearancesList(); // finds the color schemes and selects the one to start with
    // The color schemes to choose from: ours, an empty name as a separator, and the user's own.
    QStringList localizedAppearanceNames() const;
    QString currentAppearanceLocalizedName() const { return m_currentName; }
    void newAppearanceSelected(); // uses the scheme named in the preference "interfaceStyleName"

    void setDarkModeAppearance();
    void setWhiteModeAppearance();
    // Switches to light or dark like the desktop, if people have turned that on.
    void systemAppearanceHasChanged();

    bool useDarkMode() const { return m_scheme.isDark; }
    bool isWhite() const { return !m_scheme.isDark; }

    QColor windowBackgroundColor() const { return m_scheme.windowBackgroundColor; } // background of lists
    QColor windowButtonBarBackgroundColor() const { return m_scheme.windowButtonBarBackgroundColor; }
    QColor textColor() const { return m_scheme.textColor; }
    QColor headerTextColor() const { return m_scheme.headerTextColor; }
    QColor labelColor() const { return m_scheme.labelColor; }
    QColor secondaryTextColor() const { return m_scheme.secondaryTextColor; }
    QColor sectionBackgroundColor() const { return m_scheme.sectionBackgroundColor; }
    QColor sectionHeaderBackgroundColor() const { return m_scheme.sectionHeaderBackgroundColor; }
    QColor secondaryBackgroundColor() const { return m_scheme.secondaryBackgroundColor; }
    QColor controlBackgroundColor() const { return m_scheme.controlBackgroundColor; }
    QColor controlSelectedBackgroundColor() const { return m_scheme.controlSelectedBackgroundColor; }
    QColor controlTrackingBackgroundColor() const { return m_scheme.controlTrackingBackgroundColor; }
    QColor controlinactiveBackgroundColor() const { return m_scheme.controlInactiveBackgroundColor; }
    QColor mouseOverBackgroundColor() const { return m_scheme.controlMouseOverBackgroundColor; }
    QColor buttonBorderColor() const { return m_scheme.buttonBorderColor; }
    QColor findPopupContentColor() const { return m_scheme.findPopupContentColor; }
    QColor alternatingRowColor() const { return m_scheme.alternatingRowColor; }
    QColor dividerColor() const { return m_scheme.dividerColor; }
    QColor selectedTextColor() const; // readable on controlSelectedBackgroundColor
    QColor iconColor() const;

    // These icons change automatically when the color scheme does.
    QIcon coloredImageNamed(const QString &name) const;
    QIcon plainFolder() const;

private:
    struct Scheme {
        QString name, path;
        int oldPrefsValue = -1;
    };

    KVAppearance();
    void addSchemes(const QString &folder);
    const Scheme *schemeNamed(const QString &name) const;
    const Scheme *schemeFor(int oldPrefsValue) const;
    const Scheme *startScheme() const;
    bool loadColorFile(const QString &path);
    void notifyAllWindows();

    QList<Scheme> m_schemes;
    QString m_currentName;
    ColorScheme m_scheme;
};
