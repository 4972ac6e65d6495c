#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "metadata/readers/readertable.h"
#include "support/quietscan.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
// The stand-in helper returns the path instead of a picture, and nothing for a file named "nothing".
class DocumentReaders : public testing::Test {
protected:
    DocumentReaders()
    {
        qputenv("TAVROLIND_HELPER",
            QFile::encodeName(QCoreApplication::applicationDirPath() + "/standin_helper"));
        m_helper = crashGuardSimpleInit();
    }

    FileReading file(const QString &name)
    {
        return {{m_folder.filePath(name), name}, m_settings, m_scan, *m_helper};
    }

    QTemporaryDir m_folder;
    ReaderSettings m_settings;
    QuietScan m_scan;
    CrashGuard m_helper;
};
}

TEST_F(DocumentReaders, AddPicturesToFilesThatNoOtherReaderKnows)
{
    // These entries are compared with the end of the name in any case and need no dot: "-sketch"
    // takes "a-SKETCH".
    m_settings.quickLookSuffixes = QStringList{".Blend", "-sketch"};
    const struct {
        const char *name;
        bool isTaken;
        quint32 creator = 0;
    } cases[] = {
        {"talk.PPT", true},
        {"a.afphoto", true},
        {"a.svg", true},
        {"a.blend", true},
        {"a-SKETCH", true},
        {"layout", true, fileCode("XPR3")},
        {"a.XMP", false, fileCode("XPR3")},
        {"svg", false},
        {"a.txt", false},
        {"nothing.key", false},
    };
    // A creator code is enough for "layout", which has no suffix, but not for "a.XMP". "svg" fails
    // for want of a dot, and "nothing.key" because the helper returns no picture for it.
    for (const auto &c : cases) {
        FileReading reading = file(c.name);
        reading.record.creator = c.creator;
        const ReaderAnswer answer = caHandleMetaInfo(reading);
        EXPECT_EQ(answer, c.isTaken ? ReaderAnswer::Taken : ReaderAnswer::NotTaken) << c.name;
        EXPECT_EQ(reading.result.thumbnail, c.isTaken ? reading.path.toUtf8() : QByteArray()) << c.name;
    }
}

TEST_F(DocumentReaders, LeaveSidecarsToTheHelper)
{
    // The sidecar shares its base name with the document. Were it read here, its city would turn
    // up as an Iptc value.
    QFile sidecar(m_folder.filePath("a.xmp"));
    ASSERT_TRUE(sidecar.open(QFile::WriteOnly));
    sidecar.write(R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
        xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:City="Rome"/></rdf:RDF></x:xmpmeta>)");
    sidecar.close();
    FileReading reading = file("a.afphoto");
    EXPECT_EQ(caHandleMetaInfo(reading), ReaderAnswer::Taken);
    EXPECT_FALSE(reading.result.values.contains(ItemField::Iptc));
}

TEST_F(DocumentReaders, ReadEveryFont)
{
    m_settings.fonts = true;
    for (const char *name : {"a.TTF", "nothing.otf", "a.pfb"}) {
        FileReading reading = file(name);
        const bool isFont = QString(name) != "a.pfb";
        // A font is taken even when the helper returns no picture, as "nothing.otf" shows, whereas
        // a document like "nothing.key" is not.
        EXPECT_EQ(caHandleMetaInfo(reading), isFont ? ReaderAnswer::Taken : ReaderAnswer::NotTaken) << name;
        EXPECT_EQ(reading.result.thumbnail.isEmpty(), QString(name) != "a.TTF") << name;
    }
}

TEST_F(DocumentReaders, RecognizeAPageLayoutByItsFirstBytes)
{
    QFile layout(m_folder.filePath("layout"));
    ASSERT_TRUE(layout.open(QFile::WriteOnly));
    // The length is given because the text starts with zeros, where a plain C string would end.
    layout.write("\0\0MMXPR3", 8);
    layout.close();
    // The name has no suffix and the record gets no creator code, so only the first bytes can
    // identify the file, and they count only if the setting is on.
    for (const bool sniffs : {false, true}) {
        m_settings.sniffUnknownSuffixes = sniffs;
        FileReading reading = file("layout");
        EXPECT_EQ(caHandleMetaInfo(reading), sniffs ? ReaderAnswer::Taken : ReaderAnswer::NotTaken);
    }
}

TEST(Readers, GetOnlyTheFilesForTheirRows)
{
    ReaderSettings wanted;
    wanted.textPreviews = wanted.fonts = true;
    ItemRecord record;
    record.setSize(1 << 20);
    for (const MediaReader &reader : allReaders()) {
        for (const QString &suffix : reader.suffixes) {
            // Suffixes of folder readers must have a dot too, but readersMayTake() is asked only
            // about files.
            const bool isOfFiles = reader.of != MediaReader::Of::Folders;
            EXPECT_TRUE(suffix.contains('.')) << qPrintable(suffix);
            EXPECT_TRUE(!isOfFiles || readersMayTake("a" + suffix.toUpper().toUtf8(), record, wanted))
                << qPrintable(suffix);
        }
    }
    using Wanted = ReaderSettings;
    // Pointers to the switches, each with a name that only this switch should let through.
    const std::pair<bool Wanted::*, const char *> switches[] = {{&Wanted::photoMeta, "a.JPG"},
        {&Wanted::videoMeta, "a.mov"}, {&Wanted::audioMeta, "a.mp3"}, {&Wanted::textPreviews, "a.docx"},
        {&Wanted::fonts, "a.ttf"}};
    for (const auto &[on, taken] : switches) {
        // Turns on one switch and turns off the others, so that a name accepted through the wrong
        // switch shows up.
        for (const auto &[one, name] : switches)
            wanted.*one = one == on;
        for (const auto &[one, name] : switches)
            EXPECT_EQ(readersMayTake(name, record, wanted), one == on) << name << " with " << taken;
        // No switch may let these through: an unclaimed suffix, a name without a dot, an empty
        // suffix and an empty name.
        for (const char *name : {"main.cpp", "jpg", "a.", ""})
            EXPECT_FALSE(readersMayTake(name, record, wanted)) << name;
    }
    // Set after the loops, so that the names there are judged without a type code. Here the code
    // alone suffices, with no suffix and default settings.
    record.type = fileCode("JPEG");
    EXPECT_TRUE(readersMayTake("photo", record, ReaderSettings()));
}
