/*
 * Runs a command-line program and passes its output to a callback while it is still running,
 * either as raw pieces or split into lines. runByLines is built on run, so both end the same way.
 * timeInListing reads the dates that such listings contain.
 */
#include "helper/archives/archivetool.h"

#include "platform/system/childprocess.h"

#include <cerrno>

std::optional<int> ArchiveTool::run(const std::function<bool(QByteArrayView)> &take) const
{
    using Child = platform::ChildProcess;
    constexpr int lookEveryMs = 100, endsWithinMs = 30'000;
    const QString path = platform::findProgram(program);
    if (path.isNull())
        return {};
    const QStringList zone = livesInUtc ? QStringList{"TZ=UTC0"} : QStringList();
    // With the settings of newer systems, lsar starts a program that writes to /tmp, which Glintwick may not,
    // and crashes.
    const QStringList environment{"LC_ALL=C.UTF-8", "GNUSTEP_CONFIG_FILE=/nonexistent"};
    // The program is started through env, which sets the variables for it alone.
    const auto child = Child::start(platform::findProgram("env"),
        zone + environment + QStringList{path} + arguments, Child::Output | Child::NoErrors, folder);
    if (!child)
        return {};
    QByteArray output(256 << 10, Qt::Uninitialized);
    // A timeout only means that there was no output for 100 ms. Any other error ends the loop, and
    // then the exit code is awaited.
    for (int error = 0; error == 0 || error == ETIMEDOUT;) {
        qsizetype done = 0;
        error = child->read(output.data(), output.size(), &done, lookEveryMs);
        if (done > 0 && !take(QByteArrayView(output).first(done)))
            return -1;
    }
    return child->wait(endsWithinMs);
}

std::optional<int> ArchiveTool::runByLines(const std::function<void(QByteArrayView)> &take) const
{
    constexpr qsizetype longestLine = 16 << 20;
    QByteArray pending;
    return run([&](QByteArrayView output) {
        // A piece can end within a line: after "ab\ncd", "ab" is passed on and "cd" waits for its
        // rest. If the rest exceeds 16 MiB, the run ends with -1.
        pending.append(output);
        qsizetype start = 0;
        for (qsizetype end; (end = pending.indexOf('\n', start)) >= 0; start = end + 1)
            take(QByteArrayView(pending).sliced(start, end - start));
        pending.remove(0, start);
        return pending.size() <= longestLine;
    });
}

ArchiveOutcome ArchiveTool::missing() const
{
    return {ArchiveOutcome::MissingTool, program + ", of the package " + package};
}

TMTime timeInListing(QByteArrayView text)
{
    if (text.size() < 16)
        return 0;
    // The fields are at fixed positions: in "2001-12-31 23:59", the month is at 5 and the minute
    // at 14.
    const auto number = [&](qsizetype at, qsizetype digits) { return text.sliced(at, digits).toInt(); };
    return convCFDateRefToTamblorTime(
        civilDateTime(number(0, 4), number(5, 2), number(8, 2), number(11, 2), number(14, 2)));
}
