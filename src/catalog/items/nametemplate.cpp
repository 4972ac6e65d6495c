/*
 * Makes new names for items from a template such as "[exif-year] [index]". The constructor splits
 * the text once into plain parts and pointers to rows of the variable table, which is static, so
 * they stay valid. For each item, newItemName() joins the parts, takes the values from a callback,
 * and replaces characters that don't fit in a name. It then guards against hidden or empty names
 * and appends the extension of the item's file.
 */
#include "catalog/items/nametemplate.h"

#include "catalog/items/itemgetters.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/kindtext.h"
#include "catalog/records/fields.texts.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"

#include <QRegularExpression>
#include <algorithm>

// newItemName() recognizes these two variables by comparing pointers, so the table has to use
// these arrays and not literals with the same text.
static constexpr char counter[] = "[index]";
static constexpr char oldName[] = "[name]";

static QString nameWithoutExtension(const VextalItem &item)
{
    const QString name = item.nameNoSuffix();
    // A null name leaves the placeholder itself in the result; an empty one that isn't null is
    // used as it is.
    return name.isNull() ? QString(oldName) : name;
}

// The template argument gives each date part its own function, as the table's function pointers
// take nothing but the item.
template <ExifTag::Code part>
static QString captureDate(const VextalItem &item)
{
    return item.exifTag(part);
}

static QString yearInTwoDigits(const VextalItem &item)
{
    return item.exifTag(ExifTag::Year).right(2);
}

std::span<const NameVariable> NameVariable::all()
{
    // Each name ends with its only "]", so none is the beginning of another, and the order of the
    // rows doesn't affect which one matches.
    static const NameVariable table[] = {
        {counter, File, "", Text::Counter, nullptr},
        {oldName, File, "", Text::OldName, nullptr, nameWithoutExtension},

        {"[exif-maker]", Photo, "EXIF", Text::CameraMaker, "EXIFCameraMaker"},
        {"[exif-model]", Photo, "EXIF", Text::CameraModel, "EXIFCameraModel"},
        {"[exif]", Photo, "", Text::CaptureDateAndTime, "EXIFDateString"},
        {"[exif-day]", Photo, "", Text::CaptureDay, nullptr, captureDate<ExifTag::Day>},
        {"[exif-month]", Photo, "", Text::CaptureMonth, nullptr, captureDate<ExifTag::Month>},
        {"[exif-year]", Photo, "", Text::CaptureYear, nullptr, captureDate<ExifTag::Year>},
        {"[exif-year2]", Photo, "", Text::CaptureYearInTwoDigits, nullptr, yearInTwoDigits},
        {"[exif-hour]", Photo, "", Text::CaptureHour, nullptr, captureDate<ExifTag::Hour>},
        {"[exif-minute]", Photo, "", Text::CaptureMinute, nullptr, captureDate<ExifTag::Minute>},
        {"[exif-seconds]", Photo, "", Text::CaptureSecond, "EXIFCaptureDateSecondsString"},
        {"[exif-milliseconds]", Photo, "", Text::CaptureMillisecond, "EXIFCaptureDateMillisecondsString"},
        {"[imageID]", Photo, "EXIF", Text::ImageID, "EXIFImageID"},

        {"[xmp-jobID]", Xmp, "XMP", Text::JobID, "IPTCJobID"},
        {"[xmp-usage]", Xmp, "XMP", Text::UsageTerms, "IPTCUsageTerms"},
        {"[xmp-location]", Xmp, "XMP", Text::Location, "IPTCLocation"},
        {"[xmp-objectname]", Xmp, "XMP", Text::Title, "IPTCObjectName"},
        {"[xmp-headline]", Xmp, "XMP", Text::Headline, "XMPHeadline"},

        {"[ID3-title]", Id3, "ID3", Text::Title, "ID3Title"},
        {"[ID3-album]", Id3, "ID3", Text::Album, "ID3Album"},
        {"[ID3-artist]", Id3, "ID3", Text::Artist, "ID3Artist"},
        {"[ID3-composer]", Id3, "ID3", Text::Composer, "ID3Composer"},
        {"[ID3-tracknumber]", Id3, "ID3", Text::Track, "ID3TracknumberOnly"},
        {"[ID3-year]", Id3, "ID3", Text::Year, "ID3Year"},
        {"[ID3-genre]", Id3, "ID3", Text::Genre, "ID3Genre"},
        {"[ID3-ISRC]", Id3, "ID3", Text::ISRC, "ID3ISRC"},
        {"[ID3-comment]", Id3, "ID3", Text::Comment, "ID3Comment"},
    };
    return table;
}

QString NameVariable::menuTitle() const
{
    // Trimming removes the space that an empty source leaves in front.
    return QString("%1 %2 %3").arg(source, title(), name).trimmed();
}

QString NameVariable::value(const VextalItem &item) const
{
    // The counter has neither function nor getter and gives an empty text here; newItemName()
    // fills it in from the index.
    if (ownValue)
        return ownValue(item);
    return getter ? itemText(item, QString(getter)) : QString();
}

// Colons are allowed only if the item's name already has them.
static QString fitForName(QString text, bool keepsColons = false)
{
    // Replaces one character by one: "AC/DC: Live" becomes "AC-DC. Live".
    for (QChar &c : text) {
        if (c == '/')
            c = '-';
        else if (c.category() == QChar::Other_Control)
            c = ' ';
        else if (c == ':' && !keepsColons)
            c = '.';
    }
    return text;
}

QString NameTemplate::counterText(const QString &startNumber, quint32 index)
{
    // Start "007" and index 5 give 12, padded to "012". Start "98" and index 5 give "103", because
    // padding doesn't shorten. Without a leading number, counting starts at 0.
    const QString number = QString::number(leadingNumber(withPlainDigits(startNumber)).value_or(0) + index);
    return number.rightJustified(startNumber.size(), '0');
}

NameTemplate::NameTemplate(const QString &text)
{
    // Where the plain text that isn't stored yet begins.
    qsizetype plainStart = 0;
    const auto endPlainText = [&](qsizetype end) {
        if (end > plainStart)
            m_parts.push_back({fitForName(text.sliced(plainStart, end - plainStart))});
    };
    for (qsizetype at = text.indexOf('['); at >= 0; at = text.indexOf('[', at)) {
        const QStringView rest = QStringView(text).sliced(at);
        const auto variable = std::ranges::find_if(NameVariable::all(),
            [&](const NameVariable &one) { return rest.startsWith(QLatin1String(one.name)); });
        // An unknown bracket stays plain text, since plainStart doesn't move. The search goes on
        // at the next character, so "[[name]" gives a "[" followed by the variable.
        if (variable == NameVariable::all().end()) {
            ++at;
            continue;
        }
        endPlainText(at);
        m_parts.push_back({{}, &*variable});
        at += qsizetype(qstrlen(variable->name));
        plainStart = at;
    }
    endPlainText(text.size());
}

QString NameTemplate::newItemName(const VextalItem &item, quint32 index, const QString &startNumber) const
{
    return newItemName(
        item, index, startNumber, [&item](const NameVariable &variable) { return variable.value(item); });
}

QString NameTemplate::newItemName(
    const VextalItem &item, quint32 index, const QString &startNumber, const ValueOf &valueOf) const
{
    QString result;
    for (const auto &[text, variable] : m_parts) {
        if (!variable)
            result += text;
        else if (variable->name == counter)
            result += counterText(startNumber, index);
        else
            result += fitForName(valueOf(*variable), variable->name == oldName);
    }
    const QString name = item.name();
    // A title like "...And Justice for All" would hide the file, and the next update of its catalog would
    // drop it.
    if (result.startsWith('.') && !name.startsWith('.'))
        result.remove(QRegularExpression("^[.\\s]+"));
    // Checked after the leading dots are gone, because a title of "..." is empty by now. The old
    // name then takes over, for files without its suffix, which is appended below. Spaces around
    // other results are kept.
    const QString meant = result.trimmed();
    if (meant.isEmpty() || meant == "." || meant == "..")
        result = item.isFolder() ? name : item.nameNoSuffix();
    // People may have given the item a name without one in the catalog.
    const QString file = item.fileName();
    // A dot in a folder's name starts no extension. For a file "IMG_1.JPG", the result "Beach 012"
    // becomes "Beach 012.JPG"; an extension written in the template isn't removed.
    const QStringView extension = item.isFolder() ? QStringView() : pathExtension(file);
    if (!extension.isEmpty())
        result.append(QChar('.')).append(extension);
    return result;
}
