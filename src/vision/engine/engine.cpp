#include "vision/engine/contents.h"
#include "vision/engine/facefinder.h"
#include "vision/engine/textreader.h"
#include "vision/engine/visionengine.h"

#include <malloc.h>
#include <opencv2/core/utils/logger.hpp>

namespace {

class Engine : public VisionEngine {
public:
    Engine()
    {
        cv::setNumThreads(0); // the callers' threads fill the cores
        cv::utils::logging::setLogLevel(cv::utils::logging::LOG_LEVEL_SILENT);
    }

    bool can(Skill skill) override
    {
        switch (skill) {
        case Faces:
            return m_faces.isInstalled();
        case Text:
            return m_text.isInstalled();
        default:
            return m_contents.isInstalled();
        }
    }

    std::optional<QList<QRect>> faces(const QImage &picture) override
    {
        return look(picture, [&] { return m_faces.find(picture); });
    }
    std::optional<QList<PictureLabel>> labels(const QImage &picture) override
    {
        return look(picture, [&] { return m_contents.labels(picture); });
    }
    std::optional<QStringList> text(const QImage &picture, float least) override
    {
        return look(picture, [&] { return m_text.read(picture, least); });
    }
    std::optional<QList<float>> features(const QImage &picture) override
    {
        return look(picture, [&] { return m_contents.features(picture); });
    }
    void freeMemory() override
    {
        m_faces.freeMemory();
        m_contents.freeMemory();
        m_text.freeMemory();
        malloc_trim(0); // the networks lie in many small pieces, which the process would keep
    }

private:
    // Both libraries throw when a model is missing or damaged, or the memory ends.
    template <typename Look>
    static std::optional<std::invoke_result_t<Look>> look(const QImage &picture, const Look &answer)
    {
        if (picture.isNull())
            return {};
        try {
            return answer();
        } catch (const std::exception &) {
            return {};
        }
    }

    FaceFinder m_faces;
    Contents m_contents;
    TextReader m_text;
};

}

VisionEngine *tavrolindVision()
{
    static Engine *const engine = new Engine; // threads may still use it when the process ends
    return engine;
}
