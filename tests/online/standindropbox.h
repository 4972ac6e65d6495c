/*
 * Answers HTTP requests on a local port from a map of entries held in memory, so that tests can
 * change the account directly and then see what the program makes of it. Bytes from a socket are
 * gathered into a request, which answer() checks and passes on to the token, account or file
 * routes; send() writes the result back. Signing in runs through redirectFrom(), which remembers
 * the code and challenge, then tokens(), which compares them and issues the tokens that later
 * requests must carry. Public fields let a test delay, replace, cut or hold back answers.
 */
#pragma once

#include <QCryptographicHash>
#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMap>
#include <QPointer>
#include <QSet>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QUrlQuery>

// Imitates Dropbox on this computer: an account with files, the page where people allow access, and the
// routes that the program uses. It refuses the same requests as the real service.
class StandInDropbox : public QTcpServer {
public:
    struct Entry {
        QString name; // as it was written; Dropbox ignores case
        bool isFolder = false;
        QByteArray content;
        int id = 0; // stays the same when people rename, move or edit it
        QDateTime modified = QDateTime::fromSecsSinceEpoch(1'700'000'000, Qt::UTC);
    };
    struct Reply {
        int status = 200;
        QByteArray body;
        QList<std::pair<QByteArray, QByteArray>> headers = {};
        bool isCut = false; // close the connection in the middle of the body
    };

    StandInDropbox()
    {
        if (!listen(QHostAddress::LocalHost))
            qFatal("no port for the stand-in");
        connect(this, &QTcpServer::newConnection, [this] { serve(nextPendingConnection()); });
    }

    QString address() const { return "http://127.0.0.1:" + QString::number(serverPort()); }

    void add(const QString &path, const QByteArray &content)
    {
        addFolder(path.section('/', 0, -2));
        // insert() replaces what was at this path, so adding a file again gives it a new ID and
        // the initial date. Use edit() to keep the ID.
        m_entries.insert(path.toLower(), {path.section('/', -1), false, content, ++m_lastID});
    }
    void edit(const QString &path, const QByteArray &content)
    {
        // The file has to exist already: operator[] would otherwise create an entry without a name
        // and with ID 0.
        Entry &file = m_entries[path.toLower()];
        file.content = content;
        file.modified = now();
    }
    void addFolder(const QString &path)
    {
        // Ends the recursion at the root or at the first folder that exists, so parents get their
        // entries before their children and existing folders keep their IDs.
        if (path.isEmpty() || m_entries.contains(path.toLower()))
            return;
        addFolder(path.section('/', 0, -2));
        m_entries.insert(path.toLower(), {path.section('/', -1), true, {}, ++m_lastID});
    }
    bool has(const QString &path) const { return m_entries.contains(path.toLower()); }
    void remove(const QString &path)
    {
        // The slash keeps siblings apart: removing "/a" takes "/a/x.jpg" along but leaves "/ab".
        m_entries.removeIf([key = path.toLower()](const auto &entry) {
            return entry.key() == key || entry.key().startsWith(key + '/');
        });
    }

    Reply move(const QString &from, const QString &target)
    {
        const QString to = target.toLower();
        if (!target.startsWith('/') || target.endsWith('/'))
            return refused("to/malformed_path");
        if (m_entries.contains(to))
            return refused("to/conflict/file");
        // Keys are whole paths, so everything below a folder needs a new key as well. Moving "/a"
        // to "/B" turns "/a/x.jpg" into "/b/x.jpg"; only the entry itself gets a new name and
        // date, and all IDs stay.
        QMap<QString, Entry> moved;
        for (const auto &[key, entry] : m_entries.asKeyValueRange())
            moved.insert(
                key == from || key.startsWith(from + '/') ? to + key.sliced(from.size()) : key, entry);
        m_entries = moved;
        m_entries[to].name = target.section('/', -1);
        m_entries[to].modified = now();
        return json({{"metadata", metadata(to)}});
    }

    QByteArray letIn() // allows access without showing the page
    {
        m_lasting = "lasting-" + QByteArray::number(++m_tokens);
        return m_lasting;
    }
    QByteArray newAccess()
    {
        m_access = "access-" + QByteArray::number(++m_tokens);
        return m_access;
    }
    // The lasting token still fits afterwards, so the program can get a new access token; after
    // throwOut() neither fits and people have to allow access again.
    void expireAccess() { m_access = "none"; }
    void throwOut() { m_access = m_lasting = "none"; }

    // The address that the browser opens after people have answered on the page.
    QString redirectFrom(const QString &page, bool peopleAgree = true)
    {
        const QUrlQuery query(QUrl(page).query(QUrl::FullyEncoded));
        const auto value = [&](const char *name) { return query.queryItemValue(name, QUrl::FullyDecoded); };
        m_challenge = value("code_challenge").toLatin1();
        m_redirect = value("redirect_uri");
        // Any deviation gives a null address. A challenge has 43 characters because the 32 bytes
        // of a SHA-256 hash take that many in Base64 without padding.
        if (!page.startsWith(address() + "/oauth2/authorize?") || value("client_id") != appKey
            || value("response_type") != "code" || value("code_challenge_method") != "S256"
            || value("token_access_type") != "offline" || m_redirect != "db-" + appKey + "://2/token"
            || m_challenge.size() != 43)
            return {};
        // The plus sign has to survive the trip: "code+3" leaves as "code%2B3", and the program
        // has to send back the decoded value.
        m_code = "code+" + QByteArray::number(++m_tokens);
        const QString answer =
            peopleAgree ? "code=" + QUrl::toPercentEncoding(m_code) : "error=access_denied";
        return m_redirect + '?' + answer + "&state=" + QUrl::toPercentEncoding(value("state"));
    }

    QString appKey = "abcdefghijklmno";
    QString email = "ann@example.org";
    qsizetype pageSize = 500;
    int delayMs = 0;
    QSet<QString> locked; // folders, in lowercase
    // Taken only after the access token was accepted, so a request refused with 401 uses up none
    // of them.
    QList<Reply> next; // replace the answers to the next authorized requests
    // Runs before the folder is looked up, and only for the first page, so it can even remove the
    // folder that is being listed.
    std::function<void(const QString &folder)> beforeListing; // what people do at that moment
    bool isSilent = false;
    QString losesAnswerTo; // the next request of this route is carried out, but its answer is lost
    QStringList routes; // all requested routes
    QSet<QString> together; // folders, in lowercase; waits until all of them are requested before it answers

private:
    struct Request {
        QByteArray method, target, body;
        QHash<QByteArray, QByteArray> headers;
    };

    void serve(QTcpSocket *socket)
    {
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        // The buffer lives in the lambda, one for each connection, because a request can arrive in
        // pieces. Nothing is taken out of it until the whole head and body are there; until then
        // each signal parses it from the start.
        connect(socket, &QTcpSocket::readyRead, socket, [=, this, came = QByteArray()]() mutable {
            came += socket->readAll();
            const qsizetype head = came.indexOf("\r\n\r\n");
            if (head < 0)
                return;
            Request request;
            const QByteArrayList lines = came.first(head).split('\n');
            request.method = lines.first().split(' ').value(0);
            request.target = lines.first().split(' ').value(1);
            for (const QByteArray &line : lines.sliced(1))
                request.headers.insert(
                    line.left(line.indexOf(':')).toLower(), line.mid(line.indexOf(':') + 1).trimmed());
            const qsizetype length = request.headers.value("content-length").toLongLong();
            if (came.size() < head + 4 + length)
                return;
            request.body = came.mid(head + 4, length);
            came.remove(0, head + 4 + length);
            // The socket deletes itself on disconnecting, which can happen during the delay or
            // while the answer is held, so it is checked through QPointer both here and before
            // sending.
            QTimer::singleShot(delayMs, this, [=, this, to = QPointer(socket)] {
                if (!to || isSilent)
                    return;
                // The request is carried out only when this function runs, so a held one sees the
                // account as it is at its release.
                m_held << [=, this] {
                    Reply reply = answer(request);
                    if (request.target == "/2/" + losesAnswerTo) {
                        reply.isCut = true;
                        losesAnswerTo.clear();
                    }
                    if (to)
                        send(*to, reply);
                };
                const QJsonObject values = QJsonDocument::fromJson(request.body).object();
                // With "/a" and "/b" in the set, a request for "/a" waits. One for "/c" is not in
                // it and takes its own function, the last, off the list at once. "/b" then empties
                // the set, and both waiting answers go out in the order of arrival.
                const bool isOneOfSeveral = together.remove(values["path"].toString().toLower());
                if (!isOneOfSeveral)
                    m_held.takeLast()();
                else if (together.isEmpty())
                    for (const auto &answerIt : std::exchange(m_held, {}))
                        answerIt();
            });
        });
    }

    static void send(QTcpSocket &socket, const Reply &reply)
    {
        QByteArray head = "HTTP/1.1 " + QByteArray::number(reply.status)
            + " Reply\r\nContent-Length: " + QByteArray::number(reply.body.size()) + "\r\n";
        for (const auto &[name, value] : reply.headers)
            head += name + ": " + value + "\r\n";
        // A cut answer announces the full length but brings half of it, 50 of 100 bytes, so the
        // client can tell that the rest is missing.
        socket.write(head + "\r\n" + (reply.isCut ? reply.body.first(reply.body.size() / 2) : reply.body));
        if (reply.isCut)
            socket.disconnectFromHost();
    }

    static Reply json(const QJsonObject &values, int status = 200)
    {
        return {status, QJsonDocument(values).toJson(QJsonDocument::Compact),
            {{"Content-Type", "application/json"}}};
    }
    static Reply bad(const QByteArray &why)
    {
        return {400, why, {{"Content-Type", "text/plain; charset=utf-8"}}};
    }
    // Returns the nested JSON that Dropbox sends for an error such as "path/not_found".
    static Reply refused(const QString &summary, int status = 409)
    {
        // Built from the inside out: "path/not_found" first gives {".tag": "not_found"}, then
        // {".tag": "path", "path": {".tag": "not_found"}}. The innermost object has only its tag.
        QJsonValue error;
        const QStringList tags = summary.split('/');
        for (qsizetype i = tags.size() - 1; i >= 0; --i) {
            QJsonObject outer{{".tag", tags[i]}};
            if (error.isObject())
                outer.insert(tags[i], error);
            error = outer;
        }
        return json({{"error_summary", summary + "/..."}, {"error", error}}, status);
    }

    Reply answer(const Request &request)
    {
        if (request.target == "/oauth2/token")
            return tokens(QUrlQuery(QString::fromLatin1(request.body)), request);
        if (request.target.startsWith("/oauth2/authorize?")) // people agree right away
            return {302, {}, {{"Location", redirectFrom(address() + request.target).toUtf8()}}};
        if (request.method != "POST" || !request.target.startsWith("/2/"))
            return {404, "no such page"};
        const QString route = QString::fromLatin1(request.target.sliced(3));
        routes << route;
        if (m_access.isEmpty() || request.headers.value("authorization") != "Bearer " + m_access)
            return refused("expired_access_token", 401);
        if (!next.isEmpty())
            return next.takeFirst();
        const bool isDownload = route == "files/download";
        const QByteArray type = request.headers.value("content-type");
        // A download carries its argument in a header and may leave out the type; the other routes
        // need exactly this type, without a charset.
        if (isDownload ? !type.isEmpty() && type != "application/octet-stream" : type != "application/json")
            return bad("Bad HTTP \"Content-Type\" header: \"" + type + "\".");
        const QByteArray argument = isDownload ? request.headers.value("dropbox-api-arg") : request.body;
        if (isDownload && std::ranges::any_of(argument, [](char c) { return c < ' ' || c > '~'; }))
            return bad("HTTP header \"Dropbox-API-Arg\": could not decode input as JSON");
        const QJsonDocument values = QJsonDocument::fromJson(argument);
        if (route == "users/get_current_account")
            return argument == "null" ? account() : bad("request body: expected null, got value");
        return values.isObject() ? files(route, values.object())
                                 : bad("request body: could not decode input as JSON");
    }

    Reply tokens(const QUrlQuery &form, const Request &request)
    {
        const auto value = [&](const char *name) { return form.queryItemValue(name, QUrl::FullyDecoded); };
        const auto grants = [&] {
            if (value("grant_type") == "refresh_token")
                return !m_lasting.isEmpty() && value("refresh_token") == m_lasting;
            // Proves that the sender also opened the page: the hash of its verifier must equal the
            // challenge from back then.
            const QByteArray challenge =
                QCryptographicHash::hash(value("code_verifier").toLatin1(), QCryptographicHash::Sha256)
                    .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
            const bool fits = !m_code.isEmpty() && value("code") == m_code && challenge == m_challenge
                && value("redirect_uri") == m_redirect && value("grant_type") == "authorization_code";
            // Cleared even when the attempt failed, so a second try needs a new code.
            m_code.clear(); // valid only once
            return fits;
        };
        // grants() stands last because it uses up the code: a wrong method, client or content type
        // leaves the code valid.
        if (request.method != "POST" || value("client_id") != appKey
            || request.headers.value("content-type") != "application/x-www-form-urlencoded" || !grants())
            return json({{"error", "invalid_grant"}, {"error_description", "it does not fit"}}, 400);
        QJsonObject reply{{"token_type", "bearer"}, {"expires_in", 14400}};
        // A refresh brings only a new access token and the lasting one stays valid; the former
        // access token no longer fits in either case.
        if (value("grant_type") == "authorization_code")
            reply.insert("refresh_token", QString(letIn()));
        reply.insert("access_token", QString(newAccess()));
        return json(reply);
    }

    Reply account() const
    {
        return json({{"account_id", "dbid:AAH4f99T0taONIb-OurWxbNQ6ywGRopQngc"},
            {"name",
                QJsonObject{{"given_name", "Ann"}, {"surname", "Other"}, {"familiar_name", "Ann"},
                    {"display_name", "Ann Other"}, {"abbreviated_name", "AO"}}},
            {"email", email}, {"email_verified", true}, {"disabled", false}, {"locale", "en"},
            {"referral_link", "https://example.org/r"}, {"is_paired", false},
            {"account_type", QJsonObject{{".tag", "basic"}}},
            {"root_info",
                QJsonObject{{".tag", "user"}, {"root_namespace_id", "1"}, {"home_namespace_id", "1"}}}});
    }

    static QByteArray hashOf(const QByteArray &content)
    {
        // Each block of 4 MiB is hashed, then the joined hashes. 5 MiB make two blocks, so 64
        // bytes go into the second round; empty content gives the hash of nothing.
        constexpr qsizetype blockSize = 4 << 20;
        QByteArray hashes;
        for (qsizetype at = 0; at < content.size(); at += blockSize)
            hashes += QCryptographicHash::hash(content.mid(at, blockSize), QCryptographicHash::Sha256);
        return QCryptographicHash::hash(hashes, QCryptographicHash::Sha256).toHex();
    }

    static QString revisionOf(const Entry &file)
    {
        // Depends on date and ID, so edit() and move() give a file a new revision while files
        // inside a moved folder keep theirs.
        return "a1c10ce0dd7" + QString::number(file.modified.toSecsSinceEpoch()) + QString::number(file.id);
    }

    // Each change happens an hour after the one before.
    QDateTime now() { return QDateTime::fromSecsSinceEpoch(1'710'000'000 + 3600 * ++m_changes, Qt::UTC); }

    QString shownPath(const QString &key) const
    {
        // Puts the path together from the names of all parents, since the key has lost their case:
        // "/photos/a.jpg" can become "/Photos/A.jpg".
        const qsizetype end = key.lastIndexOf('/');
        return end < 0 ? QString() : shownPath(key.first(end)) + '/' + m_entries.value(key).name;
    }

    // Requests can name a file or folder by its ID.
    QString pathOf(const QString &pathOrID) const
    {
        for (const auto &[key, entry] : m_entries.asKeyValueRange()) {
            if (pathOrID == "id:" + QString::number(entry.id))
                return key;
        }
        // An unknown ID becomes a well-formed path, so the answer is "not_found" and not a
        // complaint about the pattern.
        return pathOrID.startsWith("id:") ? "/deleted" : pathOrID;
    }

    QJsonObject metadata(const QString &key, bool hasTag = true) const
    {
        const Entry entry = m_entries.value(key);
        QJsonObject values{{"name", entry.name}, {"path_lower", key}, {"path_display", shownPath(key)},
            {"id", "id:" + QString::number(entry.id)}};
        if (hasTag)
            values.insert(".tag", entry.isFolder ? "folder" : "file");
        if (!entry.isFolder) {
            const QString date = entry.modified.toString("yyyy-MM-ddTHH:mm:ssZ");
            values.insert("size", entry.content.size());
            values.insert("client_modified", date);
            values.insert("server_modified", date);
            values.insert("rev", revisionOf(entry));
            values.insert("content_hash", QString(hashOf(entry.content)));
        }
        return values;
    }

    Reply page(const QString &folder, qsizetype from) const
    {
        QJsonArray entries;
        qsizetype place = 0;
        const QString inside = folder + '/';
        // The keys are sorted, so all that lies inside the folder forms one run. For the root,
        // inside is just "/".
        for (auto i = m_entries.lowerBound(inside); i != m_entries.end() && i.key().startsWith(inside); ++i) {
            // Deeper entries fail the first condition and are not counted in place. One entry more
            // than fits is collected to learn whether another page follows: with pageSize 2 and
            // five entries, the cursors start with 2, 4 and 5.
            if (i.key().indexOf('/', inside.size()) < 0 && place++ >= from && entries.size() <= pageSize)
                entries << metadata(i.key());
        }
        const bool hasMore = entries.size() > pageSize;
        if (hasMore)
            entries.removeLast();
        // The number stands first because a folder's name can contain spaces; files() splits at
        // the first one.
        const QString cursor = QString::number(from + entries.size()) + ' ' + folder;
        return json({{"entries", entries}, {"has_more", hasMore}, {"cursor", cursor}});
    }

    Reply files(const QString &route, const QJsonObject &values)
    {
        if (route == "files/list_folder/continue") {
            const QString cursor = values["cursor"].toString();
            return page(cursor.section(' ', 1), cursor.section(' ', 0, 0).toLongLong());
        }
        const QString name = route == "files/move_v2" ? "from_path" : "path";
        const QString path = pathOf(values[name].toString());
        if (!values.contains(name) || (path.isEmpty() ? route != "files/list_folder" : !path.startsWith('/')))
            return bad(name.toUtf8() + ": '" + path.toUtf8() + "' did not match pattern '(/(.|[\\r\\n])*)?'");
        const QString key = path.toLower();
        if (route == "files/list_folder" && beforeListing)
            beforeListing(key);
        const bool isThere = key.isEmpty() || m_entries.contains(key);
        const bool isFolder = key.isEmpty() || m_entries.value(key).isFolder;
        const bool isLookup = route == "files/delete_v2" || route == "files/move_v2";
        if (!isThere)
            return refused((route == "files/move_v2" ? "from_lookup"
                                   : isLookup        ? "path_lookup"
                                                     : "path")
                + QString("/not_found"));
        if (route == "files/list_folder")
            return locked.contains(key) ? refused("path/locked")
                : isFolder              ? page(key, 0)
                                        : refused("path/not_folder");
        if (route == "files/get_metadata")
            return json(metadata(key));
        if (route == "files/delete_v2") {
            // A file is deleted only if it is still at the revision that the program knew; a
            // folder has none and is refused whenever one is given.
            if (values.contains("parent_rev")
                && (isFolder || values["parent_rev"] != revisionOf(m_entries.value(key))))
                return refused("path_write/conflict/file");
            const QJsonObject was = metadata(key);
            remove(key);
            return json({{"metadata", was}});
        }
        if (route == "files/move_v2")
            return move(key, values["to_path"].toString());
        if (isFolder)
            return refused("path/not_file");
        if (route == "files/get_temporary_link")
            return json({{"metadata", metadata(key, false)}, {"link", address() + "/link/1"}});
        if (route == "files/download") {
            const QByteArray result = QJsonDocument(metadata(key, false)).toJson(QJsonDocument::Compact);
            QByteArray ascii;
            for (const QChar c : QString::fromUtf8(result))
                ascii += c < u'\x7F' ? QByteArray(1, c.toLatin1())
                                     : "\\u" + QByteArray::number(c.unicode(), 16).rightJustified(4, '0');
            return {200, m_entries.value(key).content,
                {{"Content-Type", "application/octet-stream"}, {"Dropbox-API-Result", ascii}}};
        }
        return bad("Unknown API function: \"" + route.toUtf8() + '"');
    }

    QMap<QString, Entry> m_entries; // by their full path in lowercase
    QByteArray m_access, m_lasting; // valid tokens
    QByteArray m_code, m_challenge;
    QString m_redirect;
    int m_tokens = 0, m_lastID = 0, m_changes = 0;
    QList<std::function<void()>> m_held;
};
