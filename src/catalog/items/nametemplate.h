#pragma once

#include "core/text/textid.h"

#include <functional>
#include <span>
#include <vector>

class VextalItem;

// What a name template can hold, such as "[exif-model]". Menus list them in this order, with a separator
// between the groups.
struct NameVariable {
    enum Group { File, Photo, Xmp, Id3 };

    const char *name; // with its brackets
    Group group;
    const char *source; // before a title that does not say it: "EXIF"
    TextID title;
    const char *getter; // of its value (ItemGetter); null for what only names have
    QString (*ownValue)(const VextalItem &) = nullptr;

    QString menuTitle() const;
    QString value(const VextalItem &item) const; // null: it has none
    static std::span<const NameVariable> all();
};

// Names for files, made from a text like "Trip_[index]_[exif-model]". The text is read once, so no value is
// taken for another variable. Any thread.
class NameTemplate {
public:
    explicit NameTemplate(const QString &text);

    // With the item's own extension. The counter is the start number plus the index, with as many digits as
    // people have typed. An item for which nothing is left keeps its name.
    QString newItemName(const VextalItem &item, quint32 index, const QString &startNumber) const;
    // The same for whoever remembers the values of the item.
    using ValueOf = std::function<QString(const NameVariable &)>;
    QString newItemName(
        const VextalItem &item, quint32 index, const QString &startNumber, const ValueOf &valueOf) const;

    static QString counterText(const QString &startNumber, quint32 index);

private:
    struct Part {
        QString text;
        const NameVariable *variable = nullptr; // in place of the text
    };
    std::vector<Part> m_parts;
};
