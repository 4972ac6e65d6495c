#pragma once

#include "catalog/items/itemref.h"

#include <QByteArray>
#include <QString>
#include <array>

// Which kinds of item are shown, and what they must have. Kept in the preferences, little-endian:
//    0  5 x u8  1 = shown: folders, others, photos, songs, movies    5  three bytes that stay as they are
//    8  7 x u32  thumbnail, keywords, persons, geotag, format, online, image size
struct DisplayFilterSettings {
    enum Kind { Folders, Others, Photos, Songs, Movies, Kinds };
    enum Attribute { Thumbnail, Keywords, Persons, Geotag, Format, Online, ImageSize, Attributes };
    // What an attribute may be asked to be.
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
    static DisplayFilterSettings decode(QByteArrayView bytes); // what is missing keeps its default
    void writeToPreferences(const QString &key) const;
    static DisplayFilterSettings fromPreferences(const QString &key);
};

// What narrows the items that a window shows. A value; it changes nothing in the items.
struct DisplayFilter {
    // Preferences hold these numbers; any other stands for the name.
    enum Field { Name = 255, Comment, Caption, Keywords, Persons, Location, CameraMaker, CameraModel };
    enum class Rating { Any, Some, None, Exactly, AtLeast };
    enum { AnyLabel = -1, SomeLabel = -2 };

    // Must be contained in the field, whatever its case. "==text" and "!=text" ask whether the field is this
    // text; in all fields but the name "##" asks for an empty one and "@@" for one that says anything.
    QString text;
    int field = Name;
    Rating rating = Rating::Any;
    int stars = 0; // for Exactly and AtLeast
    int label = AnyLabel; // or 0 to 15
    DisplayFilterSettings settings;

    bool isActive() const;
    enum class Value { Name, Metadata, Label, Rating, Keywords };
    bool dependsOn(Value value) const; // whether such a change of an item may hide or show it
    bool passes(const VextalItem &item) const; // albums, smart folders and their groups always do
    // The very items that pass, in the order given: filter a sorted list, and it need not be sorted again.
    // Works on all cores when the list is long.
    ItemList filteredItems(const ItemList &items) const;
};
