#pragma once

#include "core/base/hook.h"

#include <optional>

struct catSettingsBlock;

// Audio discs, which have tracks where other volumes have files. Main thread.
class AudioDiscs : public Hook<AudioDiscs> {
public:
    // The result of the run. Empty: it is no audio disc, and its files are walked.
    virtual std::optional<int> catalogAudioDisc(const catSettingsBlock &) { return {}; }

protected:
    AudioDiscs() = default;
};
