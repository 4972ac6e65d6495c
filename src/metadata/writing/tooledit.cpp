#include "metadata/writing/tooledit.h"

#include "metadata/tags/exiftool.h"
#include "metadata/writing/toolfile.h"

void ToolEdit::set(const QString &tag, const QStringList &values)
{
    if (const Change change = {tag, values}; !isIn(m_file, change))
        m_changes.append(change);
}

QStringList ToolEdit::changedTags(const char *group) const
{
    QStringList tags;
    for (const Change &change : m_changes) {
        if (change.tag.startsWith(group))
            tags.append(change.tag);
    }
    return tags;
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

// Numbers come back in another spelling, and old IPTC has no room for long texts.
static bool isSameValue(const QString &wanted, const QString &written, bool mayBeCut)
{
    constexpr double rounding = 1e-5;
    if (wanted == written || (mayBeCut && !written.isEmpty() && wanted.startsWith(written)))
        return true;
    bool isNumber = false, isOther = false;
    const double a = wanted.toDouble(&isNumber), b = written.toDouble(&isOther);
    return isNumber && isOther && std::abs(a - b) <= rounding * std::max(1.0, std::abs(a));
}

bool ToolEdit::isIn(const ToolFile &file, const Change &change)
{
    const bool mayBeCut = change.tag.startsWith("IPTC:");
    return std::ranges::equal(change.values, file.tags.value(change.tag),
        [&](const QString &a, const QString &b) { return isSameValue(a, b, mayBeCut); });
}

bool ToolEdit::isIn(const ToolFile &file) const
{
    return std::ranges::all_of(m_changes, [&](const Change &change) { return isIn(file, change); });
}
