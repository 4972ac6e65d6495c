#pragma once

#include <QImage>
#include <array>

class Movie;

inline constexpr int miniContactSheetWidth = 1024; // maximum

struct TimedFrame {
    QImage image;
    double seconds = 0;
};
// Arranges the frames in two rows of two on white, each with its time. Null if a frame is missing.
QImage miAVBuildMiniContactSheet(const std::array<TimedFrame, 4> &frames);
QImage miAVGetMiniContactSheet(Movie &movie); // also null if the video has four seconds or less
