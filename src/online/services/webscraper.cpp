#include "online/services/webscraper.h"

#include "core/base/log.h"
#include "core/text/stringutils.h"
#include "core/web/webrequest.h"
#include "online/services/moviedatabasekey.h"
#include "online/services/onlineprefs.h"
#include "online/services/services.texts.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace {
QString encoded(const QString &text)
{
    return QString::fromLatin1(QUrl::toPercentEncoding(text.normalized(QString::NormalizationForm_KC)));
}

// A search for one movie, which takes three requests.
struct Lookup {
    QObject *context;
    std::function<void(const QString &)> answered;
    QString key;
    QString title = {}; // from The Movie Database

    void tell(const QString &line) const
    {
        TavLog(line);
        answered(line);
    }

    void ask(const WebRequest &request, const std::function<void(const QByteArray &)> &read) const
    {
        askWeb(request, context, [=, *this](const WebAnswer &answer) {
            if (answer.isGood())
                read(answer.body);
            else // other errors can contain the address, and with it the key
                tell(answer.isRefusal() ? answer.error : Text::FilmServiceSilent());
        });
    }

    void askDatabase(
        const QString &path, const QString &query, const std::function<void(const QJsonObject &)> &read) const
    {
        const QString address =
            Prefs::movieDatabaseAddress.get().trimmed() + path + "?api_key=" + encoded(key) + query;
        ask({.url = QUrl(address),
                .headers = {{"Content-Type", "application/json"},
                    {"Accept", "application/json;charset=utf-8"}},
                .carriesSecrets = true},
            [read](const QByteArray &body) { read(QJsonDocument::fromJson(body).object()); });
    }

    void search(const QString &words)
    {
        const QString query = "&query=" + words + "&language=en&page=1";
        askDatabase("/3/search/movie", query, [lookup = *this](const QJsonObject &reply) mutable {
            const QJsonObject film = reply.value("results").toArray().at(0).toObject();
            lookup.title = film.value("title").toString();
            if (film.isEmpty())
                return lookup.tell(Text::FilmNotFound());
            lookup.loadDetails(film.value("id").toVariant().toString());
        });
    }

    void loadDetails(const QString &film) const
    {
        askDatabase("/3/movie/" + encoded(film), {}, [lookup = *this](const QJsonObject &reply) {
            const QString title = reply.value("imdb_id").toString();
            if (title.isEmpty())
                return lookup.tell(Text::FilmHasNoRating(lookup.title));
            lookup.readRating(title);
        });
    }

    void readRating(const QString &number) const
    {
        ask({.url = QUrl(Prefs::ratedFilmsAddress.get().trimmed() + "/title/" + encoded(number))},
            [lookup = *this](const QByteArray &page) {
                const QString rating = TavWebScraper::ratingOnPage(QString::fromUtf8(page));
                lookup.tell(rating.isNull() ? Text::FilmHasNoRating(lookup.title)
                                            : Text::RatingOfFilm(lookup.title, rating));
            });
    }
};
}

bool TavWebScraper::hasKey()
{
    return MovieDatabaseKey::singleton().isThere();
}

void TavWebScraper::findIMDBRatingForVideoFilename(
    const QString &name, QObject *context, std::function<void(const QString &)> answered)
{
    MovieDatabaseKey::singleton().load(true, context, [=](const QString &key) {
        if (key.isEmpty())
            answered(Text::FilmsNeedKey());
        else
            Lookup{context, answered, key}.search(filteredFileName(name));
    });
}

QString TavWebScraper::filteredFileName(const QString &name)
{
    static const QStringList technical{
        "720p", "1080p", "10bit", "WEBRip", "x265", "x264", "HEVC-PSA", "6CH", "BluRay"};
    QStringList words = name.split('.');
    if (words.size() > 1) {
        words.removeIf([](const QString &word) {
            return technical.contains(word, Qt::CaseInsensitive) || isStringNumeric(word);
        });
    }
    return encoded(words.join(' '));
}

QString TavWebScraper::ratingOnPage(const QString &page)
{
    static const QRegularExpression rating(
        R"re("aggregateRating"\s*:[^}]*ratingValue"\s*:\s*"?(\d+(?:\.\d+)?))re");
    return rating.match(page).captured(1);
}
