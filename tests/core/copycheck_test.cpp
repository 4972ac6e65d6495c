/*
 * Two files with equal bytes count as copies only if they are different files, their resource
 * forks match, the callback lets the comparison go on and neither changes during it.
 */
#include "core/files/copycheck.h"

#include "platform/files/attributes.h"
#include "support/filecontent.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// The tests for duplicates cover the rest.
TEST(CopyCheck, IncludesResourceForksAndNoticesChangesMeanwhile)
{
    const QTemporaryDir folder;
    const QString font = folder.filePath("font"), copy = folder.filePath("copy");
    writeFile(font, "bytes");
    writeFile(copy, "bytes");
    EXPECT_TRUE(feHasCopy(font, copy, [](quint64) { return true; }));
    EXPECT_FALSE(feHasCopy(font, copy, [](quint64) { return false; }));
    EXPECT_FALSE(feHasCopy(font, font, [](quint64) { return true; }));
    const auto overwrite = [&](quint64) {
        writeFile(font, "since");
        return true;
    };
    // Both texts have five bytes, so the size can't reveal the overwriting. With this fixed date
    // set beforehand, the rewrite also leaves a different modification date.
    ASSERT_EQ(platform::setModificationDate(font.toUtf8(), 1'000'000'000), 0);
    EXPECT_FALSE(feHasCopy(font, copy, overwrite));

    writeFile(font, "bytes");
    ASSERT_EQ(platform::writeAttribute(font.toUtf8(), "user.com.apple.ResourceFork", "glyphs"), 0);
    EXPECT_FALSE(feHasCopy(font, copy, [](quint64) { return true; }));
}
