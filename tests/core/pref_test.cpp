/*
 * Checks preferences that have a key, a default and a type. Each goes through the shared user
 * defaults, so a test uses keys of its own. Values are set, read, reset and followed, for simple
 * types as well as lists, maps and colors.
 */
#include "core/preferences/pref.h"
#include "core/preferences/userdefaults.h"

#include <gtest/gtest.h>

// Needs a key that has not been stored yet, and removes the value again at the end.
template <typename T>
static void expectKeptAcrossTheFile(const char *key, const T &byDefault, const T &other)
{
    SCOPED_TRACE(key);
    const Pref<T> pref{key, byDefault};
    EXPECT_FALSE(pref.isStored());
    EXPECT_TRUE(pref.get() == byDefault);
    pref.set(other);
    UserDefaults::standard().synchronize();
    EXPECT_TRUE(pref.isStored());
    EXPECT_TRUE(pref.get() == other);
    pref.reset();
    EXPECT_TRUE(pref.get() == byDefault);
}

TEST(Pref, ReturnsItsDefaultUntilAValueIsStored)
{
    enum class Side { Left, Right };
    expectKeptAcrossTheFile("aSwitch", true, false);
    expectKeptAcrossTheFile("aNumber", 7, -1);
    expectKeptAcrossTheFile("aChoice", Side::Right, Side::Left);
    expectKeptAcrossTheFile("aFactor", 2.5, 0.125);
    // The other value is empty here, and must still count as stored instead of bringing back the
    // default.
    expectKeptAcrossTheFile<QString>("aText", "usual", {});
    expectKeptAcrossTheFile<QByteArray>("someBytes", {}, QByteArray("a\0\xff", 3));
    expectKeptAcrossTheFile<QStringList>("someTexts", {"a", "b"}, {"only"});
    expectKeptAcrossTheFile<QVariantList>("aList", {"a"}, {});
    expectKeptAcrossTheFile<QVariantMap>("aMap", {}, {{"name", "value"}});
    expectKeptAcrossTheFile<RgbColor>("aColor", {1, 1, 1}, {0.965, 0.467, 0.439});
}

TEST(Pref, ReturnsItsDefaultForANumberOutOfRange)
{
    // Both bounds are allowed. Anything outside reads as the default 13 and not as the nearest
    // bound.
    const Pref<int> size{"aSize", 13, {6, 96}};
    for (const auto &[stored, read] : {std::pair{6, 6}, {96, 96}, {5, 13}, {97, 13}, {-1, 13}}) {
        size.set(stored);
        EXPECT_EQ(size.get(), read) << stored;
    }
}

TEST(Pref, IsFollowedWhileTheOwnerExists)
{
    const auto width = [] { return Pref<int>{"aWidth", 10}; }; // the follower outlives each of these objects
    QList<int> seen;
    {
        QObject owner;
        // Calls the function at once with the current 10, then for 20 and for the reset to 10. The
        // 30 comes after the owner's end and is not seen.
        width().follow(&owner, [&](int value) { seen << value; });
        width().set(20);
        width().reset();
    }
    width().set(30);
    EXPECT_EQ(seen, QList<int>({10, 20, 10}));
}
