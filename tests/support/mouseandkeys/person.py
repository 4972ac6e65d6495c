"""A person who uses the program with mouse and keyboard. Test cases subclass Person; each gets a new home folder."""
import contextlib, json, os, pathlib, re, shutil, signal, subprocess, tempfile, time, unittest

from gi.repository import Gio, GLib

BUS, PATH = "de.kestrovel.tavrolind", "/de/kestrovel/tavrolind"
ACTIVE, FOCUSED, SHOWING = 1, 12, 25  # accessibility states


class Person(unittest.TestCase):
    settings = {}  # added to those of quiet.ini

    def setUp(self):
        self.home = pathlib.Path(tempfile.mkdtemp(dir=os.environ["HOME"]))
        self.disk = self.home / "volumes/Disk"  # a volume that can be unmounted
        self.disk.mkdir(parents=True)
        self.database = self.home / "database"
        self.database.mkdir()
        file = self.home / "config/Tavrolind/Tavrolind.ini"
        file.parent.mkdir(parents=True)
        quiet = pathlib.Path(__file__).parents[1] / "quiet.ini"
        lines = [line for line in quiet.read_text().splitlines() if line.split("=")[0] not in self.settings]
        settings = {"dbFolderPath": self.database, "mainWindowMapState": "false", **self.settings}
        file.write_text("\n".join(lines + [f"{key}={value}" for key, value in settings.items()]) + "\n")
        opener = self.home / "bin/xdg-open"
        opener.parent.mkdir()
        opener.write_text(f"#!/bin/sh\necho \"$@\" >>'{self.home}/opened.txt'\n")
        opener.chmod(0o755)
        self.session = Gio.bus_get_sync(Gio.BusType.SESSION)
        self.mount()
        self.start()

    # The program and its disk

    def start(self):
        folders = {f"XDG_{kind}_HOME": str(self.home / kind.lower()) for kind in ("DATA", "CONFIG", "CACHE", "STATE")}
        environment = {**os.environ, **folders, "HOME": str(self.home), "PATH": f"{self.home}/bin:{os.environ['PATH']}",
                       "TAVROLIND_VOLUMES": str(self.home / "volumes.json")}
        self.program = subprocess.Popen([os.environ["programs"] + "/tavrolind"], env=environment)
        self.addCleanup(self.kill)
        self.main_window = self.until("the program's window opens", self.front_window)

    def kill(self):
        """Simulates a crash or power failure."""
        self.program.kill()
        self.program.wait()

    @contextlib.contextmanager
    def busy(self):
        """The program does nothing meanwhile, as if it were waiting for a disk. It gets its input afterward."""
        self.program.send_signal(signal.SIGSTOP)
        try:
            yield
        finally:
            self.program.send_signal(signal.SIGCONT)

    def write_slowly(self, seconds):
        slow = self.home / "bin/exiftool"
        slow.write_text(f'#!/bin/sh\nwhile read -r line; do case $line in -execute*) sleep {seconds};; esac; echo "$line"; '
                        f'done | {shutil.which("exiftool")} "$@"\n')
        slow.chmod(0o755)
        self.kill()
        self.start()

    def mount(self):
        if (away := self.home / "unmounted").exists():
            away.rename(self.disk)
        self._tell_volumes({"mountPath": str(self.disk), "name": "Disk", "ejectable": True, "internal": False})

    def unmount(self):
        self.disk.rename(self.home / "unmounted")
        self._tell_volumes()

    def _tell_volumes(self, *disks):
        facts = {"fileSystem": "ext4", "totalBytes": 64_000_000_000, "birth": 1_700_000_000}
        new = self.home / "volumes.new"
        new.write_text(json.dumps([disk | facts for disk in ({"mountPath": "/", "name": "System"}, *disks)]))
        new.rename(self.home / "volumes.json")

    def call(self, method, kinds="()", *values):
        """Calls a method described in docs/scripting.md."""
        answer = self.session.call_sync(BUS, PATH, f"{BUS}.Scripting", method, GLib.Variant(kinds, values), None,
                                        Gio.DBusCallFlags.NONE, 60_000, None).unpack()
        return answer[0] if answer else None

    def property(self, name):
        return self.session.call_sync(BUS, PATH, "org.freedesktop.DBus.Properties", "Get",
                                      GLib.Variant("(ss)", (f"{BUS}.Scripting", name)), None, 0, 60_000, None).unpack()[0]

    def photo(self, path, size="640x480"):
        path.parent.mkdir(parents=True, exist_ok=True)
        subprocess.run(["convert", "-size", size, "gradient:", path], check=True)

    def opened(self):
        """The files and links that the program has opened in other programs."""
        file = self.home / "opened.txt"
        return file.read_text() if file.exists() else ""

    def value(self, name, key):
        """A property of a cataloged file. The keys are described in docs/scripting.md."""
        for catalog in self.property("catalogList"):
            for item in self.call("Elements", "(ssuu)", catalog, "allFiles", 0, 1000):
                if self.call("GetValue", "(ss)", item, "name") == name:
                    return self.call("GetValue", "(ss)", item, key)

    def catalog(self, path, update=False):
        """Catalogs a folder or volume, and waits until it is done."""
        self.assertEqual(self.call("SimpleCatalog", "(sa{sv})", str(path), {"update": GLib.Variant("b", update)}), 0)
        self.until("the catalog is made", lambda: not self.property("catalogingInProgress"))

    def tag(self, tag, name):
        return subprocess.run(["exiftool", "-s3", f"-XMP:{tag}", self.disk / name], capture_output=True).stdout.strip()

    def rating(self, name):
        return self.tag("Rating", name)

    # Eyes

    def until(self, what, test, seconds=60):
        """Waits until the result is true, and returns it."""
        end = time.monotonic() + seconds
        while not (answer := test()):
            if self.program.poll() is not None:
                self.fail(f"the program ended with {self.program.returncode} before {what}")
            if time.monotonic() > end:
                self.fail(f"in vain: {what}. {self.front_window()!r} is in front and shows {self.texts()}")
            time.sleep(0.05)
        return answer

    def windows(self):
        return {window.name: window for window in screen_reader().windows()}

    def front_window(self):
        """The title of the active window."""
        return next((name for name, window in self.windows().items() if window.has(ACTIVE)), None)

    def await_window(self, title):
        """Waits until the window is active."""
        self.until(f"'{title}' is in front", lambda: self.front_window() == title)

    def program_in_front(self):
        """The title of the active window, which may belong to another program."""
        name = subprocess.run(["xdotool", "getactivewindow", "getwindowname"], capture_output=True, text=True)
        return name.stdout.strip()

    def parts(self):
        """The visible parts of the active window."""
        front = self.windows().get(self.front_window())
        return front.visible_parts() if front else []

    def texts(self):
        return sorted({part.name for part in self.parts() if part.name})

    def find(self, name, role=None):
        """The first part whose whole name matches the pattern."""
        return next((part for part in self.parts() if re.fullmatch(name, part.name) and role in (None, part.role)), None)

    def see(self, name, role=None):
        return self.until(f"{name} is seen", lambda: self.find(name, role))

    # Hands

    def open_another_program(self):
        """Opens a window with the title "Another program" and returns to ours."""
        viewer = subprocess.Popen(["display", "-title", "Another program", "-size", "300x200", "xc:gray"])
        self.addCleanup(viewer.wait)
        self.addCleanup(viewer.kill)
        self.until("the other program is in front", lambda: self.program_in_front() == "Another program")
        self.go_to(self.main_window)
        self.await_window(self.main_window)

    def go_to(self, title):
        """Activates a window, as people do in the list of windows."""
        xdotool("search", "--name", f"^{re.escape(title)}$", "windowactivate")

    def press(self, *names, role=None, button=1, times=1):
        """Clicks the controls with these accessible names one after another, and waits for each to appear. Text fields
        have the role "text"; their labels have the same name."""
        for name in names:
            place = None
            while place != (place := self.see(name, role).middle()):  # it may still be moving
                time.sleep(0.05)
            xdotool("mousemove", *place, "click", "--repeat", times, "--delay", 50, button)

    def keys(self, *keys):
        """Presses keys, such as Return, Escape, ctrl+a or 3."""
        self.until("a window gets the keys", self.front_window)
        for key in keys:
            xdotool("key", "--clearmodifiers", key)

    def type(self, text):
        self.until("a window gets the keys", self.front_window)
        xdotool("type", "--delay", 20, text)


def xdotool(*words):
    subprocess.run(["xdotool", *map(str, words)], check=True, stdout=subprocess.DEVNULL)


class ScreenReader:
    """Reads what programs tell screen readers."""

    def __init__(self):
        session = Gio.bus_get_sync(Gio.BusType.SESSION)
        address, = session.call_sync("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", None, None, 0, -1,
                                     None).unpack()
        flags = Gio.DBusConnectionFlags.AUTHENTICATION_CLIENT | Gio.DBusConnectionFlags.MESSAGE_BUS_CONNECTION
        self.bus = Gio.DBusConnection.new_for_address_sync(address, flags, None, None)

    def windows(self):
        root = Part(self, "org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root")
        return [window for program in root.children() for window in program.children() if window.has(SHOWING)]


def screen_reader():
    if not hasattr(screen_reader, "only"):
        screen_reader.only = ScreenReader()
    return screen_reader.only


class Part:
    """A window, button, field, row ... It can disappear at any time, and then has no name, state or children."""

    def __init__(self, reader, service, path):
        self.reader, self.service, self.path = reader, service, path

    def ask(self, interface, method, arguments=None):
        try:
            return self.reader.bus.call_sync(self.service, self.path, interface, method, arguments, None, 0, 20_000,
                                             None).unpack()[0]
        except GLib.Error:
            return None

    @property
    def name(self):
        return self.ask("org.freedesktop.DBus.Properties", "Get",
                        GLib.Variant("(ss)", ("org.a11y.atspi.Accessible", "Name"))) or ""

    @property
    def role(self):
        return self.ask("org.a11y.atspi.Accessible", "GetRoleName")

    @property
    def text(self):
        """What people have typed there."""
        return self.ask("org.a11y.atspi.Text", "GetText", GLib.Variant("(ii)", (0, -1)))

    def children(self):
        return [Part(self.reader, *child) for child in self.ask("org.a11y.atspi.Accessible", "GetChildren") or []]

    def has(self, state):
        low, _ = self.ask("org.a11y.atspi.Accessible", "GetState") or (0, 0)
        return bool(low >> state & 1)

    def middle(self):
        x, y, width, height = self.ask("org.a11y.atspi.Component", "GetExtents", GLib.Variant("(u)", (0,))) or (0, 0, 0, 0)
        return x + width // 2, y + height // 2

    def visible_parts(self):
        for child in self.children():
            if child.has(SHOWING):
                yield child
                yield from child.visible_parts()
