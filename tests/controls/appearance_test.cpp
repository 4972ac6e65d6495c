/*
 * Checks how color schemes are read from files, chosen, and applied to the palette, icons and
 * menus. Apart from the first test, which only decodes text, the tests share one KVAppearance and
 * its preferences. A scheme chosen in one test can thus still be in force in the next, so tests
 * that compare light and dark choose the scheme themselves. The icon tests judge colors by the
 * average that darkness calculates.
 */
#include "controls/commands/commandicons.h"
#include "controls/look/appearance.h"
#include "controls/look/controlsprefs.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/preferences.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QMenu>
#include <QPalette>
#include <gtest/gtest.h>

// The text color has four numbers and is accepted; the label color has only three, so that a test
// can see it refused. White icons and the old preference number are left out to show their
// defaults.
static const char scheme[] =
    "<TavrolindColorScheme><name><en>Forest</en><de>Wald</de></name><macOSDark>1</macOSDark>"
    "<textColor>0 0.5 0 1</textColor><labelColor>0.5 0.5 0.5</labelColor></TavrolindColorScheme>";

static void writeSchemes()
{
    const QString folder = tavLogAppSupportFolderPath() + "/Appearances";
    QDir().mkpath(folder + "/Folder.trAppearance");
    // Only the first of these may appear in the list: its ending counts in capitals too. The
    // folder made above, the hidden file and the other ending must be passed over.
    for (const char *name : {"Forest.TRAPPEARANCE", ".hidden.trAppearance", "notes.txt"}) {
        QFile file(folder + '/' + name);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(scheme);
    }
}

static void choose(const QString &name)
{
    // Stored first, because newAppearanceSelected gets no name and has to look it up.
    VXPrefsManager::singleton().setString(name, "interfaceStyleName");
    KVAppearance::singleton().newAppearanceSelected();
}

TEST(ColorScheme, ReadsFilesWrittenByPeople)
{
    const auto forest = ColorScheme::decode(scheme);
    ASSERT_TRUE(forest);
    EXPECT_TRUE(forest->isDark);
    EXPECT_FALSE(forest->hasWhiteIcons);
    EXPECT_EQ(forest->oldPrefsValue, -1);
    EXPECT_EQ(forest->textColor, QColor::fromRgbF(0, 0.5, 0));
    EXPECT_FALSE(forest->labelColor.isValid()) << "three numbers aren't a color";
    EXPECT_EQ(ColorScheme::nameFor(scheme, "de"), "Wald");
    // There is no French name in the file, so the English one is used.
    EXPECT_EQ(ColorScheme::nameFor(scheme, "fr"), "Forest");
    EXPECT_FALSE(ColorScheme::decode("<name>Forest</name>"));
}

// Offscreen there is no desktop to ask, and Qt's own palette is light.
TEST(Appearance, FollowsTheDesktopUntilPeopleChoose)
{
    writeSchemes();
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    preferences.setupDefaults();
    KVAppearance &appearance = KVAppearance::singleton();
    EXPECT_EQ(appearance.localizedAppearanceNames(), QStringList({"Dark", "Light", "", "Forest"}));
    EXPECT_EQ(appearance.currentAppearanceLocalizedName(), "Light");
    EXPECT_FALSE(Prefs::colorScheme.isStored());
    EXPECT_TRUE(appearance.isWhite());

    QObject watcher;
    int told = 0;
    Notifications::center().observe(Notify::AppearanceChanged, &watcher, [&] { ++told; });
    choose("Dark");
    EXPECT_EQ(told, 1);
    EXPECT_TRUE(appearance.useDarkMode());
    EXPECT_EQ(QApplication::palette().color(QPalette::Text), appearance.textColor());
    choose("no such scheme");
    // An unknown name leaves the scheme as it was, so nobody is told and the count stays at 1.
    EXPECT_EQ(told, 1);
    EXPECT_EQ(appearance.currentAppearanceLocalizedName(), "Dark");

    preferences.prefSetBOOL(true, "useSystemAppearance");
    appearance.systemAppearanceHasChanged();
    EXPECT_TRUE(appearance.isWhite());
    EXPECT_EQ(appearance.currentAppearanceLocalizedName(), "Dark") << "the choice itself is kept";
    // Later tests use the same preferences and would otherwise get the desktop's scheme instead of
    // the one they choose.
    preferences.prefSetBOOL(false, "useSystemAppearance");
}

TEST(Appearance, StartsWithTheChosenNameBeforeTheOlderNumber)
{
    VXPrefsManager::singleton().setupDefaults(); // nobody chose this default, 1
    UserDefaults &defaults = UserDefaults::standard();
    KVAppearance &appearance = KVAppearance::singleton();
    // A known name wins over the number: "Dark" with 1 starts dark. If the name is missing or
    // unknown, 0 means dark and 1 light. With neither, it starts light.
    static const struct {
        QVariant name, number;
        const char *starts;
    } cases[] = {
        {"Dark", 1, "Dark"},
        {{}, 0, "Dark"},
        {{}, 1, "Light"},
        {"no such scheme", 0, "Dark"},
        {{}, {}, "Light"},
    };
    for (const auto &test : cases) {
        defaults.set("interfaceStyleName", test.name);
        defaults.set("interfaceStyle", test.number);
        appearance.prepareAppearancesList();
        EXPECT_EQ(appearance.currentAppearanceLocalizedName(), test.starts);
    }
}

// Averages how dark the pixels are, weighted by their opacity, from 0 for white to 1 for black. An
// opaque black pixel and a half transparent white one give 1 / 1.5, about 0.67. An icon that draws
// nothing gives -1.
static double darkness(const QIcon &icon)
{
    const QImage image = icon.pixmap(32, 32).toImage();
    double sum = 0, weight = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QColor color = image.pixelColor(x, y);
            sum += (1 - color.lightnessF()) * color.alphaF();
            weight += color.alphaF();
        }
    }
    return weight > 0 ? sum / weight : -1;
}

TEST(Appearance, DrawsEveryIconInTheColorsOfTheScheme)
{
    const KVAppearance &appearance = KVAppearance::singleton();
    const QStringList files = QDir(":/icons").entryList();
    ASSERT_GT(files.size(), 10);
    // The last four characters are the file's ending. A result of -1 would mean that the icon is
    // missing or blank.
    for (const QString &file : files)
        EXPECT_GE(darkness(appearance.coloredImageNamed(file.chopped(4))), 0) << qPrintable(file);
    EXPECT_TRUE(appearance.coloredImageNamed("no such icon").isNull());
    EXPECT_FALSE(appearance.plainFolder().isNull());

    choose("Light");
    // Kept across the change of scheme on purpose: the same object must draw itself anew in light
    // colors.
    const QIcon gear = appearance.coloredImageNamed("gear");
    EXPECT_GT(darkness(gear), 0.6);
    choose("Dark");
    EXPECT_LT(darkness(gear), 0.4) << "even an icon that a button already has";

    choose("Light");
    const auto copyIcon = [](QIcon::Mode mode) { return iconOfCommand("copy").pixmap(16, mode); };
    EXPECT_GT(darkness(copyIcon(QIcon::Normal)), 0.6);
    EXPECT_LT(darkness(copyIcon(QIcon::Active)), 0.4) << "on the dark highlight of a menu";
}

TEST(Appearance, IconsAreSharpOnDenseScreensAndDrawnOnlyOnce)
{
    const QIcon gear = KVAppearance::singleton().coloredImageNamed("gear");
    const QPixmap drawn = gear.pixmap(QSize(16, 16), 2);
    EXPECT_EQ(drawn.size(), QSize(32, 32));
    EXPECT_EQ(drawn.deviceIndependentSize(), QSizeF(16, 16));
    // Equal keys mean the very same pixmap, not just one that looks alike, so the second request
    // drew nothing.
    EXPECT_EQ(drawn.cacheKey(), gear.pixmap(QSize(16, 16), 2).cacheKey());
}

TEST(Appearance, MenusTallerThanTheScreenScrollInsteadOfGrowingWider)
{
    KVAppearance::singleton();
    QMenu menu;
    for (int entry = 0; entry < 100; ++entry)
        menu.addAction(QString::number(entry));
    menu.popup({});
    // If the menu used a second column, the last entry would start further right than the first.
    EXPECT_EQ(menu.actionGeometry(menu.actions().last()).left(),
        menu.actionGeometry(menu.actions().first()).left());
}
