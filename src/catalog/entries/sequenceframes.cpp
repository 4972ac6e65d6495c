/*
 * Parses the name of an image sequence into fixed text and a number range, then matches the names
 * of real files against it. SequenceFrames does this for a name without its folder, while
 * firstFrameOfSequence() works on the whole path and doesn't look at the disk.
 */
#include "catalog/entries/sequenceframes.h"

#include "core/files/filelookups.h"

#include <QRegularExpression>
#include <algorithm>

// Captures the text before the range, its first and last number, and the text after it.
static QRegularExpressionMatch matchOfSequence(const QString &path)
{
    static const QRegularExpression form(R"(^(.*)\[(\d+)\.\.\.(\d+)(?: \(\d+\))?\](.*)\.sequence$)",
        QRegularExpression::DotMatchesEverythingOption | QRegularExpression::CaseInsensitiveOption);
    return form.match(path);
}

SequenceFrames::SequenceFrames(const QString &sequenceName)
{
    const QRegularExpressionMatch match = matchOfSequence(sequenceName);
    // The default range from 1 to 0 is empty, so contain() rejects all names.
    if (!match.hasMatch())
        return;
    m_before = match.captured(1).toUtf8();
    m_after = match.captured(4).toUtf8();
    m_digits = match.capturedLength(2);
    m_first = match.captured(2).toULongLong();
    m_last = match.captured(3).toULongLong();
}

bool SequenceFrames::contain(QByteArrayView name) const
{
    // The exact length keeps the text before and after from overlapping and makes the slice below
    // valid.
    if (name.size() != m_before.size() + m_digits + m_after.size() || !name.startsWith(m_before)
        || !name.endsWith(m_after))
        return false;
    const QByteArrayView number = name.sliced(m_before.size(), m_digits);
    const quint64 frame = number.toULongLong();
    // toULongLong() also accepts a sign or spaces, as in "+012", so each character must be a
    // digit.
    return std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; }) && frame >= m_first
        && frame <= m_last;
}

QStringList framesOfSequence(const QString &path)
{
    const QString folder = path.section('/', 0, -2) + '/';
    const SequenceFrames frames(path.section('/', -1));
    QStringList paths;
    for (const QString &name : feFileNames(folder)) {
        if (frames.contain(name.toUtf8()))
            paths << folder + name;
    }
    return paths;
}

QString firstFrameOfSequence(const QString &path)
{
    const QRegularExpressionMatch match = matchOfSequence(path);
    // Otherwise, a folder in the path has such a name.
    const bool isSequence = match.hasMatch() && !match.captured(4).contains('/');
    // "a/frame[0001...0240].tif.sequence" gives "a/frame0001.tif".
    return isSequence ? match.captured(1) + match.captured(2) + match.captured(4) : path;
}
