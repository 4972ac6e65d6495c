/*
 * Describes a recording by means of two property lists in its bundle. The *.eyetvp file provides
 * the guide's data about the programme, the *.eyetvr file the channel, start time, duration and
 * picture size. Texts and date go into an encoded IPTC record, duration and size into the media
 * info. Missing texts stay empty and missing numbers become 0.
 */
#include "helper/documents/recording.h"

#include "catalog/records/fields.texts.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/documents.texts.h"
#include "metadata/readers/packagefiles.h"

static void miEyeTVAddLabel(QString &text, const QString &label)
{
    text += text.isEmpty() ? label : '\n' + label;
}

static QString captionOfProgramme(const QVariantMap &guide)
{
    const auto text = [&](const char *key) { return guide.value(key).toString(); };
    const QString count = text("EPISODECOUNT"), episode = text("EPISODENUM"), season = text("SEASONID");
    // An episode "3" with a count of "10" is shown with both numbers, without a count as "3"
    // alone. A season without a value other than 0 is left out.
    const std::pair<QString, QString> lines[] = {
        {Text::RecordingEpisode(),
            episode.isEmpty() || count.isEmpty() ? episode : episode + Text::EpisodeOfCount() + count},
        {Text::RecordingSeason(), PMRStringGetIntValue(season) ? season : QString()},
        {Text::Year() + ' ', text("YEAR")},
        {Text::RecordingDirector(), text("DIRECTOR")},
        {Text::RecordingActors(), text("ACTORS")},
        {Text::RecordingOthers(), text("OTHERS")},
        {Text::RecordingContent(), text("CONTENT")},
    };
    QString caption = text("DESCRIPTION");
    // Together with the newline before the next label, this leaves an empty line between the
    // description and the details.
    if (!caption.isEmpty())
        caption += '\n';
    for (const auto &[label, value] : lines) {
        if (value.isEmpty())
            continue;
        miEyeTVAddLabel(caption, label);
        caption += value;
    }
    return caption;
}

cgSimpleResult recordingRecords(const QString &bundle)
{
    constexpr double longestDuration = 65535;
    const QVariantMap guide = dictionaryInFile(firstFileIn(bundle, "*.eyetvp")).value("epg info").toMap();
    const QVariantMap film = dictionaryInFile(firstFileIn(bundle, "*.eyetvr"));
    iptcFullData iptc;
    iptc.texts[IptcText::Headline] = guide.value("ABSTRACT").toString();
    iptc.texts[IptcText::Caption] = captionOfProgramme(guide);
    iptc.texts[IptcText::Source] = film.value("channel name").toString();
    iptc.dateCreated = convCFDateRefToTamblorTime(film.value("actual start time").toDateTime());

    cgSimpleResult result;
    result.compressedIPTCData = iptc.encode();
    // The duration is limited before it is converted to 16 bits, and its fraction is cut off:
    // 1800.7 becomes 1800.
    result.mediaInfo = {MediaType::EyeTv,
        quint16(qBound(0.0, film.value("actual duration").toDouble(), longestDuration)),
        packedSize(QSizeF(film.value("width").toInt(), film.value("height").toInt()))};
    return result;
}
