/*
 * Turns the XML replies of MusicBrainz into discs, tracks and releases. A reply is first flattened
 * into a list in document order, and an element is then a span of that list, so a search inside it
 * is a plain scan. Searches that find nothing return an empty span, which the helpers accept, so
 * calls can be nested without tests. The spans point into the vector from elementsOf(), which must
 * live as long as they are used. Values that a disc already has mostly win over those in the
 * reply.
 */
#include "cataloging/discs/musicbrainz.h"

#include "core/formats/dataxml.h"
#include "core/text/strings.h"

#include <span>
#include <vector>

namespace {
struct ReplyElement {
    QString name;
    QString text; // without the text of elements inside it
    QXmlStreamAttributes attributes;
    size_t size = 1; // includes the elements inside it, which follow in the list
};
using Elements = std::span<const ReplyElement>; // an element with everything inside it, or nothing

std::vector<ReplyElement> elementsOf(const QString &reply)
{
    std::vector<ReplyElement> elements;
    std::vector<size_t> open;
    const auto close = [&] {
        // Counts the element and everything added since it was opened. If a holds b and c, the
        // list is a, b, c with the sizes 3, 1, 1.
        elements[open.back()].size = elements.size() - open.back();
        open.pop_back();
    };
    DataXml xml(reply);
    // Names are compared as they are written in the reply, including a prefix.
    xml.setNamespaceProcessing(false);
    while (!xml.atEnd()) {
        const QXmlStreamReader::TokenType token = xml.readNext();
        if (token == QXmlStreamReader::StartElement) {
            open.push_back(elements.size());
            elements.push_back({xml.qualifiedName().toString(), {}, xml.attributes()});
        } else if (token == QXmlStreamReader::Characters && !open.empty()) {
            // The reader can deliver one text in several pieces, so they are joined.
            elements[open.back()].text += xml.text();
        } else if (token == QXmlStreamReader::EndElement) {
            close();
        }
    }
    // A reply that breaks off leaves elements open. Closing them gives them their right size, so
    // that what did arrive can be used.
    while (!open.empty())
        close();
    return elements;
}

std::vector<Elements> allIn(Elements place, QLatin1String name)
{
    std::vector<Elements> found;
    for (size_t i = 0; i < place.size(); ++i) {
        if (place[i].name != name)
            continue;
        found.push_back(place.subspan(i, place[i].size));
        // Goes on behind the found element, so one with the same name inside it isn't listed
        // separately. With the size 3 at index 4, the next look is at index 7.
        i += place[i].size - 1;
    }
    return found;
}

Elements firstIn(Elements place, QLatin1String name)
{
    // Finds the first match in document order at whatever depth, and `place` itself counts too.
    const auto found = std::ranges::find(place, name, &ReplyElement::name);
    return found == place.end() ? Elements() : place.subspan(size_t(found - place.begin()), found->size);
}

QString textIn(Elements place, QLatin1String name)
{
    const Elements found = firstIn(place, name);
    return found.empty() ? QString() : found.front().text.trimmed();
}

quint32 numberIn(Elements place, QLatin1String name)
{
    // Negative numbers become 0, which the callers treat as unknown.
    return quint32(qMax(0, PMRStringGetIntValue(textIn(place, name))));
}

QString idOf(Elements element)
{
    return element.empty() ? QString() : element.front().attributes.value("id").toString();
}

// The ID is used in web addresses and stored in the catalog, so it must have the right form.
QString releaseIDOf(Elements element)
{
    constexpr qsizetype length = 36;
    const QString id = idOf(element);
    return id.size() == length ? id : QString();
}

quint32 yearIn(Elements reply)
{
    const quint32 first = numberIn(reply, QLatin1String("first-release-date"));
    return first ? first : numberIn(reply, QLatin1String("date"));
}

// Keeps what is there, so the order of the calls decides which source wins.
void fill(QString &value, const QString &found)
{
    if (value.isEmpty())
        value = found;
}

QString performerIn(Elements reply)
{
    const Elements credit = firstIn(reply, QLatin1String("artist-credit"));
    const Elements artist = firstIn(reply, QLatin1String("artist"));
    if (credit.empty()) {
        const QString name = textIn(artist, QLatin1String("name"));
        return name.isEmpty() && !artist.empty() ? artist.front().text.trimmed() : name;
    }
    QStringList names;
    for (const Elements &name : allIn(credit, QLatin1String("name")))
        names << name.front().text.trimmed();
    // The credited names "X" and "X" with an artist "Y" become "X, Y". The names are trimmed
    // before, or spaces would hide a repetition.
    names.removeDuplicates(); // a credit repeats the artist's name
    names.removeAll(QString());
    return names.join(", ");
}

void takeDiscFields(Elements reply, caAudioCD &disc)
{
    fill(disc.diskName, textIn(reply, QLatin1String("title")));
    fill(disc.asin, textIn(reply, QLatin1String("asin")));
    if (disc.diskYear == 0)
        disc.diskYear = yearIn(reply);
    // Unlike the other fields, a barcode in the reply replaces the one that the disc had.
    if (const QString barcode = textIn(reply, QLatin1String("barcode")); !barcode.isEmpty())
        disc.barcode = barcode;
    fill(disc.releaseID, releaseIDOf(firstIn(reply, QLatin1String("release"))));
    // Goes through the element and all that is inside it; one "true" is enough.
    for (const ReplyElement &each : firstIn(reply, QLatin1String("cover-art-archive"))) {
        if (each.text.contains("true"))
            disc.hasCoverArtFromMusicBrainz = true;
    }
    fill(disc.diskPerformer, performerIn(reply));
    fill(disc.disambiguation,
        textIn(firstIn(reply, QLatin1String("artist-credit")), QLatin1String("disambiguation")));
    fill(disc.disambiguation, textIn(reply, QLatin1String("disambiguation")));
}

QString isrcIn(Elements track)
{
    const Elements isrc = firstIn(track, QLatin1String("isrc"));
    const QString text = isrc.empty() ? QString() : isrc.front().text.trimmed();
    // The code can be the text of the element or its "id" attribute.
    return text.isEmpty() ? idOf(isrc) : text;
}

void processTrackListData(Elements trackList, caAudioCD &disc)
{
    constexpr quint32 milliseconds = 1000;
    const std::vector<Elements> found = allIn(trackList, QLatin1String("track"));
    disc.hasMusicBrainzTitles = true;
    for (qsizetype i = 0; i < qMin(disc.tracks.size(), qsizetype(found.size())); ++i) {
        DiscTrack &track = disc.tracks[i];
        // Tracks are matched by position. A data track is skipped but still uses up its place, so
        // that the tracks after it get the right titles.
        if (track.isData)
            continue;
        const Elements &element = found[size_t(i)];
        fill(track.name, textIn(element, QLatin1String("title")));
        fill(track.isrc, isrcIn(element));
        fill(track.performer, textIn(firstIn(element, QLatin1String("artist")), QLatin1String("name")));
        // The time from the table of contents is preferred. The reply has milliseconds: 215,900
        // becomes 215 seconds.
        if (track.seconds == 0)
            track.seconds = numberIn(element, QLatin1String("length")) / milliseconds;
    }
}

bool knowsNothing(Elements reply)
{
    return !firstIn(reply, QLatin1String("error")).empty()
        || firstIn(reply, QLatin1String("track-list")).empty();
}

bool holdsDisc(Elements medium, const QString &musicBrainzID)
{
    return std::ranges::any_of(allIn(medium, QLatin1String("disc")), [&](const Elements &disc) {
        // Without the first test, a disc with no ID would match an element that has no "id"
        // attribute.
        return !musicBrainzID.isEmpty() && idOf(disc).compare(musicBrainzID, Qt::CaseInsensitive) == 0;
    });
}

void addTracks(Elements medium, caAudioCD &disc)
{
    const Elements offsets = firstIn(medium, QLatin1String("offset-list"));
    DiscTrack track;
    track.performer = disc.diskPerformer;
    for (const Elements &offset : allIn(offsets, QLatin1String("offset"))) {
        track.startBlock = quint32(qMax(0, PMRStringGetIntValue(offset.front().text)));
        disc.tracks.append(track);
    }
    // Without offsets, the number of tracks comes from the track list, and their start blocks stay
    // unset.
    if (offsets.empty())
        disc.tracks.fill(track, qsizetype(allIn(medium, QLatin1String("track")).size()));
    disc.firstSessionTracks = disc.tracks.size();
}
}

bool processMusicBrainzResult(const QString &reply, caAudioCD &disc)
{
    const std::vector<ReplyElement> elements = elementsOf(reply);
    if (knowsNothing(elements))
        return false;
    takeDiscFields(elements, disc);
    const auto media = allIn(firstIn(elements, QLatin1String("medium-list")), QLatin1String("medium"));
    // A release can have several media, and the titles must come from the one that holds this
    // disc. If none does, the first track list of the reply is used.
    const auto medium = std::ranges::find_if(
        media, [&](const Elements &each) { return holdsDisc(each, disc.musicBrainzID); });
    processTrackListData(
        firstIn(medium == media.end() ? Elements(elements) : *medium, QLatin1String("track-list")), disc);
    return true;
}

FoundRelease releaseInReply(const QString &reply)
{
    // Takes the first match for each value, so if the reply lists several releases, the first one
    // counts.
    const std::vector<ReplyElement> elements = elementsOf(reply);
    return {textIn(elements, QLatin1String("title")), textIn(elements, QLatin1String("name")),
        yearIn(elements), releaseIDOf(firstIn(elements, QLatin1String("release")))};
}

QList<caAudioCD> discsOfRelease(const QString &reply, const caAudioCD &release)
{
    const std::vector<ReplyElement> elements = elementsOf(reply);
    const auto media = allIn(firstIn(elements, QLatin1String("medium-list")), QLatin1String("medium"));
    QList<caAudioCD> discs;
    for (const Elements &medium : media) {
        // Each disc starts as a copy with the title, year, barcode and cover of the release.
        // `release` should have no tracks, since addTracks() appends to them.
        caAudioCD disc = release;
        disc.releaseID = releaseIDOf(medium);
        disc.musicBrainzID = idOf(firstIn(medium, QLatin1String("disc")));
        disc.leadOutBlock = numberIn(medium, QLatin1String("sectors"));
        addTracks(medium, disc);
        if (disc.releaseID.isEmpty() || disc.tracks.isEmpty())
            continue;
        processTrackListData(firstIn(medium, QLatin1String("track-list")), disc);
        // A disc without a single title is left out, as it would tell people nothing.
        if (std::ranges::all_of(disc.tracks, &QString::isEmpty, &DiscTrack::name))
            continue;
        // Counts the discs that were kept: if the second of three media is left out, the others
        // get 1 and 2. A release with one medium has 0.
        disc.mediaIndex = media.size() > 1 ? quint32(discs.size()) + 1 : 0;
        discs.append(disc);
    }
    return discs;
}
