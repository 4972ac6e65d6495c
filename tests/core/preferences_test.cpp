/*
 * Checks the preferences from the typed getters up to the features built on them: labels, catalog
 * serial numbers and the log switch. The fixture's tests share one singleton, whose defaults are
 * set up again before each body runs. Values go in through a setter and come back through getters
 * that convert them, with or without a save in between. Color parsing is tested without the store.
 */
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"

#include <QSet>
#include <gtest/gtest.h>
#include <thread>

class Preferences : public testing::Test {
protected:
    void SetUp() override { prefs.setupDefaults(); }

    VXPrefsManager &prefs = VXPrefsManager::singleton();
};

TEST_F(Preferences, HaveTheSameValueBeforeAndAfterTheyAreWritten)
{
    // Each row holds a stored value and what the integer, double and boolean getters make of it.
    // Integers keep the low 32 bits, so 4294967295 reads as -1, and fractions are cut toward zero.
    // Truth doesn't follow the integer: -0.5 gives 0 but is true, and so is YES.
    static const struct {
        QVariant stored;
        qint32 number;
        double real;
        bool truth;
    } cases[] = {
        {30, 30, 30, true}, {quint64(4294967295), -1, 4294967295.0, true}, {2.75, 2, 2.75, true},
        {-0.5, 0, -0.5, true}, {true, 1, 1, true}, {false, 0, 0, false}, {"30 px", 30, 30, true},
        {" 12.5", 12, 12.5, true}, {"NO", 0, 0, false}, {"YES", 0, 0, true}, {"", 0, 0, false},
        {QVariantList{1, 2}, 77, 77, false}, // neither number nor text
    };
    for (const bool isWritten : {false, true}) {
        for (const auto &value : cases) {
            SCOPED_TRACE(
                QString("%1, written: %2").arg(value.stored.toString()).arg(isWritten).toStdString());
            prefs.setValue(value.stored, "value");
            if (isWritten)
                prefs.savePrefs();
            // Just the list row expects 77, so a getter that wrongly fell back to its default
            // would show in the others.
            EXPECT_EQ(prefs.prefGetNumber("value", 77), value.number);
            EXPECT_EQ(prefs.prefGetDouble("value", 77), value.real);
            EXPECT_EQ(prefs.prefGetBOOL("value", true), value.truth);
        }
    }
    EXPECT_EQ(prefs.prefGetNumber("absent", 77), 77);
    EXPECT_TRUE(prefs.prefGetBOOL("absent", true));
    EXPECT_TRUE(prefs.getStringForKey("absent").isNull());
    EXPECT_FALSE(prefs.getStringForKeyNotNULL("absent").isNull());
}

TEST_F(Preferences, NumbersOutsideTheirRangeGiveTheDefault)
{
    prefs.setString("30", "range");
    EXPECT_EQ(prefs.prefGetNumber("range", 7, 0, 120), 30);
    // A value outside the bounds is not clamped: 30 with an upper bound of 29 gives 7, not 29.
    EXPECT_EQ(prefs.prefGetNumber("range", 7, 0, 29), 7);
    // quint32(-5) is 4294967291, which the signed getter turns back into -5.
    prefs.prefSetNumber(quint32(-5), "range");
    EXPECT_EQ(prefs.prefGetNumber("range", 7), -5);
    EXPECT_EQ(prefs.prefGetNumber("range", 7, 0, 120), 7);
}

TEST_F(Preferences, HaveDefaultsThatAreNotStored)
{
    EXPECT_TRUE(prefs.hasValueForKey("largeCatalogs7"));
    EXPECT_TRUE(prefs.prefGetBOOL("largeCatalogs7"));
    // The registered default, false, wins over the fallback passed in.
    EXPECT_FALSE(prefs.prefGetBOOL("NSShowFeedbackMenu", true));
    EXPECT_FALSE(UserDefaults::standard().hasStored("largeCatalogs7"));
    EXPECT_TRUE(Prefs::useColorLabels.get());
    EXPECT_FALSE(Prefs::useColorLabels.isStored());
    EXPECT_EQ(prefGetExtraFieldName(5), "Extra field 5");
}

TEST_F(Preferences, LabelsKeepTheirExactColorsAndAnnounceChanges)
{
    EXPECT_EQ(prefGetLabelName(0), "-");
    EXPECT_EQ(prefGetLabelName(1), "Red");
    EXPECT_TRUE(prefGetLabelName(16).isNull());
    EXPECT_EQ(prefs.labelColor(1), (RgbColor{0.965, 0.467, 0.439}));
    EXPECT_FALSE(prefs.labelColor(0));

    QObject observer;
    int told = 0;
    Notifications::center().observe(Notify::LabelsChanged, &observer, [&] { ++told; });
    // 1/3 and 0.1 have no exact binary form, so they come back equal only if saving keeps the full
    // precision of a double.
    const RgbColor third{1 / 3.0, 0.1, 51 / 255.0};
    prefs.setLabelColor(third, 3);
    prefs.savePrefs();
    EXPECT_EQ(prefs.labelColor(3), third);
    prefSetLabelName(3, "Later...");
    EXPECT_EQ(told, 2);

    // With eight bits a channel, 255/3 is 85 (55 hex), 25.5 rounds up to 26 (1a), and 51 is 33
    // hex.
    EXPECT_EQ(prefs.labelColorForIndex(3).name(), "#551a33");
    prefs.prefSetBOOL(false, "useColorLabels");
    EXPECT_FALSE(prefs.labelColorForIndex(3).isValid());
    EXPECT_EQ(told, 3);
}

TEST(RgbColor, ReadsStoredColors)
{
    EXPECT_EQ(RgbColor::fromText("#ff0033"), (RgbColor{1, 0, 0.2}));
    EXPECT_EQ(RgbColor::fromText("0.2  1 0"), (RgbColor{0.2, 1, 0, 1}));
    // Components outside 0 to 1 are clamped, so 7 becomes 1 and -1 becomes 0.
    EXPECT_EQ(RgbColor::fromText("7 -1 0 0.5"), (RgbColor{1, 0, 0, 0.5}));
    for (const char *wrong : {"", "1 1", "red green blue", "#12", "1 1 1 1 1"})
        EXPECT_FALSE(RgbColor::fromText(wrong)) << wrong;
    EXPECT_EQ(RgbColor::fromQColor(QColor(51, 0, 255)), (RgbColor{0.2, 0, 1}));
}

TEST_F(Preferences, EachCatalogGetsItsOwnNumberOnAnyThread)
{
    prefs.prefSetNumber(7, "catalogNextSerial");
    prefs.setString("A-", "catalogSerialPrefix");
    prefs.setString(".", "catalogSerialSuffix");
    EXPECT_EQ(prefCopyNewCatalogSerialNumber(), "A-7.");

    constexpr int threadCount = 6, numbers = 200;
    // Sized before the threads start, so the references they hold stay valid. Each thread appends
    // to its own list and needs no lock.
    std::vector<QStringList> given(threadCount);
    std::vector<std::thread> threads;
    for (QStringList &mine : given) {
        threads.emplace_back([&mine] {
            for (int n = 0; n < numbers; ++n)
                mine << prefCopyNewCatalogSerialNumber();
        });
    }
    QSet<QString> all;
    for (int i = 0; i < threadCount; ++i) {
        threads[i].join();
        all += QSet<QString>(given[i].begin(), given[i].end());
    }
    // A number given out twice would collapse in the set. The first call used 7, so 1200 more
    // leave the counter at 1208.
    EXPECT_EQ(all.size(), threadCount * numbers);
    EXPECT_EQ(prefs.prefGetNumber("catalogNextSerial"), 8 + threadCount * numbers);

    prefs.prefSetNumber(0, "catalogNextSerial");
    EXPECT_EQ(prefCopyNewCatalogSerialNumber(), "");
    EXPECT_EQ(prefs.prefGetNumber("catalogNextSerial"), 0);
}

TEST_F(Preferences, TurnTheLogFileOnAndOff)
{
    const quint64 size = tavLogFileSize();
    prefs.prefSetBOOL(true, "TavLoggerActive");
    TavLog("into the file");
    const quint64 grown = tavLogFileSize();
    EXPECT_GT(grown, size);
    prefs.prefSetBOOL(false, "TavLoggerActive");
    TavLog("not into the file");
    EXPECT_EQ(tavLogFileSize(), grown);
}
