#include "metadata/writing/tooledit.h"

#include "core/text/strings.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/toolfile.h"

// Old IPTC has little room for texts. exiftool would cut them within a sign.
static QString cutForIptc(const QString &tag, const QString &text)
{
    static const QHash<QString, qsizetype> rooms = {{"IPTC:Caption-Abstract", 2000}, {"IPTC:Contact", 128},
        {"IPTC:CopyrightNotice", 128}, {"IPTC:Country-PrimaryLocationName", 64}, {"IPTC:Headline", 256},
        {"IPTC:Keywords", 64}, {"IPTC:ObjectName", 64}, {"IPTC:SpecialInstructions", 256}};
    constexpr qsizetype usualRoom = 32;
    return QString::fromUtf8(cutUtf8(text.toUtf8(), rooms.value(tag, usualRoom)));
}

void ToolEdit::set(const QString &tag, const QStringList &values)
{
    Change change = {tag, values};
    if (tag.startsWith("IPTC:")) {
        for (QString &value : change.values)
            value = cutForIptc(tag, value);
    }
    if (!isIn(m_file, change))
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

// Positions come back in another spelling: one number, or those of a film with the altitude last.
static bool isSamePlace(const QString &wanted, const QString &written)
{
    constexpr double roundings[] = {1e-5, 1e-5, 1e-3}; // degrees, of which these are a metre, and metres
    const QStringList a = wanted.split(' '), b = written.split(' ');
    bool isSame = a.size() == b.size() && a.size() <= std::ssize(roundings);
    for (qsizetype i = 0; isSame && i < a.size(); ++i) {
        bool isNumber = false, isOther = false;
        const double distance = std::abs(a[i].toDouble(&isNumber) - b[i].toDouble(&isOther));
        isSame = isNumber && isOther && distance <= roundings[i];
    }
    return isSame;
}

bool ToolEdit::isIn(const ToolFile &file, const Change &change)
{
    const bool isPlace = change.tag.contains("GPS");
    return std::ranges::equal(
        change.values, file.tags.value(change.tag), [=](const QString &wanted, const QString &written) {
            return wanted == written || (isPlace && isSamePlace(wanted, written));
        });
}

bool ToolEdit::isIn(const ToolFile &file) const
{
    return std::ranges::all_of(m_changes, [&](const Change &change) { return isIn(file, change); });
}
