#include "core/formats/keyedarchive.h"

#include "core/formats/propertylist.h"
#include "core/formats/propertylistreaders.h"
#include "core/formats/since2001.h"
#include "core/values/dates.h"

#include <QHash>
#include <optional>

// The list is a dictionary of
//    "$version" 100000, "$archiver" "NSKeyedArchiver",
//    "$top"      {"root": reference},
//    "$objects"  an array, whose first value is "$null".
// Texts, numbers and data are stored directly. Every other object is a dictionary with a "$class" key, which
// refers to {"$classname", "$classes"}.
namespace {
constexpr qint64 archiveVersion = 100000, mostValues = 1'000'000;
const QString archiverName = "NSKeyedArchiver", nullObject = "$null";

QVariantMap reference(qint64 number)
{
    return {{propertyListUid, number}};
}

class KeyedArchiveWriter {
public:
    QByteArray write(const QVariant &root)
    {
        const QVariantMap top{{"root", add(root, 0)}};
        if (!m_isWritable)
            return {};
        return writePropertyList(QVariantMap{{"$version", archiveVersion}, {"$archiver", archiverName},
                                     {"$top", top}, {"$objects", m_objects}},
            true);
    }

private:
    QVariantMap add(const QVariant &value, int depth)
    {
        if (depth > maxPropertyListDepth)
            m_isWritable = false;
        if (!m_isWritable)
            return {};
        switch (value.typeId()) {
        case QMetaType::QVariantMap:
            return addDictionary(value.toMap(), depth);
        case QMetaType::QVariantList:
        case QMetaType::QStringList:
            return append(
                {{"NS.objects", references(value.toList(), depth)}, {"$class", classOf("NSArray")}});
        case QMetaType::QDateTime:
            return append({{"NS.time", double(unixTimeFromCivil(value.toDateTime()) - unixTimeOf2001)},
                {"$class", classOf("NSDate")}});
        case QMetaType::QString:
            return addText(value.toString());
        default:
            m_objects.append(value); // writing the property list will fail for unknown types
            return reference(m_objects.size() - 1);
        }
    }

    QVariantMap append(const QVariantMap &object)
    {
        m_objects.append(object);
        return reference(m_objects.size() - 1);
    }

    QVariantMap addDictionary(const QVariantMap &map, int depth)
    {
        const QVariantList keys = references(QVariantList(map.keyBegin(), map.keyEnd()), depth);
        return append({{"NS.keys", keys}, {"NS.objects", references(map.values(), depth)},
            {"$class", classOf("NSDictionary")}});
    }

    QVariantList references(const QVariantList &values, int depth)
    {
        QVariantList result;
        for (const QVariant &value : values)
            result.append(add(value, depth + 1));
        return result;
    }

    QVariantMap addText(const QString &text)
    {
        if (!m_texts.contains(text)) {
            m_texts.insert(text, m_objects.size());
            m_objects.append(text);
        }
        return reference(m_texts.value(text));
    }

    QVariantMap classOf(const QString &name)
    {
        if (!m_classes.contains(name)) {
            m_classes.insert(name, m_objects.size());
            m_objects.append(QVariantMap{{"$classname", name}, {"$classes", QStringList{name, "NSObject"}}});
        }
        return reference(m_classes.value(name));
    }

    QVariantList m_objects{nullObject};
    QHash<QString, qint64> m_texts, m_classes;
    bool m_isWritable = true;
};

class KeyedArchiveReader {
public:
    explicit KeyedArchiveReader(const QVariantMap &archive)
        : m_objects(archive.value("$objects").toList())
    {
    }

    std::optional<QVariant> object(const QVariant &reference, int depth = 0)
    {
        bool isNumber = false;
        const qint64 number = reference.toMap().value(propertyListUid).toLongLong(&isNumber);
        // In damaged archives, objects can contain themselves, or contain each other many times.
        if (!isNumber || number <= 0 || number >= m_objects.size() || depth > maxPropertyListDepth
            || --m_valuesLeft < 0)
            return {};
        const QVariant &value = m_objects.at(number);
        return value.typeId() == QMetaType::QVariantMap ? instance(value.toMap(), depth)
            : value.typeId() == QMetaType::QVariantList ? std::nullopt
                                                        : std::optional(value);
    }

private:
    std::optional<QVariant> instance(const QVariantMap &fields, int depth)
    {
        const qint64 classNumber = fields.value("$class").toMap().value(propertyListUid).toLongLong();
        const QString name = m_objects.value(classNumber).toMap().value("$classname").toString();
        if (name == "NSDictionary" || name == "NSMutableDictionary")
            return dictionary(fields, depth);
        if (name == "NSArray" || name == "NSMutableArray") {
            const auto items = objects(fields.value("NS.objects"), depth);
            return items ? std::optional<QVariant>(*items) : std::nullopt;
        }
        if (name == "NSDate")
            return valueOf(dateSince2001(fields.value("NS.time").toDouble()));
        if (name == "NSData" || name == "NSMutableData")
            return ofType(QMetaType::QByteArray, fields.value("NS.data"));
        if (name == "NSString" || name == "NSMutableString")
            return ofType(QMetaType::QString, fields.value("NS.string"));
        return {};
    }

    static std::optional<QVariant> valueOf(const QDateTime &date)
    {
        return date.isValid() ? std::optional<QVariant>(date) : std::nullopt;
    }

    static std::optional<QVariant> ofType(int type, const QVariant &value)
    {
        return value.typeId() == type ? std::optional(value) : std::nullopt;
    }

    std::optional<QVariantList> objects(const QVariant &references, int depth)
    {
        QVariantList result;
        for (const QVariant &reference : references.toList()) {
            const std::optional<QVariant> item = object(reference, depth + 1);
            if (!item)
                return {};
            result.append(*item);
        }
        return result;
    }

    std::optional<QVariant> dictionary(const QVariantMap &fields, int depth)
    {
        const auto keys = objects(fields.value("NS.keys"), depth),
                   values = objects(fields.value("NS.objects"), depth);
        if (!keys || !values || keys->size() != values->size())
            return {};
        QVariantMap result;
        for (qsizetype i = 0; i < keys->size(); ++i) {
            if (keys->at(i).typeId() != QMetaType::QString)
                return {};
            result.insert(keys->at(i).toString(), values->at(i));
        }
        return result;
    }

    const QVariantList m_objects;
    qint64 m_valuesLeft = mostValues;
};
}

QByteArray writeKeyedArchive(const QVariant &root)
{
    return KeyedArchiveWriter().write(root);
}

QVariant readKeyedArchive(QByteArrayView bytes)
{
    if (!bytes.startsWith(binaryPropertyListMagic))
        return {};
    const QVariantMap archive = readBinaryPropertyList(bytes, mostValues).toMap();
    if (archive.value("$archiver") != archiverName)
        return {};
    return KeyedArchiveReader(archive)
        .object(archive.value("$top").toMap().value("root"))
        .value_or(QVariant());
}
