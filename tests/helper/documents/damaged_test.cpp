/*
 * Sends broken, endless and real documents to a helper through a crash guard and checks that it
 * remains usable. The fixture shortens the guard's timeout before a test body creates its guard.
 * Both fixture tests measure how long requests take and finish by reading an intact PDF with the
 * same guard. The last test does without the fixture, reads the files of a folder named by the
 * environment and asks after each request whether the helper still runs.
 */
#include "core/preferences/userdefaults.h"
#include "helper/documents/samples.h"
#include "metadata/client/helperclient.h"
#include "support/filecontent.h"
#include "support/fuzz.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <gtest/gtest.h>

namespace {
constexpr int timeOut = 5, slack = 3; // seconds

// A PDF in which each form draws the next one ten times.
QByteArray endlessPdf()
{
    // Objects 7 to 21 are the forms, and each names the following object as its X. The page draws
    // form 7 ten times, form 7 draws form 8 ten times and so on, so drawing form 21 would take 10
    // to the power of 15 steps although the file is small. The 7 is also written out in the page's
    // drawings below, so both must change together.
    constexpr int first = 7, levels = 15;
    const QByteArray content = QByteArray("/X Do ").repeated(10);
    PdfPage page{.content = content, .drawings = "/X 7 0 R"};
    for (int next = first + 1; next <= first + levels; ++next) {
        page.more += "<< /Type /XObject /Subtype /Form /BBox [0 0 600 800] /Resources << /XObject << /X "
            + QByteArray::number(next) + " 0 R >> >> /Length " + QByteArray::number(content.size())
            + " >> stream\n" + content + "\nendstream";
    }
    return pdfWith(page);
}

class DamagedDocuments : public testing::Test {
protected:
    DamagedDocuments()
    {
        // This runs before the test body calls crashGuardSimpleInit, so the short limit is in
        // place when the guard is created.
        UserDefaults::standard().set("crashGuardTimeout", timeOut);
        UserDefaults::standard().synchronize(); // Glintwick reads the setting too
    }
    // Needed besides the call in expectNextIsRead, because a failed ASSERT ends a test before it
    // gets there.
    ~DamagedDocuments() override { restoreTimeOut(); }

    void expectNextIsRead(crashGuardBlock &helper)
    {
        restoreTimeOut(); // a busy computer may need more time to start the helper again
        cgSimpleResult result;
        const QString path = m_folder.save("next.pdf", pdfWith({}));
        EXPECT_EQ(crashGuardGetMetadata(helper, path, 128, HelperReader::Pdf, 0, &result), 0);
        EXPECT_FALSE(result.visualThumbnail.isEmpty());
    }

    SampleFolder m_folder;

private:
    static void restoreTimeOut()
    {
        UserDefaults::standard().remove("crashGuardTimeout");
        UserDefaults::standard().synchronize();
    }
};
}

TEST_F(DamagedDocuments, AnEndlessPageIsAbandoned)
{
    const CrashGuard guard = crashGuardSimpleInit();
    QElapsedTimer time;
    time.start();
    cgSimpleResult result;
    const QString path = m_folder.save("a.pdf", endlessPdf());
    EXPECT_NE(crashGuardGetMetadata(*guard, path, 128, HelperReader::Pdf, 0, &result), 0);
    // The bound is 8000 ms, 5 s of timeout and 3 s for everything else, including the writing of
    // the file, as the clock starts before that.
    EXPECT_LT(time.elapsed(), 1000 * (timeOut + slack));
    expectNextIsRead(*guard);
}

// The next file is read whatever a damaged one does to the helper.
TEST_F(DamagedDocuments, DoNotAffectOtherFiles)
{
    const struct {
        QString name;
        HelperReader reader;
        QByteArray sound;
    } kinds[] = {
        {"a.pdf", HelperReader::Pdf, pdfWith({})},
        {"a.ai", HelperReader::PdfWithText, pdfWith({})},
        {"a.eps", HelperReader::Eps, epsWith()},
        {"a.docx", HelperReader::PhotoThumbnail,
            contentOf(m_folder.archive("sound.docx", {{"word/document.xml", "<w:document><w:t>a</w:t>"}}))},
        {"a.rtf", HelperReader::PhotoThumbnail, "{\\rtf1\\ansi{\\fonttbl{\\f0 A;}}\\f0 text\\'e4\\u228 ?}"},
        {"a.svg", HelperReader::PhotoThumbnail,
            "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'><path d='M0 0L9 "
            "9'/><text>a</text></svg>"},
        {"a.ttf", HelperReader::PhotoThumbnail,
            contentOf("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf")},
    };
    // An empty sample would leave nothing to damage, so the test stops here and names the kind.
    for (const auto &kind : kinds)
        ASSERT_FALSE(kind.sound.isEmpty()) << qPrintable(kind.name);
    const CrashGuard guard = crashGuardSimpleInit();
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        const auto &kind = kinds[fuzzer.upTo(std::size(kinds))];
        const QString path = m_folder.save(kind.name, fuzzer.damaged(kind.sound).toByteArray());
        QElapsedTimer time;
        time.start();
        cgSimpleResult result;
        // Return values are ignored because a damaged file may still be readable. The two requests
        // of this branch share one clock, so together they have 8 seconds.
        if (kind.reader == HelperReader::PhotoThumbnail) {
            crashGuardAddThumbnail(*guard, path, 128, false, &result);
            crashGuardGetTextPreview(*guard, path, 256);
        } else {
            crashGuardGetMetadata(*guard, path, 128, kind.reader, 0, &result);
        }
        EXPECT_LT(time.elapsed(), 1000 * (timeOut + slack)) << qPrintable(path);
    }
    expectNextIsRead(*guard);
}

// No real file crashes the helper, even if it is read as another format.
TEST(DocumentSamples, AreReadWithoutACrash)
{
    // An unset variable gives an empty path, which QDir takes as the current folder. That folder
    // exists, so the variable itself has to be tested too.
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    const CrashGuard guard = crashGuardSimpleInit();
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files)) {
        const QString path = file.absoluteFilePath();
        // Called after each request, so that a failure names both the file and the request that
        // ended the helper.
        const auto expectAlive = [&](const char *request) {
            EXPECT_TRUE(crashGuardIsRunning(*guard)) << request << ' ' << qPrintable(path);
        };
        cgSimpleResult result;
        crashGuardAddThumbnail(*guard, path, 128, false, &result);
        expectAlive("picture of");
        crashGuardGetTextPreview(*guard, path, 256);
        expectAlive("text of");
        for (const HelperReader reader : {HelperReader::Pdf, HelperReader::PdfWithText, HelperReader::Eps}) {
            crashGuardGetMetadata(*guard, path, 128, reader, 0, &result);
            expectAlive("pages of");
        }
    }
}
