/*
 * Offers a file or folder to the matching readers, step by step, and combines their findings with
 * those of the last update. The two functions at the end create a Passage for one item, whose
 * m_answer decides whether later steps still run. Readers run in ask() alone, which first lets
 * m_update decide whether the file can stay closed. After the steps, m_update completes the result
 * and learns whether the helper failed meanwhile. If a reader ran and nobody cancelled, files are
 * finally checked for disk errors.
 */
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/resulttext.h"
#include "core/files/readcheck.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/plaintext.h"
#include "metadata/readers/quickupdate.h"
#include "metadata/readers/readers.h"
#include "metadata/readers/readertable.h"

#include <algorithm>
#include <cerrno>

namespace {
// Passes one file or folder to its readers, step by step.
class Passage {
public:
    // Members are initialized in the order of their declaration, and m_update needs m_readers, so
    // keep m_readers before it. The failures are counted before any reader runs, as helperFailed()
    // compares with this number.
    explicit Passage(FileReading &reading)
        : m_reading(reading)
        , m_wanted(reading.settings)
        , m_readers(readersOfFile(reading.name, reading.record, reading.settings))
        , m_update(reading, m_readers)
        , m_failuresBefore(crashGuardFailures(reading.helper))
    {
        if (m_update.isOfChangedFile())
            reading.previousItem = 0; // Glintwick failed in the last update, so treat the file as changed
    }

    ReaderAnswer ofFile();
    ReaderAnswer ofFolder();

private:
    bool isOpen() const { return m_answer == ReaderAnswer::NotTaken; }
    void pass(ReaderStep step); // does nothing once a reader has taken the file
    ReaderAnswer firstOf(ReaderStep step);
    ReaderAnswer ask(const MediaReader &reader);
    ReaderAnswer sniff();
    ReaderAnswer readIcon();
    bool helperFailed() const { return crashGuardFailures(m_reading.helper) != m_failuresBefore; }

    FileReading &m_reading;
    const ReaderSettings &m_wanted;
    const std::vector<const MediaReader *> m_readers;
    QuickUpdate m_update;
    const int m_failuresBefore;
    ReaderAnswer m_answer = ReaderAnswer::NotTaken;
    bool m_wasRead = false; // by any reader
};

ReaderAnswer Passage::ofFile()
{
    pass(ReaderStep::Movie);
    pass(ReaderStep::Song);
    pass(ReaderStep::Photo);
    if (isOpen() && m_wanted.photoMeta && m_reading.wantsIcon)
        m_answer = readIcon();
    // Text would run even now and could replace the answer, so a cancelled passage has to end
    // here.
    if (m_answer == ReaderAnswer::Cancelled)
        return m_answer;
    // Runs even if the file was taken. NotTaken is ignored, as it would reopen a file that an
    // earlier reader has taken.
    if (const ReaderAnswer text = firstOf(ReaderStep::Text); text != ReaderAnswer::NotTaken)
        m_answer = text;
    pass(ReaderStep::Font);
    if (isOpen() && m_wanted.sniffs())
        m_answer = sniff();
    pass(ReaderStep::LastResort);
    m_update.catalogingQuickUpdate(m_reading.result, helperFailed());
    // Files that no reader had to open aren't checked, which keeps updates of unchanged files
    // fast.
    if (m_wasRead && m_answer != ReaderAnswer::Cancelled)
        lookForDiskError(m_reading);
    return m_answer;
}

ReaderAnswer Passage::ofFolder()
{
    pass(ReaderStep::Movie);
    pass(ReaderStep::Photo);
    if (isOpen() && m_wanted.photoMeta)
        firstOf(ReaderStep::LastResort); // may add a picture but never takes a folder
    pass(ReaderStep::Text);
    // The answer is ignored: an icon doesn't make the folder a document, so it stays open for its
    // contents to be cataloged.
    if (isOpen() && m_reading.wantsIcon && !m_reading.result.hasThumbnail())
        readIcon();
    m_update.catalogingQuickUpdate(m_reading.result, helperFailed());
    return m_answer;
}

void Passage::pass(ReaderStep step)
{
    if (isOpen())
        m_answer = firstOf(step);
}

ReaderAnswer Passage::firstOf(ReaderStep step)
{
    for (const MediaReader *reader : m_readers) {
        if (reader->step != step || !isSwitchedOn(step, m_wanted))
            continue;
        if (const ReaderAnswer answer = ask(*reader); answer != ReaderAnswer::NotTaken)
            return answer;
    }
    return ReaderAnswer::NotTaken;
}

ReaderAnswer Passage::ask(const MediaReader &reader)
{
    // A spared reader has to answer as if it had run. Otherwise, later steps would open a file
    // that is already known.
    if (m_update.spares(reader)) {
        if (!reader.takesFile)
            return ReaderAnswer::NotTaken;
        const ReaderResult &known = m_update.known();
        // Whether a folder is a document comes from the last update, too, but a last-resort reader
        // doesn't make it one.
        m_reading.result.isDocument = known.isDocument && reader.step != ReaderStep::LastResort;
        m_reading.result.documentSize = known.documentSize;
        return ReaderAnswer::Taken;
    }
    // Checked after the known files, so that cancelling matters only when a file would really be
    // opened.
    if (m_reading.context.userDidCancel())
        return ReaderAnswer::Cancelled;
    if (m_wanted.logMediaPaths && reader.label)
        debugLogCFString(m_reading.path, reader.label, 0);
    m_update.willBeRead(reader);
    m_wasRead = true;
    m_reading.context.showFileName(m_reading.name);
    ReaderAnswer answer = ReaderAnswer::NotTaken;
    try {
        answer = reader.read(m_reading);
    } catch (const std::exception &error) { // thrown by a library; other readers may still succeed
        // The answer is still NotTaken here, so firstOf() or sniff() goes on with the next reader.
        TavLog("exception " + QString::fromLocal8Bit(error.what()) + " while reading " + m_reading.path);
    }
    m_reading.context.showFileName({});
    return answer;
}

ReaderAnswer Passage::sniff()
{
    // Taken keeps the last-resort readers away as well.
    if (m_update.sparesSniffing())
        return ReaderAnswer::Taken;
    constexpr quint32 enough = 256;
    const QByteArray bytes = firstBytesOf(m_reading.path, enough);
    // Past the end of a short file, mid() is empty and doesn't match. The row {2, "MMXPR3"}
    // compares the bytes 2 to 7.
    const auto isThere = [&](const MediaReader::Magic &magic) {
        return bytes.mid(magic.offset).startsWith(magic.bytes);
    };
    for (const MediaReader &reader : allReaders()) {
        // Readers that match by name or type get the file in their own steps, so they are skipped
        // here. They are recognized by address, so m_readers must point to the rows of
        // allReaders().
        if (!isSwitchedOn(reader.step, m_wanted) || std::ranges::none_of(reader.magic, isThere)
            || std::ranges::count(m_readers, &reader))
            continue;
        if (const ReaderAnswer answer = ask(reader); answer != ReaderAnswer::NotTaken)
            return answer;
    }
    return ReaderAnswer::NotTaken;
}

ReaderAnswer Passage::readIcon()
{
    // A thumbnail from the last update counts as a reading, so the icon isn't requested again.
    return m_update.known().hasThumbnail() ? ReaderAnswer::Taken : miReadFileFinderIcon(m_reading);
}
}

void lookForDiskError(FileReading &reading, bool readsAll)
{
    constexpr quint64 muchOfPhoto = 16 << 20, page = 4096;
    const ItemData *previous = reading.context.previousVersion();
    // Uses formerItem, because Passage may have set previousItem to 0.
    const ItemRecord *before = previous ? previous->record(reading.formerItem) : nullptr;
    // If the catalog already has findings that a bad reading would replace, up to 16 MB are
    // checked instead of the first 4096 bytes. A denied access is then reported, too.
    const bool replaces = before && hasStoredFindings(*previous, *before);
    const Result error = checkReading(reading.path,
        readsAll       ? wholeFile
            : replaces ? muchOfPhoto
                       : page,
        [&] { return reading.context.userDidCancel(); });
    // If the file has just been moved or deleted, the next update will notice. And files that people have no
    // permission to read are cataloged by name only.
    if (!error || error == Result::Cancelled || error == ENOENT
        || (error == Result::AccessDenied && !replaces))
        return;
    TavForceLog(
        withReason(formatText("Error %i while trying to read %@", {int(error), reading.path}), error));
    // Stored with the item's details, so that a later update can tell that this reading can't be
    // relied on.
    reading.result.details.setData(mustBeReadAgain, diskHasFailed);
}

ReaderAnswer caHandleMetaInfo(FileReading &reading)
{
    constexpr qsizetype shortestCompanion = 4;
    if (reading.context.userDidCancel())
        return ReaderAnswer::Cancelled;
    // The flag is set although no reader sees the file.
    if (reading.name.size() >= shortestCompanion && reading.name.startsWith("._")) {
        reading.record.flags |= ItemFlag::HasMetadata; // "._" files from a Mac contain nothing else
        return ReaderAnswer::NotTaken;
    }
    return Passage(reading).ofFile();
}

ReaderAnswer readBundle(FileReading &reading)
{
    return Passage(reading).ofFolder();
}
