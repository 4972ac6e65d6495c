#include "metadata/client/helperpicture.h"

#include "core/base/bytes.h"
#include "metadata/client/helperclient.h"

#include <QColorSpace>
#include <cstring>
#include <mutex>

namespace {
constexpr int bytesOfPixel = 4;

struct LentHelper {
    std::function<bool()> isWanted; // of whoever has it at the moment
    const CrashGuard guard = crashGuardInit([this] { return isWanted && !isWanted(); });
};

// Starting a helper takes longer than most pictures do, so some are kept.
class IdleHelpers {
public:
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
        constexpr size_t mostKept = 2;
        helper->isWanted = {};
        const std::lock_guard lock(m_mutex);
        if (m_idle.size() < mostKept)
            m_idle.push_back(std::move(helper));
    }

private:
    std::mutex m_mutex;
    std::vector<std::unique_ptr<LentHelper>> m_idle;
};
}

void withIdleHelper(const std::function<bool()> &isWanted, const std::function<void(crashGuardBlock &)> &ask)
{
    static IdleHelpers &idle = *new IdleHelpers; // they end by themselves when the program has gone
    std::unique_ptr<LentHelper> helper = idle.take();
    helper->isWanted = isWanted;
    ask(*helper->guard);
    idle.putBack(std::move(helper));
}

QImage pictureOfFile(const QString &path, int longestSide, const std::function<bool()> &isWanted)
{
    const auto side = quint32(qBound(1, longestSide, HelperPicture::longestSide));
    const quint32 largest =
        HelperPicture::headSize + HelperPicture::largestProfile + side * side * bytesOfPixel;
    QByteArray reply;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        reply = crashGuardGetInfo(helper, HelperCommand::Picture, path, side, largest);
    });
    return HelperPicture::decode(reply).value_or(HelperPicture()).image;
}

QByteArray HelperPicture::encode() const
{
    const bool hasAlpha = image.hasAlphaChannel();
    const QImage pixels = image.convertToFormat(hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (pixels.isNull())
        return {};
    QByteArray profile = image.colorSpace().iccProfile();
    if (profile.size() > largestProfile)
        profile.clear();
    ByteWriter head;
    head.u32(quint32(pixels.width()))
        .u32(quint32(pixels.height()))
        .u32(hasAlpha)
        .u32(quint32(profile.size()));
    QByteArray bytes = head.bytes(profile).result();
    const qsizetype rowSize = qsizetype(pixels.width()) * bytesOfPixel;
    bytes.reserve(bytes.size() + rowSize * pixels.height());
    for (int y = 0; y < pixels.height(); ++y)
        bytes.append(QByteArrayView(pixels.constScanLine(y), rowSize));
    return bytes;
}

std::optional<HelperPicture> HelperPicture::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    const quint32 width = reader.u32(), height = reader.u32();
    const bool hasAlpha = reader.u32() != 0;
    const QByteArray profile = reader.take(reader.u32()).toByteArray();
    if (qMax(width, height) > quint32(longestSide))
        return {};
    const QByteArrayView pixels = reader.take(qsizetype(width) * height * bytesOfPixel);
    if (!reader.ok() || !reader.atEnd())
        return {};
    QImage image(int(width), int(height), hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (image.isNull())
        return {};
    std::memcpy(image.bits(), pixels.data(), size_t(pixels.size()));
    if (!profile.isEmpty())
        image.setColorSpace(QColorSpace::fromIccProfile(profile));
    return HelperPicture{image};
}
