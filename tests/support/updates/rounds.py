"""Rounds of random tests in which people move and change files between updates, for photomover and paperwork.

In each round, the program catalogs a new disk, and its files get comments, labels and albums. After each update,
every file must still have its own. Each round has its own seed, one more than that of the round before, so SEED
repeats a failed round. After a failure, whatever isn't needed for it is left out, and the steps that are left are
printed."""
import bisect, collections, contextlib, datetime, functools, itertools, json, os, pathlib, random, shutil, signal
import struct, subprocess, sys, time, typing

import computer
from gi.repository import Gio, GLib
from photos.disk import Marks

programs, scratch, seconds, seed = sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])
ZONES = "UTC", "America/New_York", "Asia/Tokyo", "Asia/Kolkata"
SHRINKING = 90  # seconds
REFUSED = -7  # the disk looks like another one or an older copy, so people would be asked first
counts = collections.Counter()


class Fault(typing.NamedTuple):
    text: str
    files: set  # the numbers of those that are concerned


class Calendar:
    """Lets time pass for the program and the dates of files; see calendar.cpp."""
    SIZE = 1 << 16
    START = int(datetime.datetime(2025, 1, 6, tzinfo=datetime.timezone.utc).timestamp()) * 1_000_000_000
    COARSE = 5  # CLOCK_REALTIME_COARSE, which dates files

    def __init__(self, file, environment):
        file.write_bytes(bytes(self.SIZE))
        self.file, self.changes, self.ahead = file.open("r+b", buffering=0), [], self.START - time.time_ns()
        self.advance(0)
        environment |= {"LD_PRELOAD": str(self.library()), "TAVROLIND_CALENDAR": str(file), "ASAN_OPTIONS": ":".join(
            [environment.get("ASAN_OPTIONS", ""), "verify_asan_link_order=0"])}

    @staticmethod
    @functools.cache
    def library():
        library = scratch / "calendar.so"
        subprocess.run(["g++", "-std=c++20", "-O1", "-shared", "-fPIC", "-o", library,
                        pathlib.Path(__file__).with_name("calendar.cpp")], check=True)
        return library

    def advance(self, seconds):
        self.ahead += seconds * 1_000_000_000
        start = time.time_ns() + 1  # since Linux 6.13, some files have exact dates
        self.changes.append((start, self.ahead))
        self.file.write(struct.pack("qq", start, self.ahead))
        while time.clock_gettime_ns(self.COARSE) < start:
            time.sleep(0.001)

    def minute(self, date):
        """Of a file's date, as the program sees it."""
        later = bisect.bisect(self.changes, (date, sys.maxsize))
        return (date + (self.changes[later - 1][1] if later else 0)) // 60_000_000_000


class Round(computer.Computer):
    """A new disk and a new database. Subclasses have a method for each step, or their disk has. The first steps put
    files on the disk, and the next one is "catalog"."""
    number = itertools.count(1)

    def __init__(self, seed, file_system="ext4", environment={}):
        home = scratch / f"round {next(Round.number)}"
        self.seed, self.dice, self.steps, self.zone = seed, random.Random(seed), [], ZONES[0]
        self.disk_path = home / "disk"
        database = home / "database"
        database.mkdir(parents=True)
        volumes = home / "volumes.json"
        volumes.write_text(json.dumps([{"mountPath": "/", "name": "System"}, {
            "mountPath": str(self.disk_path), "name": "Disk", "fileSystem": file_system, "totalBytes": 64_000_000_000,
            "birth": 1_700_000_000, "uuid": "0001-0000", "removable": True, "internal": False}]))
        super().__init__(home, {"dbFolderPath": database},
                         {"TAVROLIND_VOLUMES": str(volumes), "QT_QPA_PLATFORM": "offscreen", **environment})
        self.calendar = Calendar(home / "calendar", self.environment)
        self.bus.signal_subscribe(None, computer.SCRIPTING, "AlertShown", computer.PATH, None, Gio.DBusSignalFlags.NONE,
                                  lambda *_: self.answer())
        self.results = []  # of cataloging
        self.bus.signal_subscribe(None, computer.SCRIPTING, "CatalogingDone", computer.PATH, None,
                                  Gio.DBusSignalFlags.NONE,
                                  lambda *signal: self.results.append(signal[5].unpack()[1]))

    def do(self, name, *values):
        self.steps.append((name, *values))
        return getattr(self if hasattr(type(self), name) else self.disk, name)(*values)

    def repeat(self, steps):
        for step in steps:
            if faults := self.do(*step):
                return faults
        return []

    def close(self):
        super().close()
        shutil.rmtree(self.home, ignore_errors=True)

    # The program

    def start(self):
        self.environment["TZ"] = self.zone
        self.launch(programs, "--unattended")
        self.until(lambda: self.has_started())

    def has_started(self):
        try:
            return self.property("numCatalogs") is not None
        except GLib.Error:
            return False

    def until(self, test):
        end = time.monotonic() + computer.PATIENCE
        while not test():
            if self.program.poll() is not None or time.monotonic() > end:
                sys.exit(f"{self.output.read_text()}\nthe program ended or hangs, with the seed {self.seed}")
            time.sleep(0.005)

    def quit(self):
        self.program.send_signal(signal.SIGTERM)
        self.program.wait(computer.PATIENCE)

    def travel(self, zone):
        """Starts the program again in another time zone."""
        self.quit()
        self.zone = zone
        self.start()
        self.until(lambda: self.property("catalogList"))

    def scan(self, folder, **options):
        """Returns whether this wasn't refused."""
        options = {name: GLib.Variant("b", value) for name, value in options.items()}
        self.results = []
        result = self.call("SimpleCatalog", "(sa{sv})", str(folder), options)
        if not result:
            self.until(self.has_scanned)
            result, = self.results
        if result not in (0, REFUSED):
            sys.exit(f"{self.output.read_text()}\ncataloging failed with {result}, with the seed {self.seed}")
        return not result

    def has_scanned(self):
        GLib.MainContext.default().iteration(False)
        return self.results and not self.property("catalogingInProgress")

    def update_folder(self, catalog, folder):
        """Chooses Update Folder for a folder at the top of the catalog, or for the catalog if there is no name."""
        self.ask_all("SelectCatalogByName", "(s)", [(catalog,)])
        if folder:
            with contextlib.suppress(GLib.Error):  # a new one isn't in the catalog, which stays selected
                self.ask_all("SelectContentItemByName", "(s)", [(folder,)])
        self.ask_all("RunMenuCommand", "(ss)", [("Update Folder", "File")])
        self.ask_all("SelectCatalogByName", "(s)", [(catalog,)])  # waits for its turn

    def answer(self):
        """Presses the first button, which never removes anything."""
        self.bus.call(computer.BUS, computer.PATH, computer.SCRIPTING, "AnswerAlert", GLib.Variant("(i)", (1000,)),
                      None, 0, 1000 * computer.PATIENCE, None, None)

    def ask_all(self, method, kinds, questions):
        """Asks everything at once, which is much faster."""
        results = {}

        def take(_, result, number):
            results[number] = result

        for number, question in enumerate(questions):
            self.bus.call(computer.BUS, computer.PATH, computer.SCRIPTING, method, GLib.Variant(kinds, question), None,
                          0, 1000 * computer.PATIENCE, None, take, number)
        while len(results) < len(questions):
            GLib.MainContext.default().iteration(True)
        answers = (self.bus.call_finish(results[number]).unpack() for number in range(len(questions)))
        return [answer[0] if answer else None for answer in answers]

    def values(self, items, *keys):
        items = list(items)
        answers = iter(self.ask_all("GetValue", "(ss)", [(item, key) for item in items for key in keys]))
        return {item: [next(answers) for _ in keys] for item in items}

    def elements(self, items):
        return self.ask_all("Elements", "(ssuu)", [(item, "subNodes", 0, 1000) for item in items])

    def items(self):
        """The IDs of all files and folders by path."""
        found, sizes, folders, self.twins = {}, {}, self.property("catalogList"), set()
        while folders:
            facts = self.values(itertools.chain(*self.elements(folders)), "POSIXPath", "isFolder", "size")
            # Folders that have become empty keep their files until people agree, but those have no path. Other missing
            # files that the catalog keeps can have the name of a new one, and even its size.
            for item, (path, _, size) in facts.items():
                name = path and os.path.relpath(path, self.disk_path)
                if path and (name not in found or os.path.getsize(path) == size):
                    if sizes.get(name) == size:
                        self.twins.add(name)
                    found[name], sizes[name] = item, size
            folders = [item for item, (_, is_folder, _) in facts.items() if is_folder]
        return found

    # What people say about their files

    def say(self, items, marks):
        """Writes comments, labels and names, and opens album files, as people do who got them from somebody else.
        `marks` has the paths."""
        changes, albums = [], collections.defaultdict(list)
        for path, said in marks.items():
            changes += [(items[path], key, value) for key, value in (
                ("comment", GLib.Variant("s", said.comment)), ("labelIndexNumber", GLib.Variant("i", said.label)),
                ("name", GLib.Variant("s", said.name))) if value.unpack()]
            for album in said.albums:
                albums[album].append(path)
        self.ask_all("SetValue", "(ssv)", changes)
        self.make_albums(albums, items)

    def make_albums(self, albums, items):
        catalogs = {item.rpartition("-")[2]: facts
                    for item, facts in self.values(self.property("catalogList"), "UUID", "name", "POSIXPath").items()}
        inside = sorted({path for paths in albums.values() for path in paths})
        born = self.values([items[path] for path in inside], "creationDate")
        already = self.property("numAlbums")
        for album, paths in albums.items():
            file, references = self.home / f"{album}.album", []
            for path in paths:
                item = items[path]
                _, catalog, number = item.split("-")
                uuid, name, top = catalogs[catalog]
                folder = os.path.dirname(self.disk_path / path)
                start = datetime.datetime(1960, 1, 1)
                age = datetime.datetime.fromisoformat(born[item][0] or start.isoformat()) - start
                references.append(
                    f"<item>\n<uuid>{uuid}</uuid>\n<catName>{name}</catName>\n"
                    f"<itemID>{number}</itemID>\n<iName>{os.path.basename(path)}</iName>\n"
                    f"<iCrRWDate>{int(age.total_seconds()) // 60}</iCrRWDate>\n"
                    f"<iPFolder>{'/' if folder == top else os.path.basename(folder)}</iPFolder>\n</item>\n")
            file.write_text(f"<VextalAlbum>\n{''.join(references)}</VextalAlbum>\n")
            self.ask("org.freedesktop.Application", computer.PATH, "Open", "(asa{sv})", [file.as_uri()], {})
        self.until(lambda: self.property("numAlbums") == already + len(albums))

    def marks(self, items):
        """What the program says about these files and folders, by path."""
        inside = collections.defaultdict(set)
        albums = self.values(self.property("albumList"), "name")
        for (name,), contents in zip(albums.values(), self.elements(albums)):
            for item in contents:
                inside[item].add(int(name))
        said = self.values(items.values(), "comment", "labelIndexNumber", "name")
        return {path: Marks(comment, label, name if name != os.path.basename(path) else "", frozenset(inside[item]))
                for path, item in items.items() for comment, label, name in (said[item],)}


def attempt(kind, number, steps=None):
    one = kind(number)
    try:
        return one.steps, one.repeat(steps) if steps else one.play()
    finally:
        one.close()


def shrink(kind, number, steps, faults):
    """Leaves out as many steps as possible, at first all other files."""
    concerned = [step for step in steps if step[0] != "put" or step[1] in faults[0].files]
    if found := attempt(kind, number, concerned)[1]:
        steps, faults = concerned, found
    size, end = len(steps) // 2, time.monotonic() + SHRINKING
    while size:
        for start in reversed(range(0, len(steps), size)):
            if time.monotonic() > end:
                return steps, faults
            fewer = steps[:start] + steps[start + size:]
            if ("catalog",) not in fewer or fewer[-1][0] != "update":
                continue
            found = attempt(kind, number, fewer)[1]
            if found and found[0].files & faults[0].files:  # otherwise, it's another fault
                steps, faults = fewer, found
        size //= 2
    return steps, faults


def pretend_cores(count):
    """The program starts a helper for each core, which takes longer than reading a small disk."""
    (scratch / "cores").write_text(f"0-{count - 1}\n")
    subprocess.run(["mount", "--bind", scratch / "cores", "/sys/devices/system/cpu/online"], check=True)


def play_rounds(kind):
    pretend_cores(2)
    end = time.monotonic() + seconds
    for number in itertools.count(seed):
        steps, faults = attempt(kind, number)
        counts["rounds"] += 1
        if faults:
            print(*(fault.text for fault in faults), f"with the seed {number}. The steps that matter:", sep="\n",
                  flush=True)
            steps, faults = shrink(kind, number, steps, faults)
            for name, *values in steps:
                print("  ", name, *map(repr, values))
            sys.exit("\n".join(fault.text for fault in faults))
        if time.monotonic() > end:
            break
    print(dict(counts))
