/*
 * Offers the program an engine that tags pictures with the labels its vision engine finds, and
 * their confidences. Both tagging methods end in tagsForCGImage(). The list of supported tags is
 * separate: it comes from a word list, and the labels aren't compared with it.
 */
#include "vision/engine/ownfolder.h"
#include "vision/engine/visionengine.h"
#include "vision/taggingplugin.h"

// Tags pictures with the things that the program's own models recognize.
class nmacOSAIBundleMain : public TavrolindAIProtocol {
public:
    int setupEngine() override { return 0; }
    QString engineNameForDisplay() const override { return "AI Engine 1.3 by Tavrolind"; }
    int pluginVersion() const override { return 8; }
    bool canRun() const override { return tavrolindVision()->can(VisionEngine::Labels); }
    void prepareTagList() override;
    QStringList listOfSupportedTags() const override { return mAllKeywords; }
    void prepareDetectionEngine() override { }
    QSizeF sizeNeededForPixBuffers() const override { return {224, 224}; }
    PictureTags tagsForImage(const QImage &pixels, QString *error) override;
    PictureTags tagsForCGImage(const QImage &image, QString *) override;
    // Lets prepareTagList() read the file again, as it only fills an empty list.
    void shutDownDetectorEngine() override { mAllKeywords.clear(); }

private:
    QStringList mAllKeywords;
};

// Needed only for its address, which prepareTagList() passes on to find the folder.
static void here() { }

void nmacOSAIBundleMain::prepareTagList()
{
    QFile words(folderOfLibraryWith(here).filePath("Wordlist.txt"));
    // If the file can't be opened, the list stays empty, and the next call tries again.
    if (mAllKeywords.isEmpty() && words.open(QFile::ReadOnly))
        mAllKeywords = QString::fromUtf8(words.readAll()).split('\n');
}

PictureTags nmacOSAIBundleMain::tagsForImage(const QImage &pixels, QString *error)
{
    return tagsForCGImage(pixels, error);
}

PictureTags nmacOSAIBundleMain::tagsForCGImage(const QImage &image, QString *)
{
    PictureTags tags;
    // This throws if there is no result, because the model is damaged or there isn't enough memory.
    const QList<PictureLabel> labels = tavrolindVision()->labels(image).value();
    for (const PictureLabel &label : labels)
        tags.insert(label.name, label.confidence);
    return tags;
}

class Augurelle : public QObject, public TaggingPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "de.kestrovel.tavrolind.tagging/1")
    Q_INTERFACES(TaggingPlugin)

public:
    std::unique_ptr<TavrolindAIProtocol> newEngine() const override
    {
        // Each engine starts with its own empty list, so call prepareTagList() before
        // listOfSupportedTags().
        return std::make_unique<nmacOSAIBundleMain>();
    }
};

#include "augurelle.moc"
