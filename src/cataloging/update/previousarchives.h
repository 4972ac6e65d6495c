#pragma once

#include "cataloging/update/annotations.h"

// Keeps what a catalog that is being updated knows about the contents of archives and disk images.
class PreviousArchives {
public:
    PreviousArchives(
        const PreviousItems &items, const Annotations &annotations, const catSettingsBlock &settings);

    // Tells the entry of an archive which one it was, and whether its contents can be reused.
    void recognise(const ItemRecord &before, FoundEntry &entry, bool isSame) const;

    // The old contents of an archive, unchanged. For an archive that was read again, the second function
    // keeps labels, comments and names for members with the same path.
    FoundMembers recallMembers(quint32 archive) const;
    void recogniseMembers(quint32 archive, FoundMembers &members) const;
    // Whether this list has all old members and also new ones.
    bool hasMoreNow(quint32 archive, const FoundMembers &members) const;

private:
    struct MatchedMembers {
        std::vector<const ItemRecord *> former; // by position in the new list; null for new members
        bool areComplete = true; // the new list has all old ones
    };

    MatchedMembers match(quint32 archive, const FoundMembers &members) const;
    bool mayHoldCutNames(quint32 image) const;

    const PreviousItems &m_items;
    const Annotations &m_annotations;
    const catSettingsBlock &m_settings;
};
