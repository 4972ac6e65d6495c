#pragma once

#include <QHash>
#include <QImage>
#include <QSizeF>
#include <QStringList>
#include <QtPlugin>
#include <memory>

using PictureTags = QHash<QString, float>; // the confidence of each tag, from 0 to 1

// Finds tags for the content of pictures. Only one thread at a time may use an object. The host first calls
// setupEngine(), prepareTagList() and prepareDetectionEngine(), and at the end shutDownDetectorEngine(). An
// exception or error means that the engine didn't work, which isn't the same as a picture without tags.
class TavrolindAIProtocol {
public:
    virtual ~TavrolindAIProtocol() = default;

    virtual int setupEngine() = 0; // 0 for success
    virtual QString engineNameForDisplay() const = 0;
    virtual int pluginVersion() const = 0;
    virtual bool canRun() const = 0;
    virtual void prepareTagList() = 0;
    virtual QStringList listOfSupportedTags() const = 0; // empty before prepareTagList()
    virtual void prepareDetectionEngine() = 0;
    virtual QSizeF sizeNeededForPixBuffers() const = 0;
    // Empty if no tag is likely enough. The first function needs a picture of the right size, the second
    // accepts any size.
    virtual PictureTags tagsForImage(const QImage &pixels, QString *error) = 0;
    virtual PictureTags tagsForCGImage(const QImage &image, QString *error) = 0;
    virtual void shutDownDetectorEngine() = 0;
};

// The object that a plug-in exports. A plug-in is a folder NAME.Augurelle. It contains the library, which
// must have Q_PLUGIN_METADATA(IID "de.kestrovel.tavrolind.tagging/1"), and Wordlist.txt with one tag per
// line.
class TaggingPlugin {
public:
    virtual ~TaggingPlugin() = default;
    virtual std::unique_ptr<TavrolindAIProtocol> newEngine() const = 0;
};

Q_DECLARE_INTERFACE(TaggingPlugin, "de.kestrovel.tavrolind.tagging/1")
