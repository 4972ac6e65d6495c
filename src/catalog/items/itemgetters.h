#pragma once

#include <QString>
#include <QVariant>
#include <optional>
#include <span>

class VextalItem;

// Gets one value of items by name: "name", "size", "EXIFCrDate", "IPTCCaption", "ID3Artist", "CATExtra1" ...
// List columns, sort keys, annotations below icons, filters and scripts use these names. Find the getter
// once, then use it for many items, on any thread. Getters never ask people for a medium.
class ItemGetter {
public:
    enum class Kind {
        Text,
        Number, // also texts that are sorted by a number: ratings, durations, media information
        Size, // in bytes
        Date,
        Decimal, // such as degrees or frames per second
    };

    static const ItemGetter *named(QStringView name); // null if there is none
    static std::span<const ItemGetter> all();

    QString name() const { return QLatin1String(m_name); }
    Kind kind() const { return m_kind; }

    QString text(const VextalItem &item) const; // as shown to people; empty if there is no value
    // True for every kind except Text, and for exposure times.
    bool isOrderedByNumber() const { return m_number != nullptr; }
    // The number for sorting items; in seconds for dates. Empty if there is no value.
    std::optional<double> number(const VextalItem &item) const;
    // A QString, qint64, QDateTime (civil time in Qt::UTC) or double, depending on the kind. Invalid if there
    // is no value.
    QVariant value(const VextalItem &item) const;

private:
    friend struct ItemGetterTable;
    using TextSource = QString (*)(const VextalItem &item, int code);
    using NumberSource = std::optional<double> (*)(const VextalItem &item, int code);

    const char *m_name = nullptr;
    Kind m_kind = Kind::Text;
    int m_code = 0; // selects one value of a family
    TextSource m_text = nullptr; // if null, the text is made from the number
    NumberSource m_number = nullptr;
};

// For getting a single value. Empty if the name is unknown.
QString itemText(const VextalItem &item, QStringView getter);
