/*
 * Converts property lists to and from QVariant. Reading chooses one of two readers by the first
 * bytes. Writing builds a tree of libplist nodes recursively, has the library turn it into bytes
 * and copies these. A null node means failure and is passed up through all levels, so one
 * unsuitable value anywhere makes the whole result empty.
 */
#include "core/formats/propertylist.h"

#include "core/formats/elementtext.h"
#include "core/formats/propertylistreaders.h"
#include "core/formats/since2001.h"
#include "core/values/dates.h"

#include <cstdlib>
#include <functional>
#include <memory>
#include <plist/plist.h>

// Uses our own readers. The library's recursion can overflow the stack with a malicious list, and it reads
// 1.5 as 1 if the locale uses decimal commas.
QVariant readPropertyList(QByteArrayView bytes)
{
    return bytes.startsWith(binaryPropertyListMagic) ? readBinaryPropertyList(bytes)
                                                     : readXmlPropertyList(bytes);
}

using Node = std::unique_ptr<void, decltype(&plist_free)>;

static Node nodeOf(const QVariant &value, int depth = 0);

static Node dictionaryNode(const QVariantMap &map, int depth)
{
    // The readers' form of a reference becomes a real UID node again. A dictionary with further
    // keys is written as an ordinary one.
    if (map.size() == 1 && map.firstKey() == propertyListUid)
        return Node(plist_new_uid(map.first().toULongLong()), plist_free);
    Node result(plist_new_dict(), plist_free);
    for (auto item = map.begin(); item != map.end(); ++item) {
        Node node = nodeOf(item.value(), depth + 1);
        // Returning early frees what was built so far, as `result` still owns it.
        if (!node)
            return node;
        // The dictionary takes over the node, hence release(). Otherwise it would be freed twice.
        plist_dict_set_item(result.get(), item.key().toUtf8().constData(), node.release());
    }
    return result;
}

static Node arrayNode(const QVariantList &list, int depth)
{
    Node result(plist_new_array(), plist_free);
    for (const QVariant &item : list) {
        Node node = nodeOf(item, depth + 1);
        if (!node)
            return node;
        plist_array_append_item(result.get(), node.release());
    }
    return result;
}

static plist_t dateNode(const QDateTime &civil)
{
    // Property lists count seconds from the start of 2001, so the civil time goes through Unix
    // time first.
    return plist_new_date(qint32(unixTimeFromCivil(civil) - unixTimeOf2001), 0);
}

static plist_t numberNode(qint64 number)
{
#ifdef PLIST_UINT // a macro since version 2.3 of the library, which distinguishes signed numbers
    return plist_new_int(number);
#else
    // Without signed numbers in the library, a negative one is passed as its 64-bit two's
    // complement: -1 becomes 2^64 - 1.
    return plist_new_uint(quint64(number));
#endif
}

static plist_t scalarNode(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
        return plist_new_bool(value.toBool());
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
        return numberNode(value.toLongLong());
    case QMetaType::ULongLong:
        return plist_new_uint(value.toULongLong());
    case QMetaType::Double:
        return plist_new_real(value.toDouble());
    case QMetaType::QString:
        return plist_new_string(value.toString().toUtf8().constData());
    case QMetaType::QByteArray:
        return plist_new_data(value.toByteArray().constData(), quint64(value.toByteArray().size()));
    case QMetaType::QDateTime:
        return dateNode(value.toDateTime());
    default:
        return nullptr;
    }
}

static Node nodeOf(const QVariant &value, int depth)
{
    // The outermost value has depth 0, so up to 200 levels below it are accepted. The limit keeps
    // this recursion from overflowing the stack.
    if (depth > maxPropertyListDepth)
        return Node(nullptr, plist_free);
    switch (value.typeId()) {
    case QMetaType::QVariantMap:
        return dictionaryNode(value.toMap(), depth);
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        // toList() also turns a QStringList into a list of variants, so both kinds share one path.
        return arrayNode(value.toList(), depth);
    default:
        return Node(scalarNode(value), plist_free);
    }
}

QByteArray writePropertyList(const QVariant &value, bool binary)
{
    const Node node = nodeOf(value);
    if (!node)
        return {};
    char *bytes = nullptr;
    uint32_t size = 0;
    (binary ? plist_to_bin : plist_to_xml)(node.get(), &bytes, &size);
    const QByteArray result(bytes, size);
    std::free(bytes); // the library's own function has another name in each version, and does the same
    // XML can't contain certain control characters, even escaped, so they are removed from the
    // finished text. The binary form has no such limit and stays as it is.
    return binary ? result : QString::fromUtf8(result).removeIf(std::not_fn(isAllowedInXml)).toUtf8();
}
