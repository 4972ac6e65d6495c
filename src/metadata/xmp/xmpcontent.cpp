/*
 * Builds a readable text from XMP that describes how a file was made: track markers, ingredients,
 * project path, and astronomy values. Each helper returns an empty text if its part is absent, so
 * the parts can simply be joined. The details from the serialized packet are added only if one of
 * the first three parts exists, while astronomy values stand on their own.
 */
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "metadata/xmp/xmpmeta.h"
#include "metadata/xmp/xmpreading.h"

using namespace XmpSchema;

namespace {
// Returns path[2]/prefix:field.
QByteArray itemPath(const QByteArray &path, int item, const char *field = "")
{
    return path + '[' + QByteArray::number(item) + ']' + field;
}

// Reads frames per second from a text such as f30000s1001 or f25. Returns 0 for any other text.
double frameRate(const QString &text)
{
    // In f30000s1001, the number after f is divided by the one after s, which gives about 29.97.
    // In f25 there is no s, so the divisor is 1.
    const qsizetype f = text.indexOf('f', 0, Qt::CaseInsensitive);
    const qsizetype s = text.indexOf('s', f + 1, Qt::CaseInsensitive);
    if (f < 0)
        return 0;
    const qint64 frames = leadingNumber(QStringView(text).sliced(f + 1)).value_or(0);
    const qint64 seconds = s < 0 ? 1 : leadingNumber(QStringView(text).sliced(s + 1)).value_or(0);
    return seconds > 0 ? double(frames) / double(seconds) : 0;
}

// Returns a column with a time. XMP has it as a number of frames; empty if there is none.
QString timeColumn(const std::optional<QString> &frames, double rate)
{
    // A missing time becomes -1 and gives no column, but a text without a number counts as frame 0
    // and does give one.
    const qint64 count = frames ? leadingNumber(*frames).value_or(0) : -1;
    if (count < 0)
        return {};
    constexpr double longest = 1e9; // tenths of seconds
    // 90 frames at 30 per second are 30 tenths. Without a usable rate the time is 0, which avoids
    // a division by zero. The upper limit keeps the conversion to an integer in range.
    const double tenths = rate > 0 ? qMin(double(count) / rate * 10, longest) : 0;
    return "\t\t" + timeStringForTime(quint64(tenths));
}

QString markerLine(const XmpMeta &meta, const QByteArray &marker, double rate)
{
    // The comment has priority over the name. A marker with neither gets no line, even if it has
    // times.
    QString text = meta.property(xmpDM, marker + "/xmpDM:comment").value_or(QString());
    if (text.isEmpty())
        text = meta.property(xmpDM, marker + "/xmpDM:name").value_or(QString());
    if (text.isEmpty())
        return {};
    return text + timeColumn(meta.property(xmpDM, marker + "/xmpDM:startTime"), rate)
        + timeColumn(meta.property(xmpDM, marker + "/xmpDM:duration"), rate) + '\n';
}

QString trackMarkers(const XmpMeta &meta)
{
    const int tracks = meta.itemCount(xmpDM, "Tracks");
    if (tracks == 0)
        return {};
    // The first track's rate is used for the markers of all tracks.
    const double rate = frameRate(meta.property(xmpDM, "Tracks[1]/xmpDM:frameRate").value_or(QString()));
    QString content = "Track marker\nName/Comment\t\tStart\t\tDuration\n";
    // XMP counts array items from 1, so the loops include the last number.
    for (int track = 1; track <= tracks; ++track) {
        const QByteArray markers = itemPath("Tracks", track, "/xmpDM:markers");
        const int count = meta.itemCount(xmpDM, markers);
        for (int marker = 1; marker <= count; ++marker)
            content += markerLine(meta, itemPath(markers, marker), rate);
    }
    return content + '\n';
}

QString ingredients(const XmpMeta &meta)
{
    const int count = meta.itemCount(xmpMM, "Ingredients");
    QStringList files;
    for (int item = 1; item <= count; ++item) {
        const std::optional<QString> file =
            meta.property(xmpMM, itemPath("Ingredients", item, "/stRef:filePath"));
        if (file && !file->isEmpty())
            files.append(PMRStringCreateURLUnescaped(*file));
    }
    // The heading depends on the number of items, not of paths: it also appears if no ingredient
    // has a path.
    return count == 0 ? QString() : "Ingredients:\n\n" + files.join('\n') + '\n';
}

QString projectPath(const XmpMeta &meta)
{
    const std::optional<QString> path = meta.property(creatorAtom, "macAtom/creatorAtom:posixProjectPath");
    return path ? "\nProject path:\n\n" + *path + "\n\n" : QString();
}

QString masterDetails(const XmpMeta &meta)
{
    QString details;
    // Searches the serialized text instead of asking for properties, so a value is found only if
    // its tag fits on one line.
    const auto lines = QString::fromUtf8(meta.serialize()).split('\n');
    for (const QString &line : lines) {
        QString tag, value;
        if (line.contains("m9slave_", Qt::CaseInsensitive) && xmlExtractTag(line, &tag, &value))
            details += tag + " = " + value + '\n';
    }
    return details.isEmpty() ? QString() : "Details:\n\n" + details;
}

QString astronomyValues(const XmpMeta &meta)
{
    // isList has to match how XMP stores the property, because lists are read with items() and
    // single values with property().
    static constexpr struct {
        const char *name;
        bool isList = false;
    } table[] = {
        {"ID"},
        {"ResourceID"},
        {"ResourceURL"},
        {"ReferenceURL"},
        {"MetadataDate"},
        {"Type"},
        {"Distance", true},
        {"Distance.Notes"},
        {"Instrument", true},
        {"Facility", true},
        {"Subject.Category", true},
        {"Image.ProductQuality"},
        {"Spatial.CoordsystemProjection"},
        {"Spatial.ReferencePixel", true},
        {"Spatial.ReferenceDimension", true},
        {"Spatial.ReferenceValue", true},
        {"Spatial.Scale", true},
        {"Spatial.Quality"},
        {"Spatial.CoordinateFrame"},
        {"Spatial.Rotation"},
        {"Spectral.ColorAssignment", true},
    };
    QString values;
    for (const auto &row : table) {
        const QString value = row.isList ? meta.items(astronomy, row.name).join(", ")
                                         : meta.property(astronomy, row.name).value_or(QString());
        // The two kinds look different: a single value gives "AVM Type: x", a list gives "AVM
        // Distance 1, 2".
        if (!value.isEmpty())
            values += QLatin1String("AVM ") + row.name + (row.isList ? " " : ": ") + value + '\n';
    }
    return values;
}
}

QString xmpContentText(const XmpMeta &meta)
{
    constexpr qsizetype longest = 1 << 20;
    QString content = trackMarkers(meta) + ingredients(meta) + projectPath(meta);
    // Must come before the astronomy values are added, or these alone would also bring in the
    // details.
    if (!content.isEmpty())
        content += masterDetails(meta);
    return (content + astronomyValues(meta)).left(longest);
}
