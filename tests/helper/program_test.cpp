/*
 * Checks the helper process from outside and its restrictions from within. Some tests use the
 * client functions on a guard from crashGuardSimpleInit(), others start the glintwick program
 * beside the test binary and write an encoded request to it. What a child takes from its
 * environment, such as LC_ALL and PATH, is changed before the guard is created. The HelperProcess
 * tests run in the child of EXPECT_EXIT, where a ban, signal or exit can't affect the test run
 * itself.
 */
#include "core/base/log.h"
#include "helper/process.h"
#include "metadata/client/helperclient.h"
#include "platform/system/childprocess.h"
#include "platform/system/confinement.h"
#include "support/pictures.h"
#include "vision/photos.h"
#include "vision/seen.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFile>
#include <QPainter>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <linux/landlock.h>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// The file is flushed and closed when it goes out of scope, so callers can hand the returned path
// to another process at once.
static QString made(const QTemporaryDir &folder, const QString &name, const QByteArray &content)
{
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
    return file.fileName();
}

TEST(Glintwick, AnswersItsClient)
{
    const QTemporaryDir folder;
    const CrashGuard guard = crashGuardSimpleInit();
    for (const QByteArray &content : {QByteArray(3'000'000, 'x'), QByteArray()}) {
        QByteArray digest;
        // The name has a space and a letter outside ASCII, so this also fails if the path changes
        // on its way to the helper.
        EXPECT_EQ(crashGuardGetFileCheck(*guard, made(folder, "ä b.bin", content), &digest), 0);
        EXPECT_EQ(digest, QCryptographicHash::hash(content, QCryptographicHash::Md5));
    }
    QByteArray digest;
    EXPECT_EQ(crashGuardGetFileCheck(*guard, folder.filePath("missing"), &digest), -9);
    cgSimpleResult result;
    EXPECT_EQ(crashGuardSimpleGetMetaData(*guard, folder.filePath("missing.jpg"), {}, &result), -1);
    // Both failures above are ordinary answers. A helper that ended over a missing file would show
    // here.
    EXPECT_TRUE(crashGuardIsRunning(*guard));
}

TEST(Glintwick, FindsWhatAPhotoShowsOnRequest)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("sign.png");
    QImage picture(512, 640, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.drawImage(0, 0, photo("astronaut.png"));
    painter.setFont(QFont("DejaVu Sans", 28));
    painter.drawText(40, 590, "Harbour Museum");
    painter.end();
    ASSERT_TRUE(picture.save(path));

    const CrashGuard guard = crashGuardSimpleInit();
    cgSimpleParam param;
    param.kind = cgSimpleParam::Photo;
    param.thumbSize = 640;
    for (const bool asked : {false, true}) {
        param.analyzeImage = asked;
        cgSimpleResult found;
        ASSERT_EQ(crashGuardSimpleGetMetaData(*guard, path, param, &found), 0);
        EXPECT_EQ(found.textContentData.contains("Harbour Museum"), asked);
        EXPECT_EQ(found.itemExtrasFDA.text(ItemDetail::AutomaticTags).startsWith("person\t0."), asked);
        // The flags are 0 without a request, so a picture that was never examined differs from one
        // with LookedForFaces set but no face.
        EXPECT_EQ(found.itemExtrasFDA.number(ItemDetail::MoreFlags),
            asked ? Seen::AFace | Seen::LookedForFaces : 0);
    }
}

// Exempi converts the position from EXIF to XMP.
TEST(Glintwick, UsesADecimalPointInAnyLocale)
{
    const QTemporaryDir folder;
    // glibc looks in LOCPATH for a folder with the name of the locale, so the compiled locale has
    // to be called de_DE.UTF-8.
    const QString path = folder.filePath("a.jpg"), german = folder.filePath("de_DE.UTF-8");
    ASSERT_EQ(platform::runChild("localedef", {"-i", "de_DE", "-f", "UTF-8", german}, 60'000).exitCode, 0);
    writeFile(path, savedAs(quarteredPicture(64, 48), "jpeg"));
    setTags(path, {"-GPSLatitude=49.51234", "-GPSLatitudeRef=N"});
    qputenv("LOCPATH", folder.path().toUtf8());
    qputenv("LC_ALL", "de_DE.UTF-8");
    const CrashGuard guard = crashGuardSimpleInit();
    const QByteArray xmp = crashGuardGetInfo(*guard, HelperCommand::ReadXmp, path, 0);
    qputenv("LC_ALL", "C.UTF-8");
    // 0.51234 degrees are 30.7404 minutes. XMP separates degrees and minutes by a comma, so a
    // German decimal comma would give 49,30,74 instead.
    EXPECT_TRUE(xmp.contains("49,30.74")) << xmp.constData();
}

TEST(Glintwick, KeepsRepliesSeparateFromItsOutput)
{
    using platform::ChildProcess;
    const auto helper = ChildProcess::start(QCoreApplication::applicationDirPath() + "/glintwick", {},
        ChildProcess::Input | ChildProcess::Output | ChildProcess::Errors);
    ASSERT_TRUE(helper);
    const auto result = helper->finish(encodeHelperRequest(99, 1, "/a"), 30'000, 1000);
    EXPECT_EQ(result.exitCode, 255);
    // This compares the whole output, so a single stray byte printed there fails the test.
    // Messages must arrive on the error stream.
    EXPECT_EQ(result.output, (HelperReplyHead{99, {}, 0}.encode()));
    EXPECT_TRUE(result.errors.contains("connection to Tavrolind broken"));
}

TEST(Glintwick, RestrictsItselfAtStart)
{
    using platform::ChildProcess;
    // Takes the number between the label and the end of its line. If the kernel has no such line,
    // both processes give 0 and the test fails.
    const auto filtersOf = [](qint64 process) {
        QFile status(QString("/proc/%1/status").arg(process));
        EXPECT_TRUE(status.open(QFile::ReadOnly));
        return QString(status.readAll()).section("Seccomp_filters:", 1).section('\n', 0, 0).toInt();
    };
    const auto helper = ChildProcess::start(QCoreApplication::applicationDirPath() + "/glintwick", {},
        ChildProcess::Input | ChildProcess::Output | ChildProcess::NoErrors);
    ASSERT_TRUE(helper);
    char reply[HelperReplyHead::size];
    qsizetype done = 0;
    ASSERT_EQ(helper->write(encodeHelperRequest(99, 1, "/a"), 30'000), 0);
    // Once the reply head is here, the helper has finished its start. Its status read any earlier
    // could still lack the filter.
    ASSERT_EQ(helper->read(reply, sizeof reply, &done, 30'000), 0);
    // A child inherits the filters of its parent. If the tests run under 1 filter, the helper must
    // have 2.
    EXPECT_EQ(filtersOf(helper->pid()), filtersOf(::getpid()) + 1);
}

// A stand-in for Ghostscript that logs what it was able to do.
static const QByteArray hijackedTool = R"(#!/usr/bin/perl
use Socket; use Errno;
my ($others, $log, $key) = ('%1', '%2', 'x');
ioctl(STDERR, 0x5412, $key); # TIOCSTI
my %did = (type => !$!{EPERM}, socket => socket(S, AF_UNIX, SOCK_STREAM, 0),
    write => open(A, '>', "$others/new"), change => open(B, '>>', "$others/kept"),
    empty => truncate("$others/kept", 0), temporary => open(C, '>', "$ENV{TMPDIR}/new"),
    replace => rename("$ENV{TMPDIR}/new", "$others/kept"), remove => unlink("$others/kept"),
    read => open(D, '<', "$others/kept"));
open(LOG, '>>', $log);
print LOG "did: ", join(' ', sort(grep { $did{$_} } keys %did)), "\n";
)";

TEST(Glintwick, RestrictsAToolThatAMaliciousFileHasTakenOver)
{
    if (::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) < 1)
        GTEST_SKIP() << "this kernel has no Landlock";
    const QTemporaryDir folder;
    made(folder, "kept", "private");
    const QString tool =
        made(folder, "gs", QString::fromUtf8(hijackedTool).arg(folder.path(), tavLogFilePath()).toUtf8());
    ASSERT_TRUE(QFile::setPermissions(tool, QFile::ReadOwner | QFile::ExeOwner));
    const QByteArray usualPath = qgetenv("PATH");
    // Puts the folder first, so that gs is found there before the real one. The helper must start
    // after this to inherit it.
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + usualPath);
    cgSimpleParam param;
    param.kind = cgSimpleParam::Eps;
    param.thumbSize = 100;
    cgSimpleResult found;
    crashGuardSimpleGetMetaData(
        *crashGuardSimpleInit(), made(folder, "a.eps", "%!PS-Adobe-3.0 EPSF-3.0\n"), param, &found);
    qputenv("PATH", usualPath);
    // Of the nine attempts, only reading the kept file and writing to TMPDIR may succeed. The
    // script sorts the names, which makes the line predictable.
    EXPECT_TRUE(contentOf(tavLogFilePath()).endsWith("did: read temporary\n"))
        << contentOf(tavLogFilePath()).right(200).constData();
}

// These tests start a separate process.
TEST(HelperProcess, AndItsToolsRunWithoutTheNetwork)
{
    // Returns the number of the first step that fails, or 0, so that the exit code names the step.
    const auto faultsWithout = [] {
        const auto toolEnds = [](const QString &name, const QStringList &arguments) {
            return platform::runChild(name, arguments, 60'000).exitCode;
        };
        const QString sevenZip = platform::findProgram("7zz").isNull() ? "7z" : "7zz";
        const QStringList makeSocket{"-e", "exit(socket(S, 2, 1, 0) ? 0 : 7)"}; // AF_INET, SOCK_STREAM
        // Perl must be able to open a socket before the ban. Otherwise a 7 afterwards wouldn't
        // prove that the ban works.
        if (toolEnds("perl", makeSocket) != 0 || !platform::denyNetwork(platform::Sockets::Local))
            return 1;
        if (::socket(AF_INET, SOCK_STREAM, 0) >= 0 || ::socket(AF_INET6, SOCK_DGRAM, 0) >= 0)
            return 2;
        if (toolEnds("perl", makeSocket) != 7)
            return 3;
        return toolEnds("exiftool", {"-ver"}) || toolEnds("gs", {"--version"}) || toolEnds(sevenZip, {"i"})
                || toolEnds("lsar", {"-v"})
            ? 4
            : 0;
    };
    EXPECT_EXIT(::_exit(faultsWithout()), testing::ExitedWithCode(0), "");
}

TEST(HelperProcess, EndsQuietlyOnFatalErrors)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizers report them";
#endif
    const auto dieBy = [](int signal) {
        endQuietlyOnFatalErrors();
        ::raise(signal);
    };
    EXPECT_EXIT(dieBy(SIGSEGV), testing::ExitedWithCode(0), "signal 11 caught");
    EXPECT_EXIT(dieBy(SIGABRT), testing::ExitedWithCode(0), "signal 06 caught");
    const auto throwUncaught = [] {
        endQuietlyOnFatalErrors();
        // An exception that leaves a thread's function calls std::terminate(), and no catch block
        // around the caller could stop it.
        std::thread([] { throw std::runtime_error("damaged"); }).join();
    };
    EXPECT_EXIT(throwUncaught(), testing::ExitedWithCode(0), "main exception caught: damaged");
}

TEST(HelperProcess, EndsIfNobodyWaitsForTheReply)
{
    const auto loseTheClient = [] {
        int pipe[2];
        if (::pipe(pipe) != 0)
            ::_exit(1);
        // Closing the read end leaves the pipe without a reader, which has to end the process with
        // 0 before the sleep is over. Code 1 means that pipe() failed, code 2 that the process
        // went on.
        endWithReaderOf(pipe[1]);
        ::close(pipe[0]);
        ::sleep(30);
        ::_exit(2);
    };
    EXPECT_EXIT(loseTheClient(), testing::ExitedWithCode(0), "");
}
