/*
 * Gets decoded pictures from helper processes and converts them to and from the pipe's format. A
 * request packs the wanted size into one number, borrows a helper from a shared pool, waits on the
 * calling thread and wraps the reply in a QImage. A mutex guards the pool, and a borrowed helper
 * is out of it, so two threads can't use the same one.
 */
#include "metadata/client/helperpicture.h"

#include "core/base/bytes.h"
#include "core/base/runloop.h"
#include "core/files/temporaryfolder.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperclient.h"

#include <QColorSpace>
#include <QCoreApplication>
#include <QFile>
#include <mutex>

namespace {
constexpr int bytesOfPixel = 4;

// The guard's callback captures `this`, so an object must keep its address while the pool passes
// it around. An empty isWanted cancels nothing.
struct LentHelper {
    std::function<bool()> isWanted; // from the current user of the helper
    const CrashGuard guard = crashGuardInit([this] { return isWanted && !isWanted(); });
};

// Keeps helpers running, because starting one takes longer than decoding most pictures. Commands for many
// photos need all of theirs again and again, so most end only some time after the last use.
class IdleHelpers {
public:
    // Never deleted: the helpers end on their own when this program has ended.
    static IdleHelpers &singleton()
    {
        static auto *const idle = new IdleHelpers;
        return *idle;
    }

    std::unique_ptr<LentHelper> take()
    {
        std::unique_lock lock(m_mutex);
        if (m_idle.empty()) {
            lock.unlock();
            return std::make_unique<LentHelper>();
        }
        std::unique_ptr<LentHelper> helper = std::move(m_idle.back());
        m_idle.pop_back();
        return helper;
    }

    void putBack(std::unique_ptr<LentHelper> helper)
    {
        constexpr double secondsUntilMostEnd = 10;
        // The function may refer to the caller's variables, so it must be gone before another
        // thread can take the helper.
        helper->isWanted = {};
        const std::lock_guard lock(m_mutex);
        m_idle.push_back(std::move(helper));
        // The fourth idle helper starts the timer, and the flag prevents a second one. If nine are
        // idle when it fires, six end.
        if (m_idle.size() > alwaysKept && !std::exchange(m_willEndSome, true))
            RunLoop::after(secondsUntilMostEnd, qApp, [] { singleton().endMost(); });
    }

private:
    static constexpr size_t alwaysKept = 3; // as many as PictureCache uses to read ahead

    void endMost()
    {
        // Destroyed after the lock, because it is declared first. So nobody waits for the mutex
        // while helpers end.
        std::vector<std::unique_ptr<LentHelper>> ending;
        const std::lock_guard lock(m_mutex);
        m_willEndSome = false;
        while (m_idle.size() > alwaysKept) {
            ending.push_back(std::move(m_idle.back()));
            m_idle.pop_back();
        }
    }

    std::mutex m_mutex;
    std::vector<std::unique_ptr<LentHelper>> m_idle;
    bool m_willEndSome = false;
};
}

void withIdleHelper(const std::function<bool()> &isWanted, const std::function<void(crashGuardBlock &)> &ask)
{
    std::unique_ptr<LentHelper> helper = IdleHelpers::singleton().take();
    helper->isWanted = isWanted;
    ask(*helper->guard);
    // Even after a failed request the helper goes back, because the next request replaces a
    // process that has ended.
    IdleHelpers::singleton().putBack(std::move(helper));
}

FilePicture loadImageFromURL(const QString &path, int longestSide, const std::function<bool()> &isWanted)
{
    return loadImageFromURL(path, QSize(longestSide, longestSide), isWanted);
}

FilePicture loadImageFromURL(const QString &path, const QSize &within, const std::function<bool()> &isWanted)
{
    const quint32 parameter = HelperPicture::encodeWithin(within);
    const QSize most = HelperPicture::decodeWithin(parameter);
    // The cap keeps the sum below within 32 bits: full size allows 268,435,456 pixels, or
    // 1,073,741,824 bytes plus head and profile.
    const qint64 pixels = std::min(qint64(most.width()) * most.height(), HelperPicture::mostPixels);
    const auto largest =
        quint32(HelperPicture::headSize + HelperPicture::largestProfile + pixels * bytesOfPixel);
    QByteArray reply;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        reply = crashGuardGetInfo(helper, HelperCommand::Picture, path, parameter, largest);
    });
    return HelperPicture::decode(reply).value_or(HelperPicture());
}

FilePicture loadImageFromData(
    const QByteArray &picture, int longestSide, const std::function<bool()> &isWanted)
{
    const TemporaryFolder folder;
    // The suffix doesn't matter, because the first bytes tell the format.
    QFile file(folder.path() + "/picture.jpg");
    // Without flush(), the helper might find only part of the picture in the file.
    if (picture.isEmpty() || folder.path().isNull() || !file.open(QFile::WriteOnly)
        || file.write(picture) != picture.size() || !file.flush())
        return {};
    return loadImageFromURL(file.fileName(), longestSide, isWanted);
}

static constexpr int bitsOfSide = 16;

// Each side gets 16 bits: 800 × 600 becomes 800 × 65536 + 600 = 52,429,400. Longer sides are cut
// first, or the height would spill into the width.
quint32 HelperPicture::encodeWithin(const QSize &size)
{
    const QSize most = size.boundedTo({longestSide, longestSide});
    return most.isEmpty() ? 0 : quint32(most.width()) << bitsOfSide | quint32(most.height());
}

QSize HelperPicture::decodeWithin(quint32 parameter)
{
    const QSize size(int(parameter >> bitsOfSide), int(parameter & longestSide));
    return size.isEmpty() ? QSize(longestSide, longestSide) : size;
}

QByteArray HelperPicture::encode() const
{
    const bool hasAlpha = image.hasAlphaChannel();
    // RGB pixels can't carry a gray or ink profile.
    const QImage colored = hasGrayOrInkProfile(image) ? inSRgb(image) : image;
    const QImage pixels = colored.convertToFormat(hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (pixels.isNull())
        return {};
    QByteArray profile = colored.colorSpace().iccProfile();
    if (profile.size() > largestProfile)
        profile.clear();
    ByteWriter head;
    // An unset QSize is -1 × -1, which as unsigned numbers would make decode() refuse the whole
    // picture.
    head.u32(quint32(pixels.width()))
        .u32(quint32(pixels.height()))
        .u32(hasAlpha)
        .u32(quint32(std::max(0, fileSize.width())))
        .u32(quint32(std::max(0, fileSize.height())))
        .u32(quint32(profile.size()));
    const qsizetype rowSize = qsizetype(pixels.width()) * bytesOfPixel;
    QByteArray bytes;
    bytes.reserve(headSize + rowSize * pixels.height() + profile.size());
    bytes += head.result();
    // decode() expects no padding between rows, but a QImage may have some.
    for (int y = 0; y < pixels.height(); ++y)
        bytes.append(QByteArrayView(pixels.constScanLine(y), rowSize));
    return bytes += profile;
}

std::optional<HelperPicture> HelperPicture::decode(const QByteArray &bytes)
{
    ByteReader reader(bytes);
    const quint32 width = reader.u32(), height = reader.u32();
    const bool hasAlpha = reader.u32() != 0;
    const quint32 fileWidth = reader.u32(), fileHeight = reader.u32(), profileSize = reader.u32();
    // Without this limit, the product below could overflow.
    if (std::max(width, height) > quint32(longestSide)
        || std::max(fileWidth, fileHeight) > quint32(longestSideInFile))
        return {};
    const QByteArrayView pixels = reader.take(qsizetype(width) * height * bytesOfPixel);
    const QByteArray profile = reader.take(profileSize).toByteArray();
    // Head, pixels and profile must fill the reply exactly: a 2 × 1 picture without a profile has
    // 24 + 8 = 32 bytes, and 31 or 33 are refused.
    if (!reader.ok() || !reader.atEnd() || pixels.isEmpty())
        return {};
    // The image uses the reply's bytes, because copying a large one takes time.
    const auto letGo = [](void *kept) { delete static_cast<QByteArray *>(kept); };
    // The new QByteArray shares the reply's buffer and keeps it until the last image that uses it
    // is gone.
    QImage image(reinterpret_cast<const uchar *>(pixels.data()), int(width), int(height),
        qsizetype(width) * bytesOfPixel, hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32, letGo,
        new QByteArray(bytes));
    if (!profile.isEmpty())
        image.setColorSpace(QColorSpace::fromIccProfile(profile));
    return HelperPicture{{image, QSize(int(fileWidth), int(fileHeight))}};
}
