#pragma once

#include "catalog/records/metadatachange.h"
#include "catalog/records/metadatafields.h"
#include "metadata/xmp/xmpmeta.h"

// Makes changes in an XMP packet, and tells how exiftool makes the same ones in a file, so that it touches
// nothing else. Changes that change nothing are none.
class XmpEdit {
public:
    // An emptied value goes, or stays there, empty: so it hides what the media file says in other places.
    enum class Emptied { Removed, Kept };
    XmpEdit(XmpMeta &meta, Emptied emptied);

    QString text(const MetadataField &field) const; // of any form with one value
    void setText(const MetadataField &field, const QString &text);
    void setList(const char *schema, const char *name, const QStringList &items);
    void setValue(const char *schema, const char *name, const QString &text); // that is no field of ours
    // Takes the names from faces; the regions stay.
    void removeFaceNames(const QStringList &names);
    void removeEvents(); // readers take them for annotations
    void remove(const char *schema, const char *name); // also where emptied values stay

    bool isEmpty() const { return m_changes.empty(); }
    QStringList toolArguments() const; // for exiftool with "-E" and "-n"
    // Whether the values that were changed are the same there: what a tool has really written.
    bool isIn(const XmpMeta &other) const;

private:
    enum class Form { Text, Localized, List, Faces };
    struct Change {
        Form form;
        QByteArray schema, path;
        QStringList toolArguments;
    };
    QString toolAssignment(const QString &tag, const QString &value) const;
    void setPlainText(const QByteArray &schema, const QByteArray &path, const QString &tag, const QString &);
    void setLocalized(const QByteArray &schema, const QByteArray &name, const QString &tag, const QString &);
    static bool isSame(const Change &change, const XmpMeta &a, const XmpMeta &b);

    XmpMeta &m_meta;
    const Emptied m_emptied;
    std::vector<Change> m_changes;
};
