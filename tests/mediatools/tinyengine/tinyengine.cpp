/*
 * Tags an image by the pixel at its top left corner: light or dark from its lightness, while pure
 * red, green and blue stand for a thrown exception, an error text and malformed tags. The plugin
 * makes a new engine per call. An engine holds just the tag list, which prepareTagList fills and
 * shutDownDetectorEngine empties.
 */
#include "vision/taggingplugin.h"

#include <QColor>
#include <cmath>
#include <stdexcept>

// Distinguishes light pictures from dark ones, and returns errors for colored ones.
class LightMeter : public TavrolindAIProtocol {
public:
    int setupEngine() override { return 0; }
    QString engineNameForDisplay() const override { return "Light Meter"; }
    int pluginVersion() const override { return 3; }
    // Being set is enough, so an empty value also makes this false.
    bool canRun() const override { return !qEnvironmentVariableIsSet("LIGHT_METER_IS_BROKEN"); }
    void prepareTagList() override { m_tags = {"light", "dark", ""}; }
    QStringList listOfSupportedTags() const override { return m_tags; }
    void prepareDetectionEngine() override { }
    QSizeF sizeNeededForPixBuffers() const override { return {1, 1}; }
    PictureTags tagsForImage(const QImage &pixels, QString *error) override
    {
        const QColor color = pixels.pixelColor(0, 0);
        if (color == Qt::red)
            throw std::runtime_error("red light");
        if (color == Qt::green) {
            *error = "green light";
            return {};
        }
        // A name with line breaks, a value above 1, NaN and a blank name go to the caller as they
        // are.
        if (color == Qt::blue)
            return {{"blue\n\tlight", 7.f}, {"nothing", NAN}, {" ", 1.f}};
        // Lightness goes from 0 to 255: 127 is dark, 128 is light.
        return {{color.lightness() > 127 ? "light" : "dark", 1.f}};
    }
    PictureTags tagsForCGImage(const QImage &image, QString *error) override
    {
        return tagsForImage(image, error);
    }
    void shutDownDetectorEngine() override { m_tags.clear(); }

private:
    QStringList m_tags;
};

class LightMeterPlugin : public QObject, public TaggingPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "de.kestrovel.tavrolind.tagging/1")
    Q_INTERFACES(TaggingPlugin)

public:
    std::unique_ptr<TavrolindAIProtocol> newEngine() const override { return std::make_unique<LightMeter>(); }
};

#include "tinyengine.moc"
