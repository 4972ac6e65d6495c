/*
 * Turns media information into texts and numbers for display. findFormat looks up the row for the
 * type code, and the functions in that row know how their format uses the values. Videos take
 * another path, because one function describes them all. Durations may need the item's details
 * too, as the media information has only 16 bits for them.
 */
#include "catalog/media/mediatexts.h"

#include "catalog/media/mediaformats.h"
#include "catalog/records/records.texts.h"
#include "core/base/format.h"
#include "core/base/results.h"
#include "core/text/textformats.h"

namespace {
const MediaFormat *findFormat(const tmMediaInfo &info)
{
    // The tables are searched one after the other, and the first row with this type wins. The
    // result points to the row itself, not to a copy.
    for (const auto &formats : {audioMediaFormats(), photoMediaFormats(), documentMediaFormats()}) {
        for (const MediaFormat &format : formats) {
            if (format.type == info.tmmiType)
                return &format;
        }
    }
    return nullptr;
}

std::optional<quint32> audioValue(AudioValue::Code selector, const tmMediaInfo &info)
{
    const MediaFormat *format = findFormat(info);
    // A row without this function belongs to a format that has no audio values, such as a photo.
    if (!format || !format->audioValues)
        return std::nullopt;
    const AudioValues values = format->audioValues(info);
    switch (selector) {
    case AudioValue::BitRate:
        return values.bitRate;
    case AudioValue::SampleRate:
        return values.sampleRate;
    case AudioValue::BitsPerSample:
        return values.bitsPerSample;
    case AudioValue::Channels:
        return values.channels;
    default:
        return std::nullopt;
    }
}
}

QString miGetMediaInfoStringRef(const tmMediaInfo &info, const ItemDetails &details)
{
    if (miIsVideoMediaInfo(info))
        return miGetVideoMediaInfoString(info, details);
    const MediaFormat *format = findFormat(info);
    if (!format || !format->text)
        return {};
    // The duration is worked out for each format, but it's 0 for photos and documents.
    return format->text(info, PMRStringMakeDurationString(quint32(miGetDuration(info, details))));
}

quint64 miGetDuration(const tmMediaInfo &info, const ItemDetails &details)
{
    constexpr quint16 tooLong = 65535;
    if (!miIsAudioMediaInfo(info) && !miIsVideoMediaInfo(info))
        return 0;
    const quint16 seconds = info.tmmiSortValue1;
    // Both 0 and 65535 mean that the detail may know more. With 65535 here and 70000 in the
    // detail, the result is 70000. If the detail gives 0, the stored value is returned.
    const quint64 whole = seconds == 0 || seconds == tooLong ? details.number(ItemDetail::Duration) : 0;
    return whole != 0 ? whole : seconds;
}

QString groupedSizeText(quint32 width, quint32 height)
{
    if (width == 0 || height == 0)
        return {};
    return formatText(
        "%@ x %@", {PMRStringMakeGroupedNumberString(width), PMRStringMakeGroupedNumberString(height)});
}

QString miGetPhotoInfo(const tmMediaInfo &info, PhotoText::Code kind)
{
    const quint32 width = miGetWidth(info);
    const quint32 height = miGetHeight(info);
    const bool isFits = info.tmmiType == MediaType::Fits;
    const MediaFormat *format = findFormat(info);
    // For FITS, this value is the width and must not be shown as a resolution.
    const quint32 resolution = isFits ? 0 : info.tmmiValue1 & 0xFFFF;

    switch (kind) {
    case PhotoText::PixelSize:
        if (isFits && width && height)
            return formatText("%u x %u", {width, height});
        return groupedSizeText(width, height);
    case PhotoText::Format:
        return format && format->photoFormat ? format->photoFormat(info) : QString();
    case PhotoText::Resolution:
        return resolution == 0 ? QString() : formatText("%u dpi", {resolution});
    default:
        return {};
    }
}

int miGetAudioInfo(AudioValue::Code selector, const tmMediaInfo &info, quint32 *value)
{
    // The caller's value is set even on failure, to 0, so the pointer must be valid. A stored 0
    // still counts as Ok.
    const std::optional<quint32> found = audioValue(selector, info);
    *value = found.value_or(0);
    return found ? Result::Ok : Result::Failed;
}

QString miGetAudioString(AudioText::Code kind, const tmMediaInfo &info)
{
    // Unlike miGetAudioInfo, this treats a stored 0 like a missing value: make is called only for
    // other numbers.
    const auto text = [&info](AudioValue::Code selector, auto &&make) {
        const quint32 value = audioValue(selector, info).value_or(0);
        return value == 0 ? QString() : make(value);
    };
    switch (kind) {
    case AudioText::Duration:
        // Uses just the stored 16 bits, since there are no item details here to ask for a longer
        // duration.
        return info.tmmiSortValue1 == 0 ? QString("") : PMRStringMakeDurationString(info.tmmiSortValue1);
    case AudioText::BitRate:
        return text(AudioValue::BitRate, [](quint32 rate) {
            return formatText("%u%@", {rate, Text::BitRateUnit()});
        });
    case AudioText::SampleRate:
        return text(AudioValue::SampleRate,
            [](quint32 rate) { return formatText("%@ Hz", {PMRStringMakeGroupedNumberString(rate)}); });
    case AudioText::Channels:
        return text(AudioValue::Channels, [](quint32 channels) { return QString::number(channels); });
    default:
        return {};
    }
}
