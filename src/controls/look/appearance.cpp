/*
 * Keeps the list of color schemes and the colors in use, and turns these into the application's
 * palette. At the start, the schemes are read from the resources and from people's own folder, and
 * startScheme picks one. Later changes of the setting or the desktop go through loadColorFile,
 * which reads the file again and replaces m_scheme and the palette; its callers then post the
 * notification. The desktop's own palette has to be looked at before the first scheme replaces it.
 */
#include "controls/look/appearance.h"

#include "controls/look/controlsprefs.h"
#include "controls/look/schemestyle.h"
#include "controls/look/tintedicon.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/userlocale.h"
#include "platform/desktop/darkmode.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QPalette>

static constexpr int darkPrefsValue = 0, lightPrefsValue = 1;
static constexpr QColor lightIcons(232, 234, 237), darkIcons(60, 64, 70);
static constexpr float disabledOpacity = 0.45F;

static double lightness(const QColor &color) // weighted by how bright the eye sees the three colors
{
    // The weights add up to 1, so the result runs from 0 for black to 1 for white. Pure green
    // gives 0.587 and pure blue 0.114.
    return 0.299 * color.redF() + 0.587 * color.greenF() + 0.114 * color.blueF();
}

static bool isDesktopDark()
{
    // Fixed by the first call and used if the platform can't tell. Once a scheme is loaded,
    // QPalette() would describe the scheme and not the desktop.
    static const bool beganDark = lightness(QPalette().color(QPalette::Window)) < 0.5;
    return platform::desktopIsDark().value_or(beganDark);
}

KVAppearance &KVAppearance::singleton()
{
    // Not deleted, so that code that runs while the program ends can still use it.
    static auto *appearance = new KVAppearance;
    return *appearance;
}

KVAppearance::KVAppearance()
{
    isDesktopDark(); // called now, while the palette is still that of the desktop
    useSchemeStyle();
    prepareAppearancesList();
    // Comes after the list is filled, since it looks for its scheme there. If people follow the
    // desktop, this replaces the scheme that was just loaded.
    systemAppearanceHasChanged();
    platform::watchDesktopIsDark(this, [this] { systemAppearanceHasChanged(); });
}

static QString readScheme(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

void KVAppearance::addSchemes(const QString &folder)
{
    // Turns a name such as "de_DE" into "de".
    const QString language = userLocale().name().section('_', 0, 0);
    const QStringList files =
        QDir(folder).entryList({"*.trAppearance"}, QDir::Files, QDir::Name | QDir::IgnoreCase);
    for (const QString &file : files) {
        const QString path = folder + '/' + file;
        const QString text = readScheme(path);
        const auto scheme = ColorScheme::decode(text);
        // Just the name, path and number are kept. The colors are decoded again when the scheme is
        // loaded.
        if (scheme)
            m_schemes.append({ColorScheme::nameFor(text, language), path, scheme->oldPrefsValue});
        else
            TavLog(
                "localizedNameFromTemplateFile invalid Scheme for " + path + "  language code: " + language);
    }
}

void KVAppearance::prepareAppearancesList()
{
    m_schemes.clear();
    addSchemes(":/appearances");
    const QString folder = tavLogAppSupportFolderPath() + "/Appearances";
    QDir().mkpath(folder);
    const qsizetype ours = m_schemes.size();
    addSchemes(folder);
    // An empty entry divides the two groups if people have schemes of their own. With 4 of ours
    // and 2 of theirs, it is at 4 and theirs are at 5 and 6. The searches by name and by number
    // skip it.
    if (m_schemes.size() > ours)
        m_schemes.insert(ours, Scheme());
    const Scheme *start = startScheme();
    if (!start || !loadColorFile(start->path))
        return;
    // Not stored, so that every start follows the desktop until people choose a scheme.
    m_currentName = start->name;
}

const KVAppearance::Scheme *KVAppearance::startScheme() const
{
    if (const Scheme *named = schemeNamed(Prefs::colorScheme.get()))
        return named;
    // The older setting. Only a stored value is people's own choice.
    if (Prefs::colorSchemeNumber.isStored()) {
        if (const Scheme *numbered = schemeFor(Prefs::colorSchemeNumber.get()))
            return numbered;
    }
    const Scheme *ofDesktop = schemeFor(isDesktopDark() ? darkPrefsValue : lightPrefsValue);
    // If no scheme fits the desktop, the first one is used. The result is null if the list is
    // empty, and it points into m_schemes, so it is valid until that list changes.
    return ofDesktop || m_schemes.isEmpty() ? ofDesktop : &m_schemes.first();
}

const KVAppearance::Scheme *KVAppearance::schemeNamed(const QString &name) const
{
    for (const Scheme &scheme : m_schemes) {
        // An empty name finds nothing; otherwise it would match the dividing entry. If two schemes
        // share a name, the first wins, so ours go before those in people's folder.
        if (!name.isEmpty() && scheme.name == name)
            return &scheme;
    }
    return nullptr;
}

const KVAppearance::Scheme *KVAppearance::schemeFor(int oldPrefsValue) const
{
    for (const Scheme &scheme : m_schemes) {
        // The dividing entry has no path and is passed over, whatever its number is.
        if (!scheme.path.isEmpty() && scheme.oldPrefsValue == oldPrefsValue)
            return &scheme;
    }
    return nullptr;
}

QStringList KVAppearance::localizedAppearanceNames() const
{
    QStringList names;
    for (const Scheme &scheme : m_schemes)
        names.append(scheme.name);
    return names;
}

void KVAppearance::newAppearanceSelected()
{
    const QString name = Prefs::colorScheme.get();
    const Scheme *scheme = schemeNamed(name);
    if (!scheme) {
        TavLog("newAppearanceSelected NSNotFound " + name + " in " + localizedAppearanceNames().join(", "));
        QApplication::beep();
        return;
    }
    // If loading fails, the name and colors in use stay as they were, and loadColorFile has
    // already logged it and beeped.
    if (!loadColorFile(scheme->path))
        return;
    m_currentName = name;
    notifyAllWindows();
}

void KVAppearance::setDarkModeAppearance()
{
    const Scheme *scheme = schemeFor(darkPrefsValue);
    if (scheme && loadColorFile(scheme->path))
        notifyAllWindows();
}

void KVAppearance::setWhiteModeAppearance()
{
    const Scheme *scheme = schemeFor(lightPrefsValue);
    if (scheme && loadColorFile(scheme->path))
        notifyAllWindows();
}

void KVAppearance::systemAppearanceHasChanged()
{
    if (!Prefs::useSystemAppearance.get())
        return;
    if (isDesktopDark())
        setDarkModeAppearance();
    else
        setWhiteModeAppearance();
}

void KVAppearance::notifyAllWindows()
{
    Notifications::center().post(Notify::AppearanceChanged);
}

static QPalette paletteOf(const KVAppearance &colors)
{
    const QColor window = colors.windowButtonBarBackgroundColor();
    // Qt derives the remaining roles from these two colors. The list below then replaces those for
    // which the scheme has a color.
    QPalette palette(colors.controlBackgroundColor(), window);
    // The background of selected text is too dark for text on a dark window.
    const QColor selected = colors.controlSelectedBackgroundColor();
    const QColor linkColor = window.lightnessF() < 0.5 ? selected.lighter(150) : selected;
    const struct {
        QPalette::ColorRole role;
        QColor color;
    } roles[] = {
        {QPalette::WindowText, colors.textColor()},
        {QPalette::Text, colors.textColor()},
        {QPalette::ButtonText, colors.textColor()},
        {QPalette::PlaceholderText, colors.secondaryTextColor()},
        {QPalette::Base, colors.windowBackgroundColor()},
        {QPalette::AlternateBase, colors.alternatingRowColor()},
        {QPalette::ToolTipBase, colors.findPopupContentColor()},
        {QPalette::ToolTipText, colors.textColor()},
        {QPalette::Highlight, colors.controlSelectedBackgroundColor()},
        {QPalette::HighlightedText, colors.selectedTextColor()},
        {QPalette::Link, linkColor},
    };
    for (const auto &[role, color] : roles) {
        // An invalid color leaves the derived one in place.
        if (color.isValid())
            palette.setColor(role, color);
    }
    // Has to follow the loop above, because setColor without a group sets the disabled color as
    // well and would undo the fading.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        QColor faded = palette.color(role);
        faded.setAlphaF(disabledOpacity);
        palette.setColor(QPalette::Disabled, role, faded);
    }
    return palette;
}

bool KVAppearance::loadColorFile(const QString &path)
{
    const auto scheme = ColorScheme::decode(readScheme(path));
    if (!scheme) {
        TavLog("loadColorFile invalid Scheme for " + path);
        QApplication::beep();
        return false;
    }
    // Reached after successful decoding, so a broken file changes nothing. paletteOf reads
    // m_scheme through the object, so this comes before the palette. It gets *this because
    // singleton() can't be called while the constructor is still running.
    m_scheme = *scheme;
    QApplication::setPalette(paletteOf(*this));
    return true;
}

QColor KVAppearance::selectedTextColor() const
{
    // A pure blue background has a lightness of 0.114 and gets white text; pure yellow has 0.886
    // and gets black.
    return lightness(controlSelectedBackgroundColor()) < 0.6 ? Qt::white : Qt::black;
}

QColor KVAppearance::iconColor() const
{
    return m_scheme.hasWhiteIcons ? lightIcons : darkIcons;
}

QIcon KVAppearance::coloredImageNamed(const QString &name) const
{
    return tintedIcon(name);
}

QIcon KVAppearance::plainFolder() const
{
    // A scheme may name a folder icon that can't be found, and then the standard one is used.
    const QIcon icon = tintedIcon(m_scheme.plainFolderName);
    return icon.isNull() ? tintedIcon("plainFolder") : icon;
}
