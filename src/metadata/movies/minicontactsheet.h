#pragma once

#include <QImage>
#include <array>

class Movie;

inline constexpr int miniContactSheetWidth = 1024; // at most

struct TimedFrame {
    QImage image;
    double seconds = 0;
};
// Two by two frames on white, each with its time. Null when one is missing.
QImage miAVBuildMiniContactSheet(const std::array<TimedFrame, 4> &frames);
QImage miAVGetMiniContactSheet(Movie &movie); // null also for a film of four seconds or less
