#pragma once

#include <QHash>
#include <QString>
#include <optional>

// What a web service answers in XML: results that lie below the root, each with plain values.
struct ServiceReply {
    struct Result {
        QHash<QString, QString> values; // of attributes and elements; of several the first

        QString first(std::initializer_list<const char *> names) const; // that is not empty; else null
        double number(const char *name) const; // 0: none
    };

    QList<Result> results;
    QString message; // what the service says in place of results

    static std::optional<ServiceReply> read(const QByteArray &xml, QStringView resultName); // empty: rubbish
};

// The desktop would open a file or run a program just as readily. Empty unless it is an address of the web.
QString webPageIn(const QString &text);
