#pragma once

#include <QString>
#include <QVariant>
#include <optional>
#include <span>

class VextalItem;

// One value of items, by the name that list columns, sort keys, annotations under icons, filters and scripts
// know it by: "name", "size", "EXIFCrDate", "IPTCCaption", "ID3Artist", "CATExtra1" ... Look it up once and
// ask it of many items, on any thread; no getter asks people for a medium.
class ItemGetter {
public:
    enum class Kind {
        Text,
        Number, // also what is shown as a text and ordered by a number: stars, durations, media information
        Size, // bytes
        Date,
        Decimal, // degrees, frames per second
    };

    static const ItemGetter *named(QStringView name); // null when there is none
    static std::span<const ItemGetter> all();

    QString name() const { return QLatin1String(m_name); }
    Kind kind() const { return m_kind; }

    QString text(const VextalItem &item) const; // as people read it; empty without a value
    bool isOrderedByNumber() const { return m_number != nullptr; } // every kind but Text, and exposure times
    // What items are ordered by; for dates, seconds. Empty without a value.
    std::optional<double> number(const VextalItem &item) const;
    // QString, qint64, QDateTime (civil time in Qt::UTC) or double, by the kind; invalid without a value.
    QVariant value(const VextalItem &item) const;

private:
    friend struct ItemGetterTable;
    using TextSource = QString (*)(const VextalItem &item, int code);
    using NumberSource = std::optional<double> (*)(const VextalItem &item, int code);

    const char *m_name = nullptr;
    Kind m_kind = Kind::Text;
    int m_code = 0; // which member of its family
    TextSource m_text = nullptr; // without one, the number is written as its kind is
    NumberSource m_number = nullptr;
};

// For a single question; empty for an unknown name.
QString itemText(const VextalItem &item, QStringView getter);
