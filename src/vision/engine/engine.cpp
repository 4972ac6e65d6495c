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
        cv::setNumThreads(0); // the callers already use a thread for each core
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
        malloc_trim(0); // the networks use many small blocks, which would otherwise stay with the process
    }

private:
    // Both libraries throw exceptions if a model is missing or damaged, or if there isn't enough memory.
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
    // Never deleted, because threads may still use it while the program quits.
    static Engine *const engine = new Engine;
    return engine;
}
