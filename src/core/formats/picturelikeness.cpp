/*
 * Scores how well every new picture, in four directions, matches every former one, in two passes
 * over one table of likenesses. The former pictures become gray ones once per pass, and a new
 * picture is reduced by the same factor as the former one it is compared with. The coarse pass
 * first estimates by how much the pictures were made smaller and then fills the table. After that,
 * weak entries are marked with -1, so the pass with finer pictures skips them. The order matters,
 * as each step uses what the one before left in the Comparison.
 */
#include "core/formats/picturelikeness.h"

#include "core/base/parallel.h"
#include "core/formats/graypicture.h"

#include <QTransform>
#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

namespace {
constexpr size_t turns = 4;

// The former pictures. Each and its parts are reduced by the same factor. Those of similar size share one,
// which saves time.
template <typename Gray>
struct Wholes {
    explicit Wholes(const std::vector<SmallCopy> &copies)
        : pictures(copies.size())
        , reductions(copies.size())
    {
        const auto sideOf = [](const SmallCopy &copy) {
            return std::max(copy.size.width(), copy.size.height());
        };
        // There must be at least one copy, as the result of max_element is dereferenced.
        // likenesses() returns early otherwise.
        const int largest = sideOf(*std::ranges::max_element(copies, {}, sideOf));
        runForEach(copies.size(), [&](size_t i) {
            // Rounding down to a power of two brings the longer side to between half of
            // longestSide and all of it. If the largest side is 4000, a side of 1500 gives 4000 /
            // 1500 = 2, so the reduction is 2000 / longestSide and the side becomes 0.75 *
            // longestSide.
            const unsigned timesSmaller = std::bit_floor(unsigned(largest / sideOf(copies[i])));
            reductions[i] = double(largest) / timesSmaller / Gray::longestSide;
            pictures[i] = Gray(copies[i].picture, (QSizeF(copies[i].size) / reductions[i]).toSize());
        });
    }

    std::vector<Gray> pictures;
    std::vector<double> reductions;
};

class Comparison {
public:
    Comparison(const std::vector<SmallCopy> &before, const std::vector<SmallCopy> &now,
        const std::function<bool(size_t before, size_t now)> &mayBeResized)
        : m_before(before)
        , m_now(now)
        , m_mayBeResized(mayBeResized)
        , m_likenesses(turns * now.size() * before.size())
    {
    }

    template <typename Gray>
    void compare(const Wholes<Gray> &wholes);
    void findCommonFactor(const Wholes<GrayPicture> &wholes);
    void keepLikely();
    std::vector<double> best() const;

private:
    // These are references, so the arguments of the constructor must outlive the comparison.
    const std::vector<SmallCopy> &m_before, &m_now;
    const std::function<bool(size_t before, size_t now)> &m_mayBeResized;
    double m_factor = 1; // by which people have made the pictures smaller
    // Each new picture has four rows, one for each turn, and each row has a column for each former
    // picture. The values start at 0.
    std::vector<double> m_likenesses; // of each turned picture to each former one; -1 if that's unlikely
};

// A picture in one of four directions.
template <typename Gray>
class Turned {
public:
    Turned(const SmallCopy &copy, size_t turn)
        : m_picture(copy.picture.transformed(QTransform().rotate(90 * int(turn))))
        , m_size(turn % 2 ? copy.size.transposed() : copy.size)
    {
    }

    QSizeF size() const { return m_size; }
    double likenessTo(const Gray &other, const QSizeF &size)
    {
        const QSize pixels = size.toSize();
        // Sizes that round to the same pixels share one gray picture, so it is made once. As this
        // changes the map, every row or step creates its own Turned instead of sharing one.
        Gray &picture = m_pictures[{pixels.width(), pixels.height()}];
        if (picture.size().isEmpty())
            picture = Gray(m_picture, pixels);
        return std::max(picture.likenessIn(other), other.likenessIn(picture));
    }

private:
    const QImage m_picture;
    const QSizeF m_size;
    std::map<std::pair<int, int>, Gray> m_pictures; // by their size
};

// People mostly make all pictures smaller by the same factor. Once these are cropped, only their contents
// tell it.
void Comparison::findCommonFactor(const Wholes<GrayPicture> &wholes)
{
    // The factors tried go from 1 to 1.03^24, which is about 2.03.
    constexpr size_t steps = 25, enough = 12;
    constexpr double step = 1.03;
    std::vector<size_t> resized;
    for (size_t i = 0; i < m_now.size(); ++i) {
        for (size_t other = 0; other < m_before.size(); ++other) {
            if (m_mayBeResized(other, i)) {
                resized.push_back(i);
                break;
            }
        }
    }
    // One picture can't show a common factor. It then stays 1, and compare() skips the size that
    // it would give.
    if (resized.size() < 2)
        return;
    const size_t samples = std::min(resized.size(), enough);
    std::vector<double> likenesses(steps);
    runForEach(steps, [&](size_t number) {
        const double factor = std::pow(step, number);
        for (size_t sample = 0; sample < samples; ++sample) {
            // Spreads the samples over all candidates: with 30 of them and 12 samples, it takes
            // numbers 0, 2, 5, 7, 10 and so on up to 27.
            const size_t i = resized[sample * resized.size() / samples];
            double best = 0;
            for (size_t turn = 0; turn < turns; ++turn) {
                Turned<GrayPicture> picture(m_now[i], turn);
                for (size_t other = 0; other < m_before.size(); ++other) {
                    const GrayPicture &whole = wholes.pictures[other];
                    const QSizeF size = picture.size() / wholes.reductions[other] * factor;
                    // The part of the former picture's area that the new one would cover with this
                    // factor.
                    const double share =
                        size.width() * size.height() / whole.size().width() / whole.size().height();
                    // Most people cut off less than half.
                    if (share > 0.5 && share < 1.05 && m_mayBeResized(other, i))
                        best = std::max(best, picture.likenessTo(whole, size));
                }
            }
            likenesses[number] += best;
        }
    });
    // The first of equal sums wins, so the factor is 1 if no sample matched anything.
    m_factor = std::pow(step, std::ranges::max_element(likenesses) - likenesses.begin());
}

template <typename Gray>
void Comparison::compare(const Wholes<Gray> &wholes)
{
    // A row is a picture and a turn: row 5 is picture 1, turned once.
    runForEach(turns * m_now.size(), [&](size_t row) {
        Turned<Gray> picture(m_now[row / turns], row % turns);
        for (size_t other = 0; other < m_before.size(); ++other) {
            double &likeness = m_likenesses[row * m_before.size() + other];
            if (likeness < 0)
                continue;
            const Gray &whole = wholes.pictures[other];
            const QSizeF part = picture.size() / wholes.reductions[other];
            double found = picture.likenessTo(whole, part);
            if (m_mayBeResized(other, row / turns)) {
                // Besides its own scale, a resized picture is tried with the common factor and at
                // the largest size that fits into the former one. Sizes that round to the same
                // pixels as the first would only repeat its result.
                for (const QSizeF &size : {part * m_factor, part.scaled(whole.size(), Qt::KeepAspectRatio)}) {
                    if (size.toSize() != part.toSize())
                        found = std::max(found, picture.likenessTo(whole, size));
                }
            }
            // Keeps the better result of the two passes, so the finer one can't lower a likeness.
            likeness = std::max(likeness, found);
        }
    });
}

// Finer pictures take long to compare, which is worth it only for the most likely ones.
void Comparison::keepLikely()
{
    static constexpr size_t likely = 12; // of each picture
    const size_t columns = m_before.size(), ofEach = turns * columns;
    // Takes a copy because nth_element reorders it. With fewer than 12 values it returns the
    // smallest, so nothing is dropped on their account.
    const auto leastOf = [](std::vector<double> some) {
        const auto last = some.begin() + qptrdiff(std::min(likely, some.size())) - 1;
        std::ranges::nth_element(some, last, std::greater());
        return *last;
    };
    std::vector<double> leastNow, leastBefore;
    for (auto row = m_likenesses.cbegin(); row != m_likenesses.cend(); row += qptrdiff(ofEach))
        leastNow.push_back(leastOf({row, row + qptrdiff(ofEach)}));
    for (size_t other = 0; other < columns; ++other) {
        std::vector<double> column;
        for (size_t at = other; at < m_likenesses.size(); at += columns)
            column.push_back(m_likenesses[at]);
        leastBefore.push_back(leastOf(column));
    }
    for (size_t at = 0; at < m_likenesses.size(); ++at) {
        // The smaller limit counts, so an entry stays if it is among the best of either its new or
        // its former picture. With limits of 0.6 and 0.3, a likeness of 0.4 stays and 0.2 goes.
        if (m_likenesses[at] < std::min(leastNow[at / ofEach], leastBefore[at % columns]))
            m_likenesses[at] = -1;
    }
}

std::vector<double> Comparison::best() const
{
    std::vector<double> best(m_now.size() * m_before.size());
    for (size_t at = 0; at < m_likenesses.size(); ++at) {
        // Merges the four turns. With 3 former pictures, entry 17 is in row 5 and column 2, so it
        // belongs to new picture 1 and goes to 1 * 3 + 2 = 5. A pair dropped in all turns ends up
        // as 0, since the result starts there.
        double &likeness = best[at / m_before.size() / turns * m_before.size() + at % m_before.size()];
        likeness = std::max(likeness, m_likenesses[at]);
    }
    return best;
}
}

std::vector<double> likenesses(const std::vector<SmallCopy> &before, const std::vector<SmallCopy> &now,
    const std::function<bool(size_t before, size_t now)> &mayBeResized)
{
    if (before.empty() || now.empty())
        return {};
    Comparison comparison(before, now, mayBeResized);
    const Wholes<GrayPicture> wholes(before);
    comparison.findCommonFactor(wholes);
    comparison.compare(wholes);
    comparison.keepLikely();
    // Small parts of a page need finer pictures. Once a page is straightened, coarse ones are more alike.
    comparison.compare(Wholes<FineGrayPicture>(before));
    return comparison.best();
}
