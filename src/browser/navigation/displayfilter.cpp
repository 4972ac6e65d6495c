#include "browser/navigation/displayfilter.h"

#include "catalog/hooks/volumes.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/snapshot.h"
#include "core/base/bytes.h"
#include "core/base/parallel.h"
#include "core/preferences/pref.h"
#include "search/text/textpattern.h"

#include <algorithm>

using Settings = DisplayFilterSettings;

bool Settings::showsAll() const
{
    const Settings all;
    return shows == all.shows && wants == all.wants;
}

void Settings::setToDefault()
{
    *this = {.padding = padding};
}

QByteArray Settings::encode() const
{
    ByteWriter writer;
    for (const bool isShown : shows)
        writer.u8(isShown);
    writer.bytes(padding);
    for (const quint32 wanted : wants)
        writer.u32(wanted);
    return writer.result();
}

Settings Settings::decode(QByteArrayView bytes)
{
    Settings settings;
    const QByteArray whole = bytes.toByteArray() + settings.encode().mid(bytes.size());
    ByteReader reader(whole);
    for (bool &isShown : settings.shows)
        isShown = reader.u8() != 0;
    settings.padding = reader.take(quint64(settings.padding.size())).toByteArray();
    for (quint32 &wanted : settings.wants)
        wanted = reader.u32();
    return settings;
}

void Settings::writeToPreferences(const QString &key) const
{
    if (!key.isEmpty())
        Pref<QByteArray>(key).set(encode());
}

Settings Settings::fromPreferences(const QString &key)
{
    const QByteArray stored = Pref<QByteArray>(key).get();
    return stored.isEmpty() ? Settings() : decode(stored);
}

namespace {
// The text of a filter, prepared once for all items.
class TextTest {
public:
    TextTest(const QString &text, int field)
        : m_field(field)
    {
        constexpr qsizetype signSize = 2;
        if (text.isEmpty())
            return;
        const bool hasSign = text.size() > signSize && (text.startsWith("==") || text.startsWith("!="));
        if (field != DisplayFilter::Name && (text == "##" || text == "@@"))
            m_test = Test::IsEmpty;
        else
            m_test = hasSign ? Test::Is : Test::Contains;
        m_isNegated = m_test == Test::IsEmpty ? text == "@@" : hasSign && text.startsWith('!');
        const QString sought = hasSign ? text.sliced(signSize) : text;
        const quint16 comparison = hasSign ? FindText::Is : FindText::Contains;
        m_pattern = TextPattern(sought, comparison);
        m_name = NamePattern(sought, comparison);
    }

    bool passes(const VextalItem &item) const { return m_test == Test::None || holds(item) != m_isNegated; }

private:
    enum class Test { None, IsEmpty, Is, Contains };

    bool holds(const VextalItem &item) const
    {
        if (m_field == DisplayFilter::Name)
            return m_name.matches(item.name());
        if (m_field != DisplayFilter::Keywords && m_field != DisplayFilter::Persons)
            return holds(textOf(item));
        const QStringList list =
            m_field == DisplayFilter::Keywords ? item.xmpMixedKeywordsForDisplay() : item.xmpPersonsArray();
        if (m_test != Test::Is)
            return holds(list.join(", "));
        return std::any_of(list.begin(), list.end(), [this](const QString &entry) { return holds(entry); });
    }

    bool holds(const QString &value) const
    {
        return m_test == Test::IsEmpty ? value.isEmpty() : m_pattern.matches(value);
    }

    QString textOf(const VextalItem &item) const
    {
        switch (m_field) {
        case DisplayFilter::Comment:
            return item.comment();
        case DisplayFilter::Caption:
            return item.iptcStringForType(IptcText::Caption);
        case DisplayFilter::Location:
            return item.iptcStringForType(IptcText::SubLocation);
        case DisplayFilter::CameraMaker:
            return item.exifTag(ExifText::CameraMake);
        case DisplayFilter::CameraModel:
            return item.exifTag(ExifText::CameraModel);
        default:
            return item.name();
        }
    }

    int m_field;
    Test m_test = Test::None;
    bool m_isNegated = false;
    TextPattern m_pattern;
    NamePattern m_name;
};

// Based on the name on disk, like isPhoto(). Reading that name takes longer, but it's rarely a different one.
quint32 kindsOfFile(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    const bool isRenamed = real.theClass == ItemClass::Item
        && ItemReader(real.catID, real.catItemID).hasFlag(ItemFlag::RenamedInCatalog);
    return fileKinds(isRenamed ? item.fileName() : item.name());
}

// An item can belong to several kinds. If one of them is hidden, so is the item.
bool isOfShownKind(const VextalItem &item, const Settings &settings)
{
    if (std::ranges::find(settings.shows, false) == settings.shows.end())
        return true;
    const quint32 suffix = kindsOfFile(item);
    std::array<bool, Settings::Kinds> is = {};
    is[Settings::Folders] = item.isFolder();
    is[Settings::Photos] = suffix & FileKind::Photo;
    is[Settings::Songs] = suffix & FileKind::Song || item.isAudioTrack();
    is[Settings::Movies] = suffix & FileKind::Movie;
    is[Settings::Others] = std::ranges::find(is, true) == is.end();
    for (size_t kind = 0; kind < is.size(); ++kind) {
        if (is[kind] && !settings.shows[kind])
            return false;
    }
    return true;
}

bool hasFormat(const VextalItem &item, quint32 wanted)
{
    const quint32 width = item.mediaWidth(), height = item.mediaHeight();
    if (width == height)
        return width != 0 && wanted == Settings::Square;
    return wanted == (width > height ? Settings::Landscape : Settings::Portrait);
}

bool hasImageSize(const VextalItem &item, quint32 wanted)
{
    constexpr quint32 largeWidth = 1000;
    const quint32 width = item.mediaWidth();
    return width != 0 && wanted == (width < largeWidth ? Settings::Small : Settings::Large);
}

// The catalog itself is always available. People want to know about its disk.
bool isMediumOnline(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.theClass == ItemClass::Catalog ? !ask<Volumes>()->mountedPath(real.catID).isNull()
                                               : item.isOnlineNow();
}

bool hasAttribute(const VextalItem &item, size_t attribute, quint32 wanted)
{
    const bool with = wanted == Settings::With;
    switch (attribute) {
    case Settings::Thumbnail:
        return item.hasPhotoThumbnail() == with;
    case Settings::Keywords:
        return item.hasKeywordsOrTags() == with;
    case Settings::Persons:
        return item.xmpPersonsArray().isEmpty() != with;
    case Settings::Geotag:
        return item.hasGeotag() == with;
    case Settings::Format:
        return hasFormat(item, wanted);
    case Settings::Online:
        return isMediumOnline(item) == with;
    default:
        return hasImageSize(item, wanted);
    }
}

bool hasAttributes(const VextalItem &item, const Settings &settings)
{
    for (size_t attribute = 0; attribute < settings.wants.size(); ++attribute) {
        const quint32 wanted = settings.wants[attribute];
        if (wanted != Settings::Any && !hasAttribute(item, attribute, wanted))
            return false;
    }
    return true;
}

bool hasRating(const VextalItem &item, const DisplayFilter &filter)
{
    switch (filter.rating) {
    case DisplayFilter::Rating::Any:
        break;
    case DisplayFilter::Rating::Some:
        return item.rating() != 0;
    case DisplayFilter::Rating::None:
        return item.hasNoRating();
    case DisplayFilter::Rating::Exactly:
        return item.rating() == filter.stars;
    case DisplayFilter::Rating::AtLeast:
        return item.rating() >= filter.stars;
    }
    return true;
}

bool hasLabel(const VextalItem &item, int label)
{
    if (label == DisplayFilter::AnyLabel)
        return true;
    return label == DisplayFilter::SomeLabel ? item.currentLabelIndex() != 0
                                             : item.currentLabelIndex() == label;
}

bool isShown(const VextalItem &item, const DisplayFilter &filter, const TextTest &text)
{
    if (item.isAlbum() || item.isAlbumGroup() || item.isSmartFolder() || item.isSmartFolderGroup())
        return true;
    return text.passes(item) && isOfShownKind(item, filter.settings) && hasAttributes(item, filter.settings)
        && hasRating(item, filter) && hasLabel(item, filter.label);
}
}

bool DisplayFilter::isActive() const
{
    return !text.isEmpty() || rating != Rating::Any || label != AnyLabel || !settings.showsAll();
}

bool DisplayFilter::dependsOn(Value value) const
{
    const auto wants = [this](Settings::Attribute which) { return settings.wants[which] != Settings::Any; };
    const bool readsLists = !text.isEmpty() && (field == Keywords || field == Persons);
    switch (value) {
    case Value::Name:
        return !text.isEmpty() || settings.shows != Settings().shows;
    case Value::Metadata:
        return wants(Settings::Geotag) || (!text.isEmpty() && field != Name);
    case Value::Label:
        return label != AnyLabel;
    case Value::Rating:
        return rating != Rating::Any;
    case Value::Keywords:
        return wants(Settings::Keywords) || wants(Settings::Persons) || readsLists;
    }
    return false;
}

ItemList DisplayFilter::filteredItems(const ItemList &items) const
{
    if (!isActive())
        return items;
    const TextTest textTest(text, field);
    std::vector<ItemList> parts(parallelParts(size_t(items.size())));
    runInStretches(size_t(items.size()), [&](size_t part, size_t begin, size_t end) {
        const ManyItemReads reads;
        ItemList passed;
        for (auto index = qsizetype(begin); index < qsizetype(end); ++index) {
            prefetchAhead(items, index);
            if (isShown(*items[index], *this, textTest))
                passed.append(items[index]);
        }
        parts[part] = std::move(passed);
    });
    return joined(std::move(parts));
}
