/*
 * Goes once through sorted entries and replaces long runs of consecutively numbered files with one
 * entry per run. foldSequences() lets runAt() measure the run at the front of what is left;
 * runAt() calls step() for pairs of neighbours. Runs that are long enough go to caFoldSequence(),
 * which uses the position found by step() to write the range of numbers into the combined name.
 */
#include "cataloging/walk/sequences.h"

#include "core/files/fileengine.h"
#include "metadata/readers/readers.h"

#include <span>

namespace {
// A position and not a value, so it can be applied to each name of a run: they all have the same
// size.
struct Digits {
    qsizetype start = 0;
    qsizetype length = 0;

    QByteArrayView in(QByteArrayView name) const { return name.sliced(start, length); }
    bool operator==(const Digits &) const = default;
};

struct Run {
    size_t length = 1;
    Digits digits;
};

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// The number in which two names differ, if they differ in nothing else.
std::optional<Digits> differingDigits(QByteArrayView a, QByteArrayView b)
{
    // Numbers of 18 digits fit into 64 bits, so step() can add 1 without overflow.
    constexpr qsizetype mostDigits = 18;
    // This also ends a run where the number gets longer, as from 99 to 100.
    if (a.size() != b.size())
        return {};
    // Counting up by one changes adjacent digits at the end of a number. In frame0009 and
    // frame0010 these are the last two; the loops further down then widen the range to all four
    // digits.
    qsizetype start = std::mismatch(a.begin(), a.end(), b.begin()).first - a.begin();
    qsizetype end = start;
    while (end < a.size() && a[end] != b[end] && isDigit(a[end]) && isDigit(b[end]))
        ++end;
    if (end == start || a.sliced(end) != b.sliced(end))
        return {};
    while (start > 0 && isDigit(b[start - 1]))
        --start;
    while (end < b.size() && isDigit(b[end]))
        ++end;
    return end - start <= mostDigits ? std::optional(Digits{start, end - start}) : std::nullopt;
}

// The position of the number, if the second file directly follows the first.
std::optional<Digits> step(const ScanSource &source, const FoundEntry &first, const FoundEntry &second)
{
    const auto canBeMember = [&](const FoundEntry &entry) {
        return entry.isPlainFile
            && source.database.dbSettingsCanBeSequenceName(fileNameText(entry.name.toByteArray()));
    };
    const QByteArrayView a = first.catalogName(), b = second.catalogName();
    const std::optional<Digits> digits = differingDigits(a, b);
    const bool isNext = digits && digits->in(b).toULongLong() == digits->in(a).toULongLong() + 1;
    return isNext && canBeMember(first) && canBeMember(second) ? digits : std::nullopt;
}

Run runAt(const ScanSource &source, std::span<const FoundEntry> entries)
{
    constexpr size_t freeSteps = 3; // after that, the tree walker fixes the number's position
    Run run;
    for (; run.length < entries.size(); ++run.length) {
        const std::optional<Digits> digits = step(source, entries[run.length - 1], entries[run.length]);
        // The first three steps may each find the number at a different position. From the fourth
        // on, it must be where the step before found it.
        const bool isBound = source.walker == ScanSource::Walker::Tree && run.length > freeSteps;
        if (!digits || (isBound && digits != run.digits))
            break;
        run.digits = *digits;
    }
    return run;
}

FoundEntry caFoldSequence(const ScanSource &source, std::span<const FoundEntry> members, Digits digits)
{
    const bool isList = source.walker == ScanSource::Walker::List;
    quint64 size = isList ? 1 : 0;
    for (const FoundEntry &member : members)
        size += member.record.size();
    QByteArray name = members.front().catalogName().toByteArray();
    const QByteArray range = '[' + digits.in(name).toByteArray() + "..."
        + digits.in(members.back().catalogName()).toByteArray() + " (" + QByteArray::number(members.size())
        + ")]";

    FoundEntry sequence;
    // For the list walker, the file after the first third stands for the sequence: of 240 members,
    // the one with index 80.
    sequence.name = members[isList ? members.size() / 3 : 0].name;
    sequence.values.insert(ItemField::Name, name.replace(digits.start, digits.length, range) + ".sequence");
    sequence.record.setSize(size);
    // Has to come before the type is set, so that readersMayTake() doesn't get a record that is
    // already marked as a sequence.
    sequence.isForReaders = readersMayTake(sequence.name, sequence.record, source.settings);
    sequence.record.type = sequence.record.creator = sequenceCode;
    return sequence;
}
}

void foldSequences(const ScanSource &source, std::vector<FoundEntry> &entries)
{
    const bool isList = source.walker == ScanSource::Walker::List;
    const size_t shortest = isList ? 5 : 6;
    std::vector<FoundEntry> folded;
    for (std::span<FoundEntry> rest = entries; !rest.empty();) {
        const Run run = runAt(source, rest);
        // The number of entries that stay separate. From five files 0001 to 0005, the list walker
        // gets 0001 and a sequence [0002...0005 (4)], while the tree walker leaves all five alone.
        // With six, the tree walker gets 0 here and combines them all.
        const size_t single = run.length < shortest ? run.length : isList ? 1 : 0;
        std::move(rest.begin(), rest.begin() + qptrdiff(single), std::back_inserter(folded));
        if (single < run.length)
            folded.push_back(caFoldSequence(source, rest.subspan(single, run.length - single), run.digits));
        rest = rest.subspan(run.length);
    }
    entries = std::move(folded);
}
