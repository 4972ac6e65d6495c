/*
 * Finds cameras and works with their files through libgphoto2. The exported function hands out one
 * Module, which loads the list of models once but reads the ports anew for each search and each
 * opening. Opening looks up port and model, and gives the caller an OpenCamera only when the
 * camera could be initialised. Its methods then turn the library's results into errno values, or
 * answer with empty data when something fails. During a download, the library reports progress and
 * asks about cancelling through callbacks that share the state of the OpenCamera.
 */
#include "platform/gphoto/cameracalls.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <gphoto2/gphoto2.h>
#include <unistd.h>
#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/lsan_interface.h>
#endif

using platform::CameraConnection;
using platform::ConnectedCamera;

namespace {
// Makes a release function of the library the deleter of a unique_ptr, which doesn't call it for
// null. The function's result is dropped.
template <typename Thing, auto release>
struct Releaser {
    void operator()(Thing *thing) const { release(thing); }
};
template <typename Thing, auto release>
using Owned = std::unique_ptr<Thing, Releaser<Thing, release>>;

using Names = Owned<CameraList, gp_list_free>;
using Context = Owned<GPContext, gp_context_unref>;
using Ports = Owned<GPPortInfoList, gp_port_info_list_free>;
using Transfer = Owned<CameraFile, gp_file_unref>;

int errnoOf(int result)
{
    // Everything from GP_OK up is success and becomes 0. An error that isn't in this table becomes
    // EIO: GP_ERROR_IO_USB_CLAIM gives EBUSY, but GP_ERROR_CORRUPTED_DATA gives EIO.
    static constexpr std::pair<int, int> errors[] = {
        {GP_ERROR_NO_MEMORY, ENOMEM},
        {GP_ERROR_NOT_SUPPORTED, ENOTSUP},
        {GP_ERROR_TIMEOUT, ETIMEDOUT},
        {GP_ERROR_UNKNOWN_PORT, ENODEV},
        {GP_ERROR_IO_USB_FIND, ENODEV},
        {GP_ERROR_MODEL_NOT_FOUND, ENODEV},
        {GP_ERROR_IO_USB_CLAIM, EBUSY},
        {GP_ERROR_IO_LOCK, EBUSY},
        {GP_ERROR_CAMERA_BUSY, EBUSY},
        {GP_ERROR_DIRECTORY_NOT_FOUND, ENOENT},
        {GP_ERROR_FILE_NOT_FOUND, ENOENT},
        {GP_ERROR_CANCEL, ECANCELED},
        {GP_ERROR_NO_SPACE, ENOSPC},
    };
    if (result >= GP_OK)
        return 0;
    const auto error = std::ranges::find(errors, result, &std::pair<int, int>::first);
    return error == std::end(errors) ? EIO : error->second;
}

Names newNames()
{
    CameraList *list = nullptr;
    gp_list_new(&list);
    return Names(list);
}

// Copies the names, so the result outlives the list. Entries whose name can't be read are left
// out.
QByteArrayList textsOf(const Names &names)
{
    QByteArrayList texts;
    for (int i = 0; i < gp_list_count(names.get()); ++i) {
        const char *text = nullptr;
        if (gp_list_get_name(names.get(), i, &text) == GP_OK)
            texts << text;
    }
    return texts;
}

// Splits "/DCIM/IMG_1.JPG" into folder and name, as the library needs them.
struct Place {
    // In that example the last slash is at 5, so the folder is the first 5 characters and the name
    // starts at 6. For "/IMG_1.JPG" it is at 0, and max() keeps one character, so that the folder
    // is "/" and not empty. The path itself must not be empty, because first(1) needs a character.
    explicit Place(const QByteArray &path)
        : folder(path.first(std::max(qsizetype(1), path.lastIndexOf('/'))))
        , name(path.sliced(path.lastIndexOf('/') + 1))
    {
    }
    const QByteArray folder, name;
};

// The library's drivers don't free all their memory before they are unloaded, and the sanitizer would report
// that as our leak.
#if defined(__SANITIZE_ADDRESS__)
using DriversAreLoaded = __lsan::ScopedDisabler;
#else
// The constructor is written out, so compilers don't warn about variables of this type that
// nothing uses afterwards.
struct DriversAreLoaded {
    DriversAreLoaded() { }
};
#endif

// The context's callbacks hold the address of this object, so it must not move. The const
// unique_ptr in it rules out copies and moves.
class OpenCamera : public CameraConnection {
public:
    // gp_camera_exit() is only due after a successful gp_camera_init(), but the camera must be
    // freed even if a later step of open() failed. The context is a member, so it still exists
    // here.
    ~OpenCamera() override
    {
        if (m_isOpen)
            gp_camera_exit(m_camera, m_context.get());
        if (m_camera)
            gp_camera_free(m_camera); // gp_camera_unref() never frees a camera that couldn't be opened
    }

    // Each step runs only if those before it succeeded, and the first failure is the one returned.
    // Call this once for each object, because it overwrites m_camera.
    int open(const CameraAbilities &model, GPPortInfo port)
    {
        gp_context_set_progress_funcs(m_context.get(), begins, comesOn, ends, this);
        gp_context_set_cancel_func(m_context.get(), wantsCancel, this);
        int result = gp_camera_new(&m_camera);
        // Lives until the end of the function, so that it covers gp_camera_init(), which loads the
        // driver.
        const DriversAreLoaded uncounted;
        if (result == GP_OK)
            result = gp_camera_set_abilities(m_camera, model);
        if (result == GP_OK)
            result = gp_camera_set_port_info(m_camera, port);
        if (result == GP_OK)
            result = gp_camera_init(m_camera, m_context.get());
        m_isOpen = result == GP_OK;
        return errnoOf(result);
    }

    QString serialNumber() override
    {
        CameraWidget *setting = nullptr;
        if (gp_camera_get_single_config(m_camera, "serialnumber", &setting, m_context.get()) != GP_OK)
            return {};
        const Owned<CameraWidget, gp_widget_free> owned(setting);
        CameraWidgetType type;
        const char *text = nullptr;
        // The type must be checked first, because gp_widget_get_value() writes a pointer, a float
        // or an int depending on it. The text belongs to the widget and is copied before `owned`
        // frees it.
        const bool isText = gp_widget_get_type(setting, &type) == GP_OK && type == GP_WIDGET_TEXT
            && gp_widget_get_value(setting, &text) == GP_OK;
        return isText ? QString::fromUtf8(text).trimmed() : QString();
    }

    int list(const QByteArray &folder, QByteArrayList *folders, QByteArrayList *files) override
    {
        const Names folderNames = newNames(), fileNames = newNames();
        // Files are asked for only when the folders could be read. Both results are filled in even
        // after an error, so the caller must go by the returned value.
        int result = gp_camera_folder_list_folders(m_camera, folder, folderNames.get(), m_context.get());
        if (result >= GP_OK)
            result = gp_camera_folder_list_files(m_camera, folder, fileNames.get(), m_context.get());
        *folders = textsOf(folderNames);
        *files = textsOf(fileNames);
        return errnoOf(result);
    }

    int describe(const QByteArray &path, File *file) override
    {
        const Place place(path);
        CameraFileInfo info = {};
        const int result =
            gp_camera_file_get_info(m_camera, place.folder, place.name, &info, m_context.get());
        if (result < GP_OK)
            return errnoOf(result);
        // The library sets a bit for each value that it really has. Without the bit the value
        // becomes 0, so 0 can also mean unknown.
        const auto has = [&](int field) { return (info.file.fields & field) != 0; };
        file->size = has(GP_FILE_INFO_SIZE) ? info.file.size : 0;
        file->modified = has(GP_FILE_INFO_MTIME) ? info.file.mtime : 0;
        return 0;
    }

    QByteArray thumbnail(const QByteArray &path) override { return part(path, GP_FILE_TYPE_PREVIEW); }

    // Some cameras put the JPEG marker before the data.
    QByteArray exif(const QByteArray &path) override
    {
        const QByteArray found = part(path, GP_FILE_TYPE_EXIF);
        constexpr qsizetype marker = 4;
        // Looks at no more than 8 bytes, so "Exif" may start at 0 to 4, and a later match inside
        // the data doesn't count. After a JPEG marker and its length it starts at 4, and those 4
        // bytes are dropped. min() keeps first() within shorter data.
        const qsizetype start = found.first(std::min(found.size(), marker + 4)).indexOf("Exif");
        return start < 0 ? QByteArray() : found.sliced(start);
    }

    int download(const QByteArray &path, int target, const std::function<bool(double)> &goesOn) override
    {
        // With a copy, `target` stays open for the caller when the transfer is released. Both
        // share one file offset.
        const int own = ::fcntl(target, F_DUPFD_CLOEXEC, 0); // the library closes this copy
        CameraFile *file = nullptr;
        if (own < 0)
            return errno;
        // The library takes the copy over only when this succeeds, so after a failure it has to be
        // closed here.
        if (gp_file_new_from_fd(&file, own) != GP_OK) {
            ::close(own);
            return ENOMEM;
        }
        const Transfer transfer(file);
        const Place place(path);
        // Points to the caller's function, which may be gone after this call. That's why it is
        // null again before returning.
        m_goesOn = &goesOn;
        m_isCancelled = false;
        const int result = gp_camera_file_get(
            m_camera, place.folder, place.name, GP_FILE_TYPE_NORMAL, file, m_context.get());
        m_goesOn = nullptr;
        // The flag goes first: when the caller has stopped the download, the answer is ECANCELED
        // whatever the driver made of it, even if the file had arrived completely.
        return m_isCancelled ? ECANCELED : errnoOf(result);
    }

    int remove(const QByteArray &path) override
    {
        const Place place(path);
        return errnoOf(gp_camera_file_delete(m_camera, place.folder, place.name, m_context.get()));
    }

private:
    // The data belongs to `file`, so it is copied before `transfer` releases that. A failure and
    // an empty part both give an empty answer.
    QByteArray part(const QByteArray &path, CameraFileType which)
    {
        CameraFile *file = nullptr;
        if (gp_file_new(&file) != GP_OK)
            return {};
        const Transfer transfer(file);
        const Place place(path);
        const char *data = nullptr;
        unsigned long size = 0;
        const bool isThere =
            gp_camera_file_get(m_camera, place.folder, place.name, which, file, m_context.get()) == GP_OK
            && gp_file_get_data_and_size(file, &data, &size) == GP_OK;
        return isThere ? QByteArray(data, qsizetype(size)) : QByteArray();
    }

    // The library hands the returned number to the other two callbacks. They ignore it, so it can
    // be the same each time.
    static unsigned int begins(GPContext *, float target, const char *, void *data)
    {
        static_cast<OpenCamera *>(data)->m_target = target;
        return 1;
    }
    static void comesOn(GPContext *, unsigned int, float current, void *data)
    {
        auto *const self = static_cast<OpenCamera *>(data);
        // With a target of 200, a current value of 50 reports 0.25, and anything above 200 reports
        // 1. Without a target it reports 0 instead of dividing by it. A refusal is only noted
        // here; the transfer ends when the library asks wantsCancel().
        if (self->m_goesOn
            && !(*self->m_goesOn)(self->m_target > 0 ? std::clamp(current / self->m_target, 0.f, 1.f) : 0))
            self->m_isCancelled = true;
    }
    static void ends(GPContext *, unsigned int, void *) { }
    static GPContextFeedback wantsCancel(GPContext *, void *data)
    {
        return static_cast<OpenCamera *>(data)->m_isCancelled ? GP_CONTEXT_FEEDBACK_CANCEL
                                                              : GP_CONTEXT_FEEDBACK_OK;
    }

    const Context m_context{gp_context_new()};
    ::Camera *m_camera = nullptr;
    bool m_isOpen = false;
    const std::function<bool(double)> *m_goesOn = nullptr;
    float m_target = 0;
    bool m_isCancelled = false;
};

// A list shows the ports of the moment it was loaded, so one that was kept would miss cameras
// plugged in later.
Ports portsNow()
{
    const DriversAreLoaded uncounted;
    GPPortInfoList *ports = nullptr;
    gp_port_info_list_new(&ports);
    gp_port_info_list_load(ports);
    return Ports(ports);
}

class Module : public CameraCalls {
public:
    Module()
    {
        const DriversAreLoaded uncounted;
        gp_abilities_list_new(&m_models);
        gp_abilities_list_load(m_models, m_context.get()); // this takes the longest
    }

    QList<ConnectedCamera> connected() override
    {
        const Ports ports = portsNow();
        const Names found = newNames();
        gp_abilities_list_detect(m_models, ports.get(), found.get(), m_context.get());
        QList<ConnectedCamera> cameras;
        for (int i = 0; i < gp_list_count(found.get()); ++i) {
            const char *model = nullptr, *port = nullptr;
            gp_list_get_name(found.get(), i, &model);
            gp_list_get_value(found.get(), i, &port);
            // Mounted cards and disks can also be detected as cameras, with a port such as
            // "disk:/media/card". They are left out.
            if (!QByteArrayView(port).startsWith("disk:"))
                cameras << ConnectedCamera{QString::fromUtf8(model), port};
        }
        return cameras;
    }

    int open(const ConnectedCamera &camera, std::unique_ptr<CameraConnection> *opened) override
    {
        // `port` comes from this list, so the list must live until made->open() is done with it.
        const Ports ports = portsNow();
        GPPortInfo port = {};
        CameraAbilities model = {};
        // The camera may have been unplugged since it was found, so its port and model are looked
        // up again. Negative numbers mean not found.
        const int portNumber = gp_port_info_list_lookup_path(ports.get(), camera.port);
        const int modelNumber = gp_abilities_list_lookup_model(m_models, camera.model.toUtf8());
        if (portNumber < GP_OK || modelNumber < GP_OK
            || gp_port_info_list_get_info(ports.get(), portNumber, &port) != GP_OK
            || gp_abilities_list_get_abilities(m_models, modelNumber, &model) != GP_OK)
            return ENODEV;
        auto made = std::make_unique<OpenCamera>();
        const int error = made->open(model, port);
        // After an error `opened` stays untouched, and the destructor of `made` frees what had
        // been set up.
        if (!error)
            *opened = std::move(made);
        return error;
    }

private:
    const Context m_context{gp_context_new()};
    CameraAbilitiesList *m_models = nullptr;
};
}

// Loaders find this function by its name, which extern "C" keeps unmangled. The first call makes
// the module, and later calls return the same one.
extern "C" Q_DECL_EXPORT CameraCalls *callsOfModule()
{
    // Never deleted, because cameras may still be open when the program quits.
    static auto *const module = new Module;
    return module;
}
