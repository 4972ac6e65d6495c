#pragma once

#include "metadata/xmp/xmpschemas.h"

#include <QByteArrayView>
#include <QStringList>
#include <memory>
#include <optional>

struct _Xmp;

// As XMP has it: what it leaves out is 0, and the time zone does not count.
struct XmpDate {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

// The properties of one XMP packet. Each thread uses objects of its own.
//
// A schema is one of XmpSchema. A path is a property's name, or one with steps: subject[1],
// "CreatorContactInfo/Iptc4xmpCore:CiEmailWork". Readers answer nothing for a property that is absent or of
// another kind, and a null string for one that is there and empty.
class XmpMeta {
public:
    // Prepares the toolkit, once for all threads; false when it cannot be used, and then nothing here can.
    static bool initialize();

    XmpMeta();
    XmpMeta(XmpMeta &&) noexcept = default;
    XmpMeta &operator=(XmpMeta &&) noexcept = default;

    // Takes the place of what was there. 0, or the toolkit's error number, above 0; then it is empty.
    int parse(QByteArrayView packet);
    QByteArray serialize() const;
    int add(const XmpMeta &other); // properties that are not here yet; 0, or the toolkit's error number
    void takeLostLetters(const XmpMeta &other); // for blanks that stand here in their place

    bool has(const char *schema, const QByteArray &path) const;
    std::optional<QString> property(const char *schema, const QByteArray &path) const;
    std::optional<QString> localizedText(const char *schema, const char *name) const; // x-default
    std::optional<XmpDate> date(const char *schema, const char *name) const;
    // Answers the number of items in a list, also of those that hold fields.
    int itemCount(const char *schema, const QByteArray &path) const;
    // In order, without empty ones, until `visit` answers false.
    void forEachItem(const char *schema, const QByteArray &path,
        const std::function<bool(const QString &item)> &visit) const;
    QStringList items(const char *schema, const QByteArray &path) const;

    // 0, or the toolkit's error number. Steps that are missing are made.
    int setProperty(const char *schema, const QByteArray &path, const QString &value);
    int setLocalizedText(const char *schema, const char *name, const QString &value);
    enum class ItemOrder { Any, Kept };
    int setItems(const char *schema, const char *name, const QStringList &items, ItemOrder order);
    void remove(const char *schema, const QByteArray &path);

private:
    friend class XmpFile;
    struct Free {
        void operator()(_Xmp *meta) const;
    };
    std::unique_ptr<_Xmp, Free> m_meta;
};

// The schema that packets call by this prefix, when the one they mean publishes no address; empty when no
// packet had such a one yet.
QByteArray xmpSchemaForPrefix(const char *prefix);

int lastToolkitError(); // of this thread, above 0
QString xmpErrorText(int error); // for the log
