#pragma once

#include <QImage>
#include <functional>
#include <vector>

struct SmallCopy {
    QImage picture;
    QSize size; // of the file, in pixels
};

// How much each picture is like each former one, from 0 to 1, even if people have cropped, turned or
// brightened it: `now[i]` and `before[j]` have the number `i * before.size() + j`. Some may also have been
// made smaller.
std::vector<double> likenesses(const std::vector<SmallCopy> &before, const std::vector<SmallCopy> &now,
    const std::function<bool(size_t before, size_t now)> &mayBeResized);
