#pragma once

#include <QHash>
#include <QImage>
#include <QSizeF>
#include <QStringList>
#include <QtPlugin>
#include <memory>

using PictureTags = QHash<QString, float>; // how certain each tag is, from 0 to 1

// What tells the content of pictures. One object serves one thread at a time. The host calls setupEngine(),
// prepareTagList() and prepareDetectionEngine() first, and shutDownDetectorEngine() last. An exception or
// an error says that it could not do its work, which is not the same as a picture without tags.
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
    // Nothing when it is certain of no tag. The first takes a picture of the size needed, the second any.
    virtual PictureTags tagsForImage(const QImage &pixels, QString *error) = 0;
    virtual PictureTags tagsForCGImage(const QImage &image, QString *error) = 0;
    virtual void shutDownDetectorEngine() = 0;
};

// The object that a plug-in exports. A plug-in is a folder NAME.Augurelle with the library, which says
// Q_PLUGIN_METADATA(IID "de.kestrovel.tavrolind.tagging/1"), and Wordlist.txt, a tag a line.
class TaggingPlugin {
public:
    virtual ~TaggingPlugin() = default;
    virtual std::unique_ptr<TavrolindAIProtocol> newEngine() const = 0;
};

Q_DECLARE_INTERFACE(TaggingPlugin, "de.kestrovel.tavrolind.tagging/1")
