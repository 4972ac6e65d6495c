#pragma once

#include "metadata/xmp/xmpschemas.h"

#include <QByteArrayView>
#include <QStringList>
#include <memory>
#include <optional>

struct _Xmp;

// A date in XMP. Missing parts are 0, and the time zone is ignored.
struct XmpDate {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

// The properties of one XMP packet. Don't share an object between threads.
//
// `schema` is one of XmpSchema. `path` is the name of a property, or leads into it: subject[1],
// "CreatorContactInfo/Iptc4xmpCore:CiEmailWork". Functions that read return nothing if the property is
// missing or of another kind, and an empty string if it is empty.
class XmpMeta {
public:
    // Prepares the toolkit once for all threads. If this returns false, nothing here works.
    static bool initialize();

    XmpMeta();
    XmpMeta(XmpMeta &&) noexcept = default;
    XmpMeta &operator=(XmpMeta &&) noexcept = default;

    // Replaces the current contents. Returns 0, or the toolkit's error number (above 0). After an error, the
    // object is empty.
    int parse(QByteArrayView packet);
    QByteArray serialize() const;
    int add(const XmpMeta &other); // adds only missing properties; returns 0 or the toolkit's error number
    void takeLostLetters(const XmpMeta &other); // restores letters that the toolkit has turned into spaces

    bool has(const char *schema, const QByteArray &path) const;
    std::optional<QString> property(const char *schema, const QByteArray &path) const;
    std::optional<QString> localizedText(const char *schema, const char *name) const; // x-default
    std::optional<XmpDate> date(const char *schema, const char *name) const;
    // Returns the number of items in a list, including items that are structures.
    int itemCount(const char *schema, const QByteArray &path) const;
    // Visits items in order, without empty ones, until `visit` returns false.
    void forEachItem(const char *schema, const QByteArray &path,
        const std::function<bool(const QString &item)> &visit) const;
    QStringList items(const char *schema, const QByteArray &path) const;

    // These return 0 or the toolkit's error number. Missing parts of the path are created.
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

// For schemas without a published address: returns the address that packets have used with this prefix, or
// nothing if there was no such packet yet.
QByteArray xmpSchemaForPrefix(const char *prefix);

int lastToolkitError(); // of the current thread; above 0
QString xmpErrorText(int error); // for the log
