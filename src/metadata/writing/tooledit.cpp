#include "metadata/writing/tooledit.h"

#include "metadata/tags/exiftool.h"
#include "metadata/writing/toolfile.h"

void ToolEdit::set(const QString &tag, const QStringList &values)
{
    const Change change = {tag, values};
    if (!isIn(m_file, change))
        m_changes.append(change);
}

QStringList ToolEdit::changedTags() const
{
    QStringList tags;
    for (const Change &change : m_changes)
        tags.append(change.tag);
    return tags;
}

std::optional<QString> ToolEdit::newValue(const QString &tag) const
{
    const auto change = std::ranges::find(m_changes, tag, &Change::tag);
    return change == m_changes.end() ? std::nullopt : std::optional(change->values.value(0));
}

QStringList ToolEdit::arguments() const
{
    QStringList arguments;
    for (const Change &change : m_changes) {
        if (change.values.isEmpty())
            arguments.append('-' + change.tag + '=');
        for (const QString &value : change.values)
            arguments.append('-' + change.tag + '=' + exifToolEntities(value));
    }
    return arguments;
}

// exiftool returns positions in a different format: one number or, for videos, all of them with the altitude
// last.
static bool isSamePlace(const QString &wanted, const QString &written)
{
    // For latitude and longitude in degrees (about one meter), and for the altitude in meters.
    constexpr double roundings[] = {1e-5, 1e-5, 1e-3};
    const QStringList a = wanted.split(' '), b = written.split(' ');
    bool isSame = a.size() == b.size() && a.size() <= std::ssize(roundings);
    for (qsizetype i = 0; isSame && i < a.size(); ++i) {
        bool isNumber = false, isOther = false;
        const double distance = std::abs(a[i].toDouble(&isNumber) - b[i].toDouble(&isOther));
        isSame = isNumber && isOther && distance <= roundings[i];
    }
    return isSame;
}

// exiftool drops white space at the end of most EXIF texts when it reads them, and XML has only one kind of
// line break.
static QString asRead(QString text)
{
    text.replace("\r\n", "\n").replace('\r', '\n');
    while (!text.isEmpty() && text.back().isSpace())
        text.chop(1);
    return text;
}

bool ToolEdit::isIn(const ToolFile &file, const Change &change)
{
    const bool isPlace = change.tag.contains("GPS");
    QStringList found = file.tags.value(change.tag);
    if (change.values.size() == 1)
        found.removeDuplicates(); // PNG files can have EXIF data twice, and exiftool changes both
    return std::ranges::equal(change.values, found, [=](const QString &wanted, const QString &written) {
        return asRead(wanted) == asRead(written) || (isPlace && isSamePlace(wanted, written));
    });
}

bool ToolEdit::isIn(const ToolFile &file) const
{
    return std::ranges::all_of(m_changes, [&](const Change &change) { return isIn(file, change); });
}
