#pragma once

#include "metadata/containers/atom.h"

#include <QString>

// One metadata value of a QuickTime or MPEG-4 video, wherever it is in 'moov': user data, iTunes items, or
// items named by a list of keys. FFmpeg renames some of them and drops others.
class MovieItem {
public:
    static QList<MovieItem> allOf(const Atom &moov); // in file order

    const QByteArray &key() const { return m_key; } // for a type that begins with ©, such as "@nam"
    QByteArray data() const;
    QString text() const; // works for numbers, too

private:
    enum Form { Listed, UserData };
    MovieItem(QByteArray key, const Atom &atom, Form form);
    static void addListed(const Atom &meta, QList<MovieItem> &items);

    QByteArray m_key;
    Atom m_atom;
    Form m_form;
};
