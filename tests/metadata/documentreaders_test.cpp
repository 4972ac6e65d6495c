#include "catalog/records/iptcrecord.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "support/quietscan.h"
#include "support/sourcefolder.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
// The stand-in helper gives the path in place of a picture, and nothing for a file named "nothing".
class DocumentReaders : public testing::Test {
protected:
    DocumentReaders()
    {
        qputenv("TAVROLIND_HELPER",
            QFile::encodeName(QCoreApplication::applicationDirPath() + "/standin_helper"));
        m_helper = crashGuardSimpleInit();
    }
    ~DocumentReaders() override { qunsetenv("TAVROLIND_HELPER"); }

    FileReading file(const QString &name)
    {
        return {{m_folder.filePath(name), name}, m_settings, m_scan, *m_helper};
    }

    QTemporaryDir m_folder;
    ReaderSettings m_settings;
    QuietScan m_scan;
    CrashGuard m_helper;
};

// Whatever a reader might know as a suffix: the words in all texts of their sources.
QSet<QString> wordsOfReaders()
{
    static const QRegularExpression text(R"re("[^"\n]*")re"), word("[A-Za-z0-9]+");
    QSet<QString> words;
    for (QDirIterator at(
             sourceFolder() + "/src", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
         at.hasNext();) {
        QFile source(at.next());
        const bool counts =
            at.filePath().contains("/src/metadata/") || at.fileName().startsWith("filekinds.");
        if (!counts || !source.open(QFile::ReadOnly))
            continue;
        for (const QRegularExpressionMatch &found : text.globalMatch(QString::fromUtf8(source.readAll()))) {
            for (const QRegularExpressionMatch &one : word.globalMatch(found.captured()))
                words.insert(one.captured());
        }
    }
    return words;
}
}

TEST_F(DocumentReaders, GivePicturesToWhatNoOtherReaderKnows)
{
    m_settings.quickLookSuffixes = QStringList{".Blend", "-sketch"};
    const struct {
        const char *name;
        bool isTaken;
        quint32 creator = 0;
        quint16 sniffedType = 0;
    } cases[] = {
        {"talk.PPT", true},
        {"a.afphoto", true},
        {"a.svg", true},
        {"a.blend", true},
        {"a-SKETCH", true},
        {"layout", true, fileCode("XPR3")},
        {"layout", true, 0, MediaType::Pdf},
        {"a.XMP", false, fileCode("XPR3")},
        {"svg", false},
        {"a.txt", false},
        {"nothing.key", false},
    };
    for (const auto &c : cases) {
        FileReading reading = file(c.name);
        reading.record.creator = c.creator;
        reading.sniffedType = c.sniffedType;
        const ReaderAnswer answer = miReadQuickLookThumbnail(reading);
        EXPECT_EQ(answer, c.isTaken ? ReaderAnswer::Taken : ReaderAnswer::NotTaken) << c.name;
        EXPECT_EQ(reading.result.thumbnail, c.isTaken ? reading.path.toUtf8() : QByteArray()) << c.name;
    }
}

TEST_F(DocumentReaders, ReadTheSidecarOfDesigns)
{
    QFile sidecar(m_folder.filePath("a.xmp"));
    ASSERT_TRUE(sidecar.open(QFile::WriteOnly));
    sidecar.write(R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
        xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:City="Rome"/></rdf:RDF></x:xmpmeta>)");
    sidecar.close();
    for (const bool isDesign : {true, false}) {
        FileReading reading = file(isDesign ? "a.afphoto" : "a.svg");
        EXPECT_EQ(miReadQuickLookThumbnail(reading), ReaderAnswer::Taken);
        const auto iptc = iptcFullData::decode(reading.result.values.value(ItemField::Iptc));
        EXPECT_EQ(iptc ? iptc->texts[IptcText::City] : QString(), isDesign ? "Rome" : "");
    }
}

TEST_F(DocumentReaders, TakeEveryFont)
{
    for (const char *name : {"a.TTF", "nothing.otf", "a.pfb"}) {
        FileReading reading = file(name);
        const bool isFont = QString(name) != "a.pfb";
        EXPECT_EQ(miReadFontInfos(reading), isFont ? ReaderAnswer::Taken : ReaderAnswer::NotTaken) << name;
        EXPECT_EQ(reading.result.thumbnail.isEmpty(), QString(name) != "a.TTF") << name;
    }
}

TEST_F(DocumentReaders, NoReaderTakesAFileThatCataloguingKeepsFromIt)
{
    const QSet<QString> suffixes = wordsOfReaders();
    ASSERT_TRUE(suffixes.contains("jpg") && suffixes.contains("docx"));
    using Wanted = ReaderSettings;
    for (const auto wanted : {&Wanted::photoMeta, &Wanted::videoMeta, &Wanted::audioMeta, &Wanted::fonts}) {
        m_settings.photoMeta = m_settings.videoMeta = m_settings.audioMeta = m_settings.fonts = false;
        m_settings.*wanted = true;
        for (const QString &suffix : suffixes) {
            FileReading reading = file("some file." + suffix);
            reading.record.setSize(1 << 20);
            if (readersMayTake(reading.name.toUtf8(), reading.record, m_settings))
                continue;
            EXPECT_EQ(caHandleMetaInfo(reading), ReaderAnswer::NotTaken)
                << "readersMayTake() does not know ." << qPrintable(suffix);
        }
    }
}
