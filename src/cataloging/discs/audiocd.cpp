/*
 * Computes the playing time of a disc and the IDs that online services know it by. Both IDs come
 * from the track positions, but the CDDB ID covers all tracks and the MusicBrainz ID only the
 * first session.
 */
#include "cataloging/discs/audiocd.h"

#include <array>
#include <discid/discid.h>
#include <memory>
#include <numeric>

quint32 caAudioCD::seconds() const
{
    return std::accumulate(tracks.begin(), tracks.end(), 0u,
        [](quint32 sum, const DiscTrack &track) { return sum + (track.isData ? 0 : track.seconds); });
}

quint32 caAudioCD::cddbID() const
{
    if (tracks.isEmpty() || tracks.first().startBlock == 0 || leadOutBlock <= tracks.first().startBlock)
        return 0;
    quint32 digits = 0;
    for (const DiscTrack &track : tracks) {
        // Adds the decimal digits of the start in seconds: block 9150 is second 122, which adds 5.
        for (quint32 rest = track.isData ? 0 : track.startBlock / blocksPerSecond; rest > 0; rest /= 10)
            digits += rest % 10;
    }
    const quint32 playingTime = (leadOutBlock - tracks.first().startBlock) / blocksPerSecond;
    // A digit sum of 5, 300 seconds and 2 tracks give 0x05012C02.
    return (digits % 255) << 24 | playingTime << 8 | quint32(tracks.size());
}

QString caAudioCD::generateMusicBrainzID() const
{
    std::array<int, 100> offsets = {int(leadOutBlock)}; // the lead-out, followed by the tracks in their order
    // The lead-out takes one place, so 99 tracks fit.
    if (firstSessionTracks < 1 || firstSessionTracks >= qsizetype(offsets.size()) || leadOutBlock == 0)
        return {};
    for (qsizetype track = 0; track < firstSessionTracks; ++track)
        offsets[size_t(track) + 1] = int(tracks[track].startBlock);
    const std::unique_ptr<DiscId, void (*)(DiscId *)> disc(discid_new(), discid_free);
    const bool isDisc = disc && discid_put(disc.get(), 1, int(firstSessionTracks), offsets.data());
    return isDisc ? QString::fromLatin1(discid_get_id(disc.get())) : QString();
}
