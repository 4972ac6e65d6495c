/*
 * Describes audio files from the few numbers that a media record has for them, both as a line of
 * text and as separate values. The numeric fields mean something else in each format: tmmiValue1
 * is the sample rate for MP3 but the channels for AIFF. The text function and the values function
 * of a format must therefore read them in the same way. The table at the end pairs these functions
 * with the media types, and audioMediaFormats() hands it out. Finding the ID in a Broadcast Wave
 * comment is independent of this.
 */
#include "catalog/media/media.texts.h"
#include "catalog/media/mediaformats.h"
#include "catalog/records/records.texts.h"
#include "core/base/format.h"
#include "core/text/textformats.h"
#include "core/values/conversions.h"

#include <QtEndian>
#include <algorithm>

namespace {

QString grouped(quint32 number)
{
    return PMRStringMakeGroupedNumberString(number);
}

// For surround sound, the number of channels is replaced by one of these codes.
struct SurroundLayout {
    quint32 code;
    quint32 channels;
    const char *name;
};
// The two bytes of a code spell its name, and their sum is the number of channels: 0x0501 is "5.1"
// with 5 + 1 = 6.
constexpr SurroundLayout surroundLayouts[] = {
    {0x0501, 6, "5.1"},
    {0x0601, 7, "6.1"},
    {0x0701, 8, "7.1"},
    {0x0801, 9, "8.1"},
};

// Returns null for a plain number of channels, which the callers then use as it is.
const SurroundLayout *findSurroundLayout(quint32 code)
{
    const auto *found = std::find_if(std::begin(surroundLayouts), std::end(surroundLayouts),
        [code](const SurroundLayout &layout) { return layout.code == code; });
    return found == std::end(surroundLayouts) ? nullptr : found;
}

// 0x0501 gives 6, while 2 isn't in the table and stays 2.
quint32 channelCount(quint32 code)
{
    const SurroundLayout *layout = findSurroundLayout(code);
    return layout ? layout->channels : code;
}

QString surroundText(quint32 code)
{
    const SurroundLayout *layout = findSurroundLayout(code);
    return layout ? QString::fromLatin1(layout->name) : QString::number(code);
}

// For MP3, 1 in the last value means a variable bit rate.
QString mp3Text(const tmMediaInfo &info, const QString &duration)
{
    return (info.tmmiValue2 == 1 ? Text::VariableMp3Summary : Text::Mp3Summary)(
        duration, info.tmmiSortValue2, grouped(info.tmmiValue1));
}

AudioValues mp3Values(const tmMediaInfo &info)
{
    return {.bitRate = info.tmmiSortValue2, .sampleRate = info.tmmiValue1, .channels = 2};
}

QString aiffText(const tmMediaInfo &info, const QString &duration)
{
    // Mono has its own wording; other values go through surroundText(), so that 2 is shown as "2"
    // and 0x0601 as "6.1".
    if (info.tmmiValue1 == 1)
        return formatText(
            "%@  AIFF mono %i bit %@ Hz", {duration, info.tmmiValue2, grouped(info.tmmiSortValue2)});
    return formatText("%@  AIFF %@ channels %i bit %@ Hz",
        {duration, surroundText(info.tmmiValue1), info.tmmiValue2, grouped(info.tmmiSortValue2)});
}

AudioValues aiffValues(const tmMediaInfo &info)
{
    return {.sampleRate = info.tmmiSortValue2,
        .bitsPerSample = info.tmmiValue2,
        .channels = channelCount(info.tmmiValue1)};
}

// The high half of the value for the channels contains the bit rate.
AudioValues wavValues(const tmMediaInfo &info)
{
    // Only the lowest byte counts: 0x05830002 has 1411 in its high half and gives 2 channels.
    return {.sampleRate = info.tmmiSortValue2,
        .bitsPerSample = info.tmmiValue2,
        .channels = info.tmmiValue1 & 0xFF};
}

QString wavText(const tmMediaInfo &info, const QString &duration)
{
    // Goes through wavValues() so that the bit rate is masked off in one place. The channels are
    // set there in every case, so the optional can be dereferenced.
    const quint32 channels = *wavValues(info).channels;
    if (channels == 1)
        return formatText(
            "%@  WAV mono %i bit %@ Hz", {duration, info.tmmiValue2, grouped(info.tmmiSortValue2)});
    return formatText("%@  WAV %i channels %i bit %@ Hz",
        {duration, channels, info.tmmiValue2, grouped(info.tmmiSortValue2)});
}

QString cdTrackText(const tmMediaInfo &, const QString &duration)
{
    return duration;
}

AudioValues cdTrackValues(const tmMediaInfo &)
{
    // These are fixed for audio CDs: 44,100 samples × 16 bits × 2 channels are 1,411,200 bits per
    // second, or 1411 kbps.
    return {.bitRate = 1411, .sampleRate = 44100, .bitsPerSample = 16, .channels = 2};
}

QString aacText(const tmMediaInfo &info, const QString &duration)
{
    QString text = duration + QLatin1String("  AAC");
    // Zero means that the number isn't known, so it's left out. With 2 channels and a rate of 256,
    // the text continues with "  AAC 2 channels  256" and the unit.
    if (info.tmmiValue1 != 0)
        text += info.tmmiValue1 == 1 ? QString(" mono") : formatText(" %li channels", {info.tmmiValue1});
    if (info.tmmiSortValue2 != 0)
        text += formatText("  %li%@", {info.tmmiSortValue2, Text::BitRateUnit()});
    return text;
}

AudioValues aacValues(const tmMediaInfo &info)
{
    // Unlike the text, which omits an unknown number of channels, this assumes stereo. Apple
    // Lossless uses this function too, so a change affects both formats.
    return {.bitRate = info.tmmiSortValue2, .channels = info.tmmiValue1 == 0 ? 2 : info.tmmiValue1};
}

QString flacText(const tmMediaInfo &info, const QString &duration)
{
    QString text = duration + QLatin1String("  FLAC");
    // For FLAC, the channels are in tmmiValue2 and the sample rate is in tmmiValue1, the reverse
    // of AAC, where tmmiValue1 has the channels.
    if (info.tmmiValue2 != 0)
        text += formatText(" %u channels", {info.tmmiValue2});
    return info.tmmiValue1 == 0 ? text : formatText("%@ %@ Hz", {text, grouped(info.tmmiValue1)});
}

AudioValues flacValues(const tmMediaInfo &info)
{
    return {.sampleRate = info.tmmiValue1, .channels = info.tmmiValue2};
}

QString appleLosslessText(const tmMediaInfo &, const QString &duration)
{
    return formatText("%@  Apple Lossless", {duration});
}

QString soundDesignerText(const tmMediaInfo &info, const QString &duration)
{
    // Both formats take the same arguments in the same order; only the plural differs.
    return formatText(
        info.tmmiValue1 == 1 ? "%@  SD2 %i bit, %li Hz, %li channel" : "%@  SD2 %i bit, %li Hz, %li channels",
        {duration, info.tmmiValue2, info.tmmiSortValue2, info.tmmiValue1});
}

AudioValues soundDesignerValues(const tmMediaInfo &info)
{
    return {.sampleRate = info.tmmiSortValue2, .bitsPerSample = info.tmmiValue2, .channels = info.tmmiValue1};
}

// For CAF, the value contains the name of the encoding with the last character first.
QString cafText(const tmMediaInfo &info, const QString &duration)
{
    // The lowest byte is the first character, so little-endian order puts the bytes in reading
    // order: 0x6D63706C becomes 6C 70 63 6D, which is "lpcm".
    const QString encoding = PMRStringMakeOSTypeString(qToLittleEndian(info.tmmiSortValue2));
    if (info.tmmiValue1 == 1)
        return formatText("%@  CAF mono '%@' %@ Hz", {duration, encoding, grouped(info.tmmiValue2)});
    return formatText(
        "%@  CAF %i channels '%@' %@ Hz", {duration, info.tmmiValue1, encoding, grouped(info.tmmiValue2)});
}

AudioValues cafValues(const tmMediaInfo &info)
{
    // The field that has the bit rate in other formats contains the encoding here, so the bit rate
    // is given as 0.
    return {.bitRate = 0, .sampleRate = info.tmmiValue2, .channels = info.tmmiValue1};
}

QString dsfText(const tmMediaInfo &info, const QString &duration)
{
    // The division drops the remainder: 2,822,400 Hz are shown as 2822 kHz, with grouping.
    const QString kilohertz = grouped(info.tmmiSortValue2 / 1000);
    if (info.tmmiValue1 == 1)
        return formatText("%@  DSF mono %i bit %@ kHz", {duration, info.tmmiValue2, kilohertz});
    return formatText("%@  DSF %@ channels, %i bit, %@ kHz",
        {duration, surroundText(info.tmmiValue1), info.tmmiValue2, kilohertz});
}

QString amrText(const tmMediaInfo &, const QString &duration)
{
    return formatText("%@  AMR mono", {duration});
}

AudioValues amrValues(const tmMediaInfo &)
{
    return {.bitRate = 0, .sampleRate = 0, .channels = 1};
}

// Appends just the values that aren't zero. With all three, this adds ", 2 channels, 192 kbps,
// 44100 Hz"; with none, the text stays as it is.
QString withStreamValues(QString text, const tmMediaInfo &info)
{
    if (info.tmmiValue2 != 0)
        text += formatText(", %i channels", {info.tmmiValue2});
    if (info.tmmiSortValue2 != 0)
        text += formatText(", %i kbps", {info.tmmiSortValue2});
    if (info.tmmiValue1 != 0)
        text += formatText(", %i Hz", {info.tmmiValue1});
    return text;
}

AudioValues streamValues(const tmMediaInfo &info)
{
    return {.bitRate = info.tmmiSortValue2, .sampleRate = info.tmmiValue1, .channels = info.tmmiValue2};
}

QString oggText(const tmMediaInfo &info, const QString &duration)
{
    return withStreamValues(formatText("%@ OGG", {duration}), info);
}

QString wmaText(const tmMediaInfo &info, const QString &duration)
{
    return withStreamValues(formatText("%@ WMA", {duration}), info);
}

// The values function is optional: DSF has only a text. A new format needs a row here to be found
// through audioMediaFormats().
constexpr MediaFormat audioFormats[] = {
    {MediaType::Mp3, mp3Text, mp3Values},
    {MediaType::Aiff, aiffText, aiffValues},
    {MediaType::Wav, wavText, wavValues},
    {MediaType::AudioCdTrack, cdTrackText, cdTrackValues},
    {MediaType::Aac, aacText, aacValues},
    {MediaType::Flac, flacText, flacValues},
    {MediaType::AppleLossless, appleLosslessText, aacValues},
    {MediaType::SoundDesigner2, soundDesignerText, soundDesignerValues},
    {MediaType::Caf, cafText, cafValues},
    {MediaType::Dsf, dsfText},
    {MediaType::Amr, amrText, amrValues},
    {MediaType::OggVorbis, oggText, streamValues},
    {MediaType::Wma, wmaText, streamValues},
};
}

// The span stays valid for the whole run, because the table is static.
std::span<const MediaFormat> audioMediaFormats()
{
    return audioFormats;
}

QString miBroadcastWaveID(const QString &comment)
{
    static const QString mark = QStringLiteral("Unique-ID: ");
    // Without the mark, `at` is -1 and `start` is 10, which is harmless because `end` is then -1
    // and the last test fails.
    const qsizetype at = comment.indexOf(mark), start = at + mark.size();
    const qsizetype end = at < 0 ? -1 : comment.indexOf('\n', start);
    // "Unique-ID: A7" with a line break has its start at 11 and its end at 13, which gives "A7".
    // The result is null if the ID is empty or no line break follows it.
    return end > start ? comment.sliced(start, end - start) : QString();
}
