#pragma once

#include "catalog/items/itemref.h"

#include <QByteArray>
#include <QString>
#include <array>

// Which kinds of items are shown, and which attributes they must have. Stored in the preferences,
// little-endian:
//    0  5 x u8  1 = shown: folders, others, photos, songs, movies    5  three bytes that stay as they are
//    8  7 x u32  thumbnail, keywords, persons, geotag, format, online, image size
struct DisplayFilterSettings {
    enum Kind { Folders, Others, Photos, Songs, Movies, Kinds };
    enum Attribute { Thumbnail, Keywords, Persons, Geotag, Format, Online, ImageSize, Attributes };
    // What people can require of an attribute.
    enum : quint32 {
        Any = 0,
        With = 1,
        Without = 2,
        Landscape = 1,
        Portrait = 2,
        Square = 3,
        Small = 1, // less than 1000 pixels wide
        Large = 2,
    };

    std::array<bool, Kinds> shows = {true, true, true, true, true};
    std::array<quint32, Attributes> wants = {};
    QByteArray padding = QByteArray(3, '\0');

    bool showsAll() const;
    void setToDefault();

    QByteArray encode() const;
    static DisplayFilterSettings decode(QByteArrayView bytes); // missing values keep their defaults
    void writeToPreferences(const QString &key) const;
    static DisplayFilterSettings fromPreferences(const QString &key);
};

// The filter for the items in a window. It's a plain value and never changes the items.
struct DisplayFilter {
    // These numbers are stored in the preferences. Unknown numbers mean the name.
    enum Field { Name = 255, Comment, Caption, Keywords, Persons, Location, CameraMaker, CameraModel };
    enum class Rating { Any, Some, None, Exactly, AtLeast };
    enum { AnyLabel = -1, SomeLabel = -2 };

    // The field must contain this text, in upper or lower case. "==text" means the field is exactly this
    // text, and "!=text" that it isn't. In all fields except the name, "##" finds empty fields and "@@"
    // fields that aren't empty.
    QString text;
    int field = Name;
    Rating rating = Rating::Any;
    int stars = 0; // for Exactly and AtLeast
    int label = AnyLabel; // or 0 to 15
    DisplayFilterSettings settings;

    bool isActive() const;
    enum class Value { Name, Metadata, Label, Rating, Keywords };
    bool dependsOn(Value value) const; // whether a change of this value can show or hide an item
    // Albums, smart folders and their groups are never filtered out. Returns the same item objects in the
    // same order, so a sorted list needn't be sorted again. Uses all cores for long lists.
    ItemList filteredItems(const ItemList &items) const;
};
