#include "platform/ffmpeg/ffmpegcalls.h"

#include <QtGlobal>

extern "C" Q_DECL_EXPORT const FfmpegCalls *callsOfModule()
{
#define ADDRESS(name) &::name,
    static const FfmpegCalls calls = {FFMPEG_CALLS(ADDRESS)};
    return &calls;
}
