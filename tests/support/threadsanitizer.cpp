// The thread sanitizer can't see inside Qt's libraries, so it doesn't know that handing over a call
// synchronizes threads. These functions replace Qt's and tell the sanitizer.
#ifdef __SANITIZE_THREAD__

#include <QThreadPool>
#include <dlfcn.h>
#include <sanitizer/tsan_interface.h>

namespace {
char finishedCalls; // a thread that waits for any pool synchronizes with all finished calls

template <typename Function>
Function *qtFunction(const char *name)
{
    // RTLD_NEXT looks past the definitions in this file, so that a replacement reaches Qt's
    // function and doesn't call itself.
    return reinterpret_cast<Function *>(::dlsym(RTLD_NEXT, name));
}

// Wraps the slot of a call. The constructor releases the wrapper's address in the calling thread
// and run() acquires it in the receiver's, so that the sanitizer sees the caller's earlier writes
// as finished.
struct HandedOver final : QtPrivate::QSlotObjectBase {
    explicit HandedOver(QSlotObjectBase *slot)
        : QSlotObjectBase(run)
        , slot(slot)
    {
        __tsan_release(this);
    }

    static void run(int which, QSlotObjectBase *base, QObject *receiver, void **arguments, bool *)
    {
        auto *call = static_cast<HandedOver *>(base);
        __tsan_acquire(call);
        if (which == Call) {
            call->slot->call(receiver, arguments);
            __tsan_release(&finishedCalls); // for a thread that waits for this call
        } else if (which == Destroy) {
            // The wrapper took over the caller's reference to the slot, so it gives that up before
            // it deletes itself.
            call->slot->destroyIfLastRef();
            delete call;
        }
    }

    QSlotObjectBase *const slot;
};
}

// Symbols of QMetaObject::invokeMethodImpl, QThreadPool::waitForDone(int) and QThreadPool's
// destructor. The asm labels below give the replacements these names.
#define INVOKE "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv"
#define WAIT "_ZN11QThreadPool11waitForDoneEi"
#define END "_ZN11QThreadPoolD1Ev"

bool invokeInOrder(QObject *object, QtPrivate::QSlotObjectBase *slot, Qt::ConnectionType type, void *result)
    asm(INVOKE);
bool invokeInOrder(QObject *object, QtPrivate::QSlotObjectBase *slot, Qt::ConnectionType type, void *result)
{
    static auto *const invoke = qtFunction<decltype(invokeInOrder)>(INVOKE);
    const bool done = invoke(object, new HandedOver(slot), type, result);
    if (type == Qt::BlockingQueuedConnection)
        __tsan_acquire(&finishedCalls);
    return done;
}

void QThreadPool::start(std::function<void()> call, int priority)
{
    // On the heap, the function has an address that both threads know, for the release here and
    // the acquire in the pool.
    auto *handedOver = new std::function<void()>(std::move(call));
    __tsan_release(handedOver);
    const auto run = [handedOver] {
        __tsan_acquire(handedOver);
        (*handedOver)();
        // Comes before the release, so that a waiting thread is also ordered after the destructors
        // of what the function captured.
        delete handedOver;
        __tsan_release(&finishedCalls);
    };
    // This overload takes a QRunnable and is still Qt's, so the call doesn't recurse.
    start(QRunnable::create(run), priority);
}

bool waitInOrder(QThreadPool *pool, int milliseconds) asm(WAIT);
bool waitInOrder(QThreadPool *pool, int milliseconds)
{
    static auto *const wait = qtFunction<decltype(waitInOrder)>(WAIT);
    const bool done = wait(pool, milliseconds);
    __tsan_acquire(&finishedCalls);
    return done;
}

void endInOrder(QThreadPool *pool) asm(END);
void endInOrder(QThreadPool *pool)
{
    static auto *const end = qtFunction<decltype(endInOrder)>(END);
    end(pool);
    __tsan_acquire(&finishedCalls);
}

#endif
