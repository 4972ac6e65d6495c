/*
 * Checks presets as people meet them: as files in a folder of the database, and as XML text with
 * one element per value. The fixture opens a test database before each test and reaches the
 * presets through the shared engine. The first tests go through names and files, the last one
 * edits the text alone and needs no database.
 */
#include "catalog/changes/presetsengine.h"
#include "catalog/fixtures/testdatabase.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"

#include <QDir>
#include <gmock/gmock.h>
#include <sys/stat.h>

namespace {
class Presets : public testing::Test {
protected:
    Presets() { test.open(); }

    QString path(const QString &file) const
    {
        return test.path("Shared.Database.Information/XMPPresets/" + file);
    }

    TestDatabase test;
    VXXMPPresetsEngine &engine = VXXMPPresetsEngine::singleton();
};
}

TEST_F(Presets, AreFilesThatPeopleCanNameAndShare)
{
    EXPECT_EQ(engine.addPreset("one", "Studio 10"), 0);
    EXPECT_EQ(engine.addPreset("two", "Studio 9"), 0);
    EXPECT_EQ(engine.addPreset("three", "Studio 9"), EEXIST);
    // The path before the name is dropped, and "studio 9" counts as taken by "Studio 9", so this
    // becomes "studio 9 2" and the next one "studio 9 3".
    EXPECT_EQ(engine.addPresetWithFreeName("three", "../studio 9"), 0);
    EXPECT_EQ(engine.addPresetWithFreeName("four", "studio 9"), 0);
    // Numbers are compared by value and case is ignored, so 9 comes before 10.
    EXPECT_THAT(engine.presets(), testing::ElementsAre("Studio 9", "studio 9 2", "studio 9 3", "Studio 10"));
    EXPECT_EQ(engine.renamePreset("Studio 10", "Studio 9"), int(Result::FileExistsAlready));
    EXPECT_EQ(engine.renamePreset("Studio 10", "日本%s"), 0);
    EXPECT_EQ(engine.copyPresetByName("日本%s"), "one");
    EXPECT_EQ(engine.deletePreset("日本%s"), 0);
    EXPECT_FALSE(QFile::exists(path("日本%s.xml")));
}

TEST_F(Presets, IgnoreOtherFilesInTheirFolder)
{
    ASSERT_EQ(engine.addPreset("good", "good"), 0);
    ASSERT_EQ(feSaveFile(test.path("letter.xml"), "private"), 0);
    ASSERT_TRUE(QFile::link(test.path("letter.xml"), path("link.xml")));
    ASSERT_TRUE(QDir().mkpath(path("folder.xml")));
    // Opening a pipe to read it blocks until somebody writes, so the engine would hang here if it
    // opened whatever has the right ending.
    ASSERT_EQ(::mkfifo(qPrintable(path("pipe.xml")), 0666), 0);
    for (const char *name : {"two\nlines.xml", ".hidden.xml", "notes.txt", ".xml"})
        ASSERT_EQ(feSaveFile(path(name), "x"), 0) << name;
    // 2 << 20 bytes are 2 MB. Such a file is listed, but it is neither read nor changed.
    ASSERT_EQ(feSaveFile(path("huge.xml"), QByteArray(2 << 20, 'x')), 0);
    EXPECT_THAT(engine.presets(), testing::ElementsAre("good", "huge"));
    // From the presets folder, "../../letter" leads to the letter.xml saved above, which exists
    // and must stay out of reach.
    for (const char *name : {"huge", "pipe", "folder", "../../letter", "", "missing"}) {
        EXPECT_TRUE(engine.copyPresetByName(name).isNull()) << name;
        EXPECT_FALSE(engine.presetForFiles(name)) << name;
        EXPECT_NE(int(engine.changePreset(name, [](QString &preset) { preset = "changed"; })), 0) << name;
    }
    EXPECT_NE(int(engine.deletePreset("../../letter")), 0);
    EXPECT_TRUE(QFile::exists(test.path("letter.xml")));
}

TEST(PresetText, KeepsUnknownValues)
{
    QString preset;
    setValueInPreset(preset, "xmpCity", "Kiel");
    setValueInPreset(preset, "xmpFuture", "stays");
    // The value contains tags that would end its element and add a second xmpFuture. A space after
    // each "<" keeps them plain text.
    setValueInPreset(preset, "xmpCity", "a & b</xmpCity><xmpFuture>no</xmpFuture>");
    EXPECT_EQ(
        PMRStringSimpleXMLParserFindData(preset, "xmpCity"), "a & b< /xmpCity>< xmpFuture>no< /xmpFuture>");
    EXPECT_EQ(PMRStringSimpleXMLParserFindData(preset, "xmpFuture"), "stays");
    // An empty value removes the element, and the unknown one stays.
    setValueInPreset(preset, "xmpCity", {});
    EXPECT_EQ(preset,
        "<?xml version=\"1.0\" "
        "encoding=\"UTF-8\"?>\n<XMPPreset>\n<xmpFuture>stays</xmpFuture>\n</XMPPreset>\n");
    setValueInPreset(preset = "<xmpCity>cut off", "xmpCity", "Kiel");
    EXPECT_EQ(PMRStringSimpleXMLParserFindData(preset, "xmpCity"), "Kiel");
}
