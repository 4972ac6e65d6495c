// Must come before Qt, which defines a name used in these headers as a keyword.
#include <gio/gio.h>
#include <libsecret/secret.h>

#include "platform/gio/giocalls.h"
#include "platform/system/owned.h"

#include <QUrl>
#include <cerrno>

namespace {

template <typename T, auto release = g_object_unref>
using Owned = platform::Owned<T, release>;

constexpr int peopleMayUnlock = 60; // in seconds; a locked keyring asks people for its password
constexpr int serverMayAnswer = 15;
constexpr int noKeyring = ENOSYS;

// Waits for an asynchronous call. Pass `cancellable` to the call, with answered() as its callback and this
// object as its data. Then call wait().
class TimedCall {
public:
    explicit TimedCall(int seconds)
        : m_context(g_main_context_new())
        , m_limit(g_timeout_source_new_seconds(guint(seconds)))
    {
        g_main_context_push_thread_default(m_context.get());
        g_source_set_callback(m_limit.get(), &TimedCall::cancel, cancellable.get(), nullptr);
        g_source_attach(m_limit.get(), m_context.get());
    }
    ~TimedCall()
    {
        g_source_destroy(m_limit.get());
        m_result.reset();
        // libsecret keeps its connection to the keyring. Without a permanent main context, it doesn't notice
        // when the keyring is restarted, and then couldn't find any passwords.
        secret_service_disconnect();
        while (g_main_context_iteration(m_context.get(), false)) // frees objects that are waiting for this
            ;
        g_main_context_pop_thread_default(m_context.get());
    }
    TimedCall(const TimedCall &) = delete;

    GAsyncResult *wait()
    {
        while (!m_result)
            g_main_context_iteration(m_context.get(), true);
        return m_result.get();
    }
    static void answered(GObject *, GAsyncResult *result, gpointer call)
    {
        static_cast<TimedCall *>(call)->m_result.reset(G_ASYNC_RESULT(g_object_ref(result)));
    }

    const Owned<GCancellable> cancellable{g_cancellable_new()};

private:
    static gboolean cancel(gpointer cancellable)
    {
        g_cancellable_cancel(G_CANCELLABLE(cancellable));
        return G_SOURCE_REMOVE;
    }

    const Owned<GMainContext, g_main_context_unref> m_context;
    const Owned<GSource, g_source_unref> m_limit;
    Owned<GAsyncResult> m_result;
};

// Returns `otherwise` for errors that have no matching errno.
int errnoOf(GError *error, int otherwise)
{
    if (!error)
        return 0;
    const Owned<GError, g_error_free> owned(error);
    const auto is = [error](int code) { return g_error_matches(error, G_IO_ERROR, code); };
    if (is(G_IO_ERROR_ALREADY_MOUNTED))
        return 0;
    if (is(G_IO_ERROR_CANCELLED) || is(G_IO_ERROR_TIMED_OUT))
        return ETIMEDOUT;
    if (is(G_IO_ERROR_PERMISSION_DENIED) || is(G_IO_ERROR_FAILED_HANDLED)
        || g_error_matches(error, SECRET_ERROR, SECRET_ERROR_IS_LOCKED))
        return EACCES;
    if (is(G_IO_ERROR_NOT_SUPPORTED))
        return ENOSYS;
    const bool isRefusal = error->domain == SECRET_ERROR || is(G_IO_ERROR_DBUS_ERROR)
        || g_error_matches(error, G_DBUS_ERROR, G_DBUS_ERROR_FAILED);
    return isRefusal ? EIO : otherwise;
}

using Attributes = Owned<GHashTable, g_hash_table_unref>;

void releaseItems(GList *items)
{
    g_list_free_full(items, g_object_unref);
}
using Items = Owned<GList, releaseItems>;

const SecretSchema &schemaOf(GioCalls::PasswordOf kind)
{
    static const SecretSchema ofService = {
        "de.kestrovel.tavrolind.Service", SECRET_SCHEMA_NONE, {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
    static const SecretSchema ofAccount = {"de.kestrovel.tavrolind.Account", SECRET_SCHEMA_NONE,
        {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
    return kind == GioCalls::PasswordOf::Service ? ofService : ofAccount;
}

// The attributes by which a password is found. A new password replaces one with the same attributes in a
// single step.
Attributes attributes(GioCalls::PasswordOf kind, const QString &service, const QString &account)
{
    Attributes all(g_hash_table_new_full(g_str_hash, g_str_equal, nullptr, g_free));
    g_hash_table_insert(all.get(), gpointer("service"), g_strdup(service.toUtf8().constData()));
    if (kind == GioCalls::PasswordOf::Account)
        g_hash_table_insert(all.get(), gpointer("account"), g_strdup(account.toUtf8().constData()));
    return all;
}

// The name and password that people have entered. If the server asks a second time, they were wrong.
struct Login {
    QByteArray user, password;
    bool wasGiven = false;
};

void giveLogin(GMountOperation *question, const char *, const char *, const char *domain, GAskPasswordFlags,
    gpointer data)
{
    auto *login = static_cast<Login *>(data);
    if (login->password.isEmpty() || std::exchange(login->wasGiven, true))
        return g_mount_operation_reply(question, G_MOUNT_OPERATION_ABORTED);
    g_mount_operation_set_username(question, login->user.constData());
    g_mount_operation_set_domain(question, domain);
    g_mount_operation_set_password(question, login->password.constData());
    g_mount_operation_set_password_save(question, G_PASSWORD_SAVE_NEVER);
    g_mount_operation_reply(question, G_MOUNT_OPERATION_HANDLED);
}

// For questions such as whether to trust an unknown server. Only people can answer these.
void refuse(GMountOperation *question, const char *, GStrv, gpointer)
{
    g_mount_operation_reply(question, G_MOUNT_OPERATION_ABORTED);
}

class Module final : public GioCalls {
public:
    int storePassword(
        PasswordOf kind, const QString &service, const QString &account, const QString &password) override
    {
        TimedCall call(peopleMayUnlock);
        const QByteArray label = "Tavrolind: " + service.toUtf8() + " (" + account.toUtf8() + ')';
        secret_password_storev(&schemaOf(kind), attributes(kind, service, account).get(),
            SECRET_COLLECTION_DEFAULT, label.constData(), password.toUtf8().constData(),
            call.cancellable.get(), &TimedCall::answered, &call);
        GError *error = nullptr;
        secret_password_store_finish(call.wait(), &error);
        return errnoOf(error, noKeyring);
    }

    QString loadPassword(
        PasswordOf kind, const QString &service, const QString &account, bool *isLocked) override
    {
        if (isLocked)
            return findUnlocked(kind, service, account, isLocked);
        const QString password = lookUp(kind, service, account);
        return password.isNull() && unlockWhatHas(kind, service, account) ? lookUp(kind, service, account)
                                                                          : password;
    }

    int mountShare(const QString &url, const QString &user, const QString &password) override
    {
        // Put the name in the address, because some servers don't ask for it.
        QUrl address(url);
        if (!user.isEmpty())
            address.setUserName(user);
        TimedCall call(serverMayAnswer);
        Login login{user.toUtf8(), password.toUtf8()};
        const Owned<GMountOperation> questions(g_mount_operation_new());
        g_signal_connect(questions.get(), "ask-password", G_CALLBACK(giveLogin), &login);
        g_signal_connect(questions.get(), "ask-question", G_CALLBACK(refuse), nullptr);
        const Owned<GFile> share(g_file_new_for_uri(address.toEncoded().constData()));
        g_file_mount_enclosing_volume(share.get(), G_MOUNT_MOUNT_NONE, questions.get(),
            call.cancellable.get(), &TimedCall::answered, &call);
        GError *error = nullptr;
        g_file_mount_enclosing_volume_finish(share.get(), call.wait(), &error);
        return errnoOf(error, EHOSTUNREACH);
    }

private:
    static QString lookUp(PasswordOf kind, const QString &service, const QString &account)
    {
        TimedCall call(peopleMayUnlock);
        secret_password_lookupv(&schemaOf(kind), attributes(kind, service, account).get(),
            call.cancellable.get(), &TimedCall::answered, &call);
        const Owned<gchar, secret_password_free> found(secret_password_lookup_finish(call.wait(), nullptr));
        return found && *found ? QString::fromUtf8(found.get()) : QString();
    }

    // While GNOME's keyring is locked, it can't find passwords by the name of their schema, only by their
    // other attributes.
    static bool unlockWhatHas(PasswordOf kind, const QString &service, const QString &account)
    {
        bool isAny = false;
        search(namelessSchemaOf(kind), attributes(kind, service, account), SECRET_SEARCH_UNLOCK,
            [&](gpointer) { isAny = true; });
        return isAny;
    }

    // A lookup would ask people to unlock the keyring. Searching and reading don't.
    static QString findUnlocked(
        PasswordOf kind, const QString &service, const QString &account, bool *isLocked)
    {
        const Attributes wanted = attributes(kind, service, account);
        *isLocked = false;
        std::optional<QString> found;
        search(schemaOf(kind), wanted, SECRET_SEARCH_ALL, [&](gpointer item) {
            if (!found && !isItemLocked(item))
                found = read(SECRET_RETRIEVABLE(item));
        });
        if (!found) {
            search(namelessSchemaOf(kind), wanted, SECRET_SEARCH_ALL,
                [&](gpointer item) { *isLocked |= isItemLocked(item); });
        }
        return found.value_or(QString());
    }

    static SecretSchema namelessSchemaOf(PasswordOf kind)
    {
        SecretSchema nameless = schemaOf(kind);
        nameless.flags = SECRET_SCHEMA_DONT_MATCH_NAME;
        return nameless;
    }

    // Free the items before `call`, otherwise they leak memory.
    static void search(const SecretSchema &schema, const Attributes &wanted, SecretSearchFlags flags,
        const std::function<void(gpointer item)> &visit)
    {
        TimedCall call(peopleMayUnlock);
        secret_password_searchv(
            &schema, wanted.get(), flags, call.cancellable.get(), &TimedCall::answered, &call);
        const Items found(secret_password_search_finish(call.wait(), nullptr));
        for (const GList *item = found.get(); item; item = item->next)
            visit(item->data);
    }

    static bool isItemLocked(gpointer item)
    {
        return SECRET_IS_ITEM(item) && secret_item_get_locked(SECRET_ITEM(item));
    }

    static QString read(SecretRetrievable *item)
    {
        TimedCall call(peopleMayUnlock);
        secret_retrievable_retrieve_secret(item, call.cancellable.get(), &TimedCall::answered, &call);
        const Owned<SecretValue, secret_value_unref> secret(
            secret_retrievable_retrieve_secret_finish(item, call.wait(), nullptr));
        const gchar *text = secret ? secret_value_get_text(secret.get()) : nullptr;
        return text && *text ? QString::fromUtf8(text) : QString();
    }
};
}

extern "C" Q_DECL_EXPORT GioCalls *callsOfModule()
{
    static Module module;
    return &module;
}
