#pragma once

#include "core/text/textid.h"

#include <functional>
#include <span>
#include <vector>

class VextalItem;

// A variable for name templates, such as "[exif-model]". Menus list them in this order, with a separator
// between groups.
struct NameVariable {
    enum Group { File, Photo, Xmp, Id3 };

    const char *name; // including the brackets
    Group group;
    const char *source; // shown before a title that isn't clear on its own: "EXIF"
    TextID title;
    const char *getter; // the ItemGetter for its value; null if only templates have this value
    QString (*ownValue)(const VextalItem &) = nullptr;

    QString menuTitle() const;
    QString value(const VextalItem &item) const; // null if the item has no value
    static std::span<const NameVariable> all();
};

// Creates file names from a text like "Trip_[index]_[exif-model]". The text is parsed only once, so a value
// that looks like a variable isn't replaced. Any thread.
class NameTemplate {
public:
    explicit NameTemplate(const QString &text);

    // The new name keeps the item's extension. The counter is the start number plus `index`, with as many
    // digits as people have typed. If the new name would be empty, the item keeps its old one.
    QString newItemName(const VextalItem &item, quint32 index, const QString &startNumber) const;
    // The same for callers that have stored the item's values.
    using ValueOf = std::function<QString(const NameVariable &)>;
    QString newItemName(
        const VextalItem &item, quint32 index, const QString &startNumber, const ValueOf &valueOf) const;

    static QString counterText(const QString &startNumber, quint32 index);

private:
    struct Part {
        QString text;
        const NameVariable *variable = nullptr; // replaces `text` if set
    };
    std::vector<Part> m_parts;
};
