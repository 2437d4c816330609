// Before anything of Qt, which takes the word "signals" for itself.
#undef signals
#include <gio/gdesktopappinfo.h>

#include "platform/system/Programs.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include "platform/desktop/FrontWindow.h"
#include "platform/system/Folders.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform::programs {

namespace {

// Packagers' ids for programs that are known by their maker's.
constexpr std::pair<const char*, const char*> kOtherIds[] = {
    { "obsidian", "md.obsidian" },
    { "md.obsidian.Obsidian", "md.obsidian" },
    { "obsidian_obsidian", "md.obsidian" },
};

template <typename Value, auto release> struct Release {
    // A null pointer is never released, so what a GIO call gives can be wrapped before it is
    // checked. The release function is part of the type.
    void operator()(Value* value) const { release(value); }
};
template <typename Value, auto release = g_object_unref> using Owned = std::unique_ptr<Value, Release<Value, release>>;
using Entry = Owned<GDesktopAppInfo>;
using Texts = Owned<char*, g_strfreev>;

Entry entryAt(const QString& file)
{
    return Entry(g_desktop_app_info_new_from_filename(QFile::encodeName(file).constData()));
}

// Applied both to the ids of entries and to those asked for, so that the two meet: `obsidian` and
// `md.obsidian.Obsidian` both become `md.obsidian`. The match respects case, and an id outside the
// table comes back as it is.
QString knownId(const QString& id)
{
    for (const auto& [other, known] : kOtherIds)
        if (id == other)
            return known;
    return id;
}

// Folders that hold many programs, with links resolved.
const QStringList& sharedFolders()
{
    // Built once and never freed, so it stays usable for threads that still run while the program
    // ends. A later change of PATH goes unnoticed.
    static const QStringList& folders = *[] {
        auto* shared = new QStringList { "/usr/lib", "/usr/libexec", "/usr/share", "/opt", homeFolder() };
        *shared += qEnvironmentVariable("PATH").split(':', Qt::SkipEmptyParts);
        *shared += { "/usr/bin", "/usr/sbin", "/usr/local/bin" };     // whatever this process's own path lacks
        // Executables are compared with links resolved, so these must be too: where /bin is a link
        // to /usr/bin, both become /usr/bin. A folder that does not exist becomes an empty string.
        for (QString& folder : *shared)
            folder = QFileInfo(folder).canonicalFilePath();
        return shared;
    }();
    return folders;
}

// "python3 notes.py" and "flatpak run …" start something else than the program that they name.
QString ownExecutable(GAppInfo* info)
{
    char** parsed = nullptr;
    const char* commandLine = g_app_info_get_commandline(info);
    if (!commandLine || !g_shell_parse_argv(commandLine, nullptr, &parsed, nullptr))
        return {};
    const Texts words(parsed);
    // A successful parse holds at least one word, so the loop may start behind it. Options and
    // placeholders pass; any other word is taken for what a launcher runs. `gedit --new-window %U`
    // gives the path of gedit, `env FOO=1 gedit` gives nothing.
    for (char** word = parsed + 1; *word; ++word)
        if (**word != '-' && **word != '%')
            return {};
    return QFileInfo(QStandardPaths::findExecutable(QFile::decodeName(*parsed))).canonicalFilePath();
}

Program describe(GDesktopAppInfo* entry)
{
    GAppInfo* info = G_APP_INFO(entry);
    Program program { .id = QString::fromUtf8(g_app_info_get_id(info)),
        .file = QFile::decodeName(g_desktop_app_info_get_filename(entry)),
        .name = QString::fromUtf8(g_app_info_get_name(info)),
        .windowClass = QString::fromUtf8(g_desktop_app_info_get_startup_wm_class(entry)),
        .executable = ownExecutable(info) };
    // Without an id the file's name serves. Only the last suffix is cut off:
    // `org.gnome.TextEditor.desktop` becomes `org.gnome.TextEditor`.
    program.id = knownId(QFileInfo(program.id.isEmpty() ? program.file : program.id).completeBaseName());
    // `/opt/suite/bin/writer` gives `/opt/suite/bin`. An empty executable gives an empty folder,
    // which stays empty whatever the list holds.
    const QString folder = program.executable.section('/', 0, -2);
    // With a shared folder kept here, `around` would take everything in /usr/bin for a part of
    // this program.
    if (!sharedFolders().contains(folder))
        program.folder = folder;
    return program;
}

// The installed programs. GIO reports changes through a main context. This one is turned only when somebody asks for
// the list, on the thread that asks.
class Installed {
public:
    // The monitor reports to the context that is the thread's default when it is fetched, so the
    // push must come before that and the pop after. The handler keeps a bare pointer to this
    // object, which therefore must not die; `all` never deletes it.
    Installed()
    {
        g_main_context_push_thread_default(m_context);
        // Runs inside the loop in `list`, where `m_mutex` is already held, so it must not lock it
        // again.
        const auto changed = +[](GAppInfoMonitor*, gpointer self) { static_cast<Installed*>(self)->m_list.reset(); };
        g_signal_connect(g_app_info_monitor_get(), "changed", G_CALLBACK(changed), this);
        g_main_context_pop_thread_default(m_context);
    }

    std::vector<Program> list()
    {
        const std::lock_guard lock(m_mutex);
        // Delivers the waiting reports without blocking. A change drops the list, which is then
        // read anew below. The lock also keeps two threads from turning the context at once.
        while (g_main_context_iteration(m_context, false)) { }
        if (!m_list)
            m_list = read();
        // Copied while the lock is held, so a later reset does not touch the caller's list.
        return *m_list;
    }

private:
    static std::vector<Program> read()
    {
        std::vector<Program> programs;
        GList* entries = g_app_info_get_all();
        for (GList* link = entries; link; link = link->next)
            programs.push_back(describe(G_DESKTOP_APP_INFO(link->data)));
        g_list_free_full(entries, g_object_unref);
        // GIO promises no order. Sorted by file, a search finds the same program each time when
        // two entries share an id or a class.
        std::ranges::sort(programs, {}, &Program::file);
        return programs;
    }

    GMainContext* const m_context = g_main_context_new();
    std::mutex m_mutex;
    std::optional<std::vector<Program>> m_list;
};

// Compares without regard to case. An empty `wanted` finds nothing; otherwise it would match the
// first program whose field is empty, such as one that announces no window class.
std::optional<Program> find(const std::vector<Program>& programs, QString Program::*field, const QString& wanted)
{
    const auto found = std::ranges::find_if(
        programs, [&](const Program& program) { return (program.*field).compare(wanted, Qt::CaseInsensitive) == 0; });
    return wanted.isEmpty() || found == programs.end() ? std::nullopt : std::optional(*found);
}

std::optional<QString> start(const QString& file, const std::optional<QString>& url, bool activates)
{
    const Entry entry = entryAt(file);
    if (!entry)
        return "the program is not installed";
    GAppInfo* info = G_APP_INFO(entry.get());
    // A program that is activated over D-Bus receives URLs in a message, so its command line need
    // not have a place for them.
    if (url && !g_app_info_supports_uris(info) && !g_desktop_app_info_get_boolean(entry.get(), "DBusActivatable"))
        return "the program takes no URLs";

    const Owned<GAppLaunchContext> context(g_app_launch_context_new());
    if (!activates)     // window managers do not give the keyboard to what was started at the time 0
        g_app_launch_context_setenv(context.get(), "DESKTOP_STARTUP_ID", "quorvane_TIME0");
    QByteArray text = url.value_or(QString()).toUtf8();
    // A list of one element on the stack. It points into `text`, which must live until the launch
    // returns.
    GList urls { text.data(), nullptr, nullptr };
    GError* error = nullptr;
    if (g_app_info_launch_uris(info, url ? &urls : nullptr, context.get(), &error))
        return std::nullopt;
    // The error lives until the end of this expression, long enough for its message to be copied.
    return QString::fromUtf8(Owned<GError, g_error_free>(error)->message);
}

void startInBackground(const QString& file, const std::optional<QString>& url, bool activates, Started done)
{
    inBackground([=, done = std::move(done)]() mutable {
        // `start` runs while the inner callback is being made, still in the background; only
        // `done` is called on the main thread.
        onMain([failure = start(file, url, activates), done = std::move(done)] { done(failure); });
    });
}

}

std::vector<Program> all()
{
    static Installed& installed = *new Installed;
    return installed.list();
}

std::optional<Program> withId(const QString& id)
{
    const std::vector<Program> programs = all();
    const auto found = std::ranges::find(programs, knownId(id), &Program::id);
    return found == programs.end() ? std::nullopt : std::optional(*found);
}

std::optional<Program> at(const QString& file)
{
    const std::vector<Program> programs = all();
    if (const auto found = std::ranges::find(programs, file, &Program::file); found != programs.end())
        return *found;
    // A file that the list lacks, for example in a folder that GIO does not search, is read
    // straight from disk.
    const Entry entry = entryAt(file);
    return entry ? std::optional(describe(entry.get())) : std::nullopt;
}

std::optional<Program> ofWindow(const FrontWindow& window)
{
    const std::vector<Program> programs = all();
    // The first clue that finds a program wins. For a window without an application id and with
    // the class `obsidian`, the first is empty and finds nothing, the second looks for an entry
    // that announces this class, and the third for the id `md.obsidian`.
    const std::pair<QString Program::*, QString> clues[] = {
        { &Program::id, knownId(window.applicationId) },
        { &Program::windowClass, window.windowClass },
        { &Program::id, knownId(window.windowClass) },
        { &Program::executable, executablePath(window.process).value_or(QString()) },
    };
    for (const auto& [field, wanted] : clues)
        if (const auto found = find(programs, field, wanted))
            return found;
    return std::nullopt;
}

QString idOf(const FrontWindow& window)
{
    const std::optional<Program> program = ofWindow(window);
    return program ? program->id : window.windowClass;
}

std::vector<Program> around(const QString& executable, const std::vector<Program>& among)
{
    // The added slash keeps `/opt/suite2/tool` out of the folder `/opt/suite`. `executable` must
    // come with links resolved, as the entries' own paths do, or neither test matches.
    std::vector<Program> found;
    std::ranges::copy_if(among, std::back_inserter(found), [&](const Program& program) {
        return (!executable.isEmpty() && program.executable == executable)
            || (!program.folder.isEmpty() && executable.startsWith(program.folder + '/'));
    });
    // An exact executable goes first, then the longer folder. For `/opt/suite/writer/helper`, the
    // folder `/opt/suite/writer` (17 characters) precedes `/opt/suite` (10). Equal ones keep their
    // order in `among`.
    std::ranges::stable_sort(found, std::greater(),
        [&](const Program& program) { return std::pair(program.executable == executable, program.folder.size()); });
    return found;
}

std::optional<Program> handler(const QString& url)
{
    const Owned<char, g_free> scheme(g_uri_parse_scheme(url.toUtf8().constData()));
    // Text without a scheme, such as `notes.txt`, leaves `scheme` null and so finds no program.
    const Owned<GAppInfo> info(scheme ? g_app_info_get_default_for_uri_scheme(scheme.get()) : nullptr);
    return info ? std::optional(describe(G_DESKTOP_APP_INFO(info.get()))) : std::nullopt;
}

std::optional<std::map<QString, QString>> group(const QByteArray& entry, const QString& name)
{
    const Owned<GKeyFile, g_key_file_unref> file(g_key_file_new());
    const QByteArray groupName = name.toUtf8();
    if (!g_key_file_load_from_data(file.get(), entry.constData(), size_t(entry.size()), G_KEY_FILE_NONE, nullptr))
        return std::nullopt;
    // Null for a missing group. A group without keys gives an empty list instead, and so an empty
    // map.
    const Texts keys(g_key_file_get_keys(file.get(), groupName.constData(), nullptr, nullptr));
    if (!keys)
        return std::nullopt;
    std::map<QString, QString> values;
    for (char** key = keys.get(); *key; ++key) {
        const Owned<char, g_free> value(g_key_file_get_value(file.get(), groupName.constData(), *key, nullptr));
        values[QString::fromUtf8(*key)] = QString::fromUtf8(value.get()).trimmed();
    }
    return values;
}

QIcon icon(const QString& file)
{
    const Entry entry = entryAt(file);
    const Owned<char, g_free> named(entry ? g_desktop_app_info_get_string(entry.get(), "Icon") : nullptr);
    const QString name = QString::fromUtf8(named.get());
    if (name.isEmpty())
        return {};
    // A path is not looked up by name: when its file is gone, the icon is null and the places
    // below are not tried.
    if (QDir::isAbsolutePath(name))
        return QFile::exists(name) ? QIcon(name) : QIcon();
    if (QIcon::hasThemeIcon(name))
        return QIcon::fromTheme(name);

    // Qt knows no theme on some desktops. These are the places that every desktop looks in last.
    for (const char* place : { "icons/hicolor/scalable/apps/%1.svg", "icons/hicolor/256x256/apps/%1.png",
             "icons/hicolor/512x512/apps/%1.png", "icons/hicolor/128x128/apps/%1.png",
             "icons/hicolor/48x48/apps/%1.png", "pixmaps/%1.svg", "pixmaps/%1.png", "pixmaps/%1.xpm" })
        if (const QString path = QStandardPaths::locate(QStandardPaths::GenericDataLocation, QString(place).arg(name));
            !path.isEmpty())
            return QIcon(path);
    return {};
}

void open(const QString& url, const QString& file, bool activates, Started done)
{
    startInBackground(file, url, activates, std::move(done));
}

void launch(const QString& file, Started done)
{
    startInBackground(file, std::nullopt, true, std::move(done));
}

}
