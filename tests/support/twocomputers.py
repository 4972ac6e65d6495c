"""twocomputers.py PROGRAMS SCRATCH SECONDS SEED: two computers share a database folder, for tests/randomuse.

Each computer is a real program with its own home, message bus and disks. Scripts comment on files while disks
are cataloged, updated, mirrored and carried from one computer to the other, and while the share with the database
goes away or hangs. At the end, a third computer reads the catalogs: every comment must be there or in a log, no
catalog may contain files from two disks, and no serial number may be used twice."""
import itertools, json, pathlib, random, re, signal, subprocess, sys, threading, time

import computer
from gi.repository import GLib
from shares.localshare import LocalShare

programs, scratch, seconds, seed = sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])
server = scratch / "server"  # mounted by both computers
most_disks = 24
changes_unsaved = 3  # the exit status if, for example, the other computer lost the share while it was saving
world = threading.Lock()  # locked while disks are created or moved


class Trouble(Exception):
    pass


class PeopleQuit(Trouble):
    """A random key press chose Quit in "The folder with your catalogs was not found" while the share was offline."""
    status = 253


class Disk:
    """A disk whose file names contain its number. After mirroring, it also has files with the original's number."""
    disks = []

    def __init__(self, original=None):
        self.number = len(Disk.disks) + 1
        self.path = scratch / f"disks/{self.number}"
        self.name = original.name if original else f"Disk {self.number}"  # a mirror keeps the label
        self.user = None
        if original:
            subprocess.run(["cp", "-a", original.path, self.path], check=True)
            for file in sorted(self.path.rglob("*.txt"))[::3]:
                file.unlink()
            for file in self.path.rglob("only *"):
                file.unlink()
        for number in range(30):
            self.write(f"folder {number % 4}/{self.number} text {number}.txt")
        self.write(f"only on {self.number}.txt")
        Disk.disks.append(self)

    def write(self, name):
        file = self.path / name
        file.parent.mkdir(parents=True, exist_ok=True)
        file.write_text(f"{name}\n" * 20)


class Computer(computer.Computer):
    all = []

    def __init__(self, name):
        home = scratch / f"computer {name}"
        settings = {"dbFolderPath": home / "share/Database", "noDeviceIDFile": "false", "CoreSyncOn": "true"}
        super().__init__(home, settings, {"TAVROLIND_VOLUMES": str(home / "volumes.json")})
        self.name = name
        self.dice = random.Random(f"{seed} {name}")
        self.share, self.disks = self.home / "share", []
        self.edits, self.seen, self.stale = {}, {}, set()  # comments; files with their catalog's name; files
        self.words, self.unsure = 0, set()  # comments that may be on the wrong file
        self.latest, self.given_up = {}, set()  # comments with their catalog's name; discarded comments
        self.share.mkdir(parents=True)
        Computer.all.append(self)
        self.tell_volumes()

    # The program

    def start(self):
        self.launch(programs)
        self.wait_for("numCatalogs", lambda count: count is not None)
        time.sleep(3)

    def quit(self):
        self.program.send_signal(signal.SIGTERM)
        code = self.program.wait(180)
        if code == changes_unsaved:
            self.give_up_unsaved()
        elif code:
            raise Trouble(f"computer {self.name} ended with {code}")

    def ask(self, interface, path, method, *values):
        """None if the program refuses."""
        try:
            answer = super().ask(interface, path, method, *values)
            return True if answer is None else answer
        except GLib.Error as error:
            if self.program.poll() is not None:
                kind = PeopleQuit if self.program.returncode == PeopleQuit.status else Trouble
                raise kind(f"computer {self.name} ended with {self.program.returncode}") from error
            if "Timeout" in error.message or "NoReply" in error.message:
                raise Trouble(f"computer {self.name} does not answer {method} {values}") from error
            return None

    def wait_for(self, name, test):
        last = time.monotonic() + 120
        while not test(self.property(name)):
            if time.monotonic() > last:
                raise Trouble(f"computer {self.name} waits too long for {name}")
            time.sleep(0.2)

    def tell_volumes(self):
        rows = [{"mountPath": str(disk.path), "name": disk.name, "fileSystem": "exfat", "totalBytes": 64_000_000_000,
                 "birth": 1_700_000_000 + disk.number * 86_400, "uuid": f"{disk.number:04X}-0000",
                 "removable": True, "ejectable": True, "internal": False}
                for disk in self.disks]
        new = self.home / "volumes.new"
        new.write_text(json.dumps(rows))
        new.rename(self.home / "volumes.json")

    # What people do

    def plug_in(self, disk):
        self.disks = [disk, *self.disks][:3]
        for other in Disk.disks:
            other.user = self if other in self.disks else other.user if other.user is not self else None
        self.tell_volumes()

    def catalog(self, disk):
        """Catalogs a disk like a person, who answers questions by pressing Return."""
        self.call("Service", "(sas)", "serviceCatalogFolder", [str(disk.path)])
        time.sleep(1)
        self.wait_for("catalogingInProgress", lambda busy: not busy)

    def update(self, disk):
        self.call("SimpleCatalog", "(sa{sv})", str(disk.path), {"update": GLib.Variant("b", True)})
        time.sleep(0.3)
        self.wait_for("catalogingInProgress", lambda busy: not busy)

    def comment(self):
        """Adds a word to the comment of a file. Most files are reserved for one of the two computers."""
        catalogs = self.property("catalogList")
        if not catalogs:
            return
        catalog = self.dice.choice(catalogs)
        items = self.call("Elements", "(ssuu)", catalog, "allFiles", 0, 1000)
        item = self.dice.choice(items) if items else None
        name = item and self.value(item, "name")
        if not name or (self.dice.randrange(10) and sum(name.encode()) % 2 != (self.name == "A")):
            return
        catalog_name, asked = self.value(catalog, "name"), time.monotonic()
        self.seen[name] = catalog_name
        before = self.value(item, "comment")
        if before is None:
            return  # an update has just taken the ID away
        self.words += 1
        word = f"{self.name}{self.words:05}."
        self.latest[word] = catalog_name, time.monotonic()
        accepted = self.call("SetValue", "(ssv)", item, "comment", GLib.Variant("s", f"{before} {word}".strip()))
        # An update by the other computer may have given the ID to another file, whose comment is now lost. The same
        # goes for comments by the other computer while a question was open here, because scripts wait for the answer.
        waited = time.monotonic() - asked > 0.5
        if (hit := self.value(item, "name")) is None:
            self.unsure.add(word)
        elif hit != name or waited:
            self.stale.add(hit)
        elif accepted:
            self.edits[word] = name

    def new_disk(self):
        with world:
            if len(Disk.disks) < most_disks:
                original = self.dice.choice([disk for disk in Disk.disks if disk.user in (None, self)] or [None])
                self.plug_in(Disk(original if self.dice.randrange(3) == 0 else None))
                self.disks = [disk for disk in self.disks if disk is not original]  # it is put on the shelf
                self.tell_volumes()
        self.catalog(self.disks[0])

    def exchange_disk(self):
        with world:
            free = [disk for disk in Disk.disks if disk.user is None]
            if free:
                self.plug_in(self.dice.choice(free))

    def change_disk(self):
        if self.disks:
            disk = self.dice.choice(self.disks)
            disk.write(f"folder {self.dice.randrange(4)}/{disk.number} new {self.dice.randrange(1000)}.txt")
            self.update(disk)

    def rename_catalog(self):
        if catalogs := self.property("catalogList"):
            self.call("SetValue", "(ssv)", self.dice.choice(catalogs), "name",
                      GLib.Variant("s", f"Renamed {self.dice.randrange(1000)}"))

    def lose_share(self):
        self.unmount()
        try:
            for _ in range(self.dice.randrange(5, 60)):
                self.comment()
                time.sleep(0.3)
        finally:
            if left := list(self.share.iterdir()):
                raise Trouble(f"computer {self.name} wrote into the folder without a share: {left}")
            self.mount()

    def let_server_hang(self):
        network.hang(self.dice.uniform(1, 30))

    def mount(self):
        subprocess.run(["mount", "--bind", server, self.share], check=True)

    def unmount(self):
        subprocess.run(["umount", "--lazy", self.share], check=True)

    def start_again(self):
        self.quit()
        self.start()

    def save_kept_changes(self):
        """If the program ended while the share was away or its server hung, the next start saves the last changes."""
        kept = self.home / "data/Tavrolind/Unsaved Changes"
        if not kept.is_dir() or not any(kept.iterdir()):
            return
        self.start()
        last = time.monotonic() + 120
        while any(kept.iterdir()):
            if time.monotonic() > last:
                raise Trouble(f"computer {self.name} does not save the changes it has kept")
            time.sleep(0.2)
        self.quit()

    def give_up_unsaved(self):
        """The program ended without saving these changes. The log lists the catalogs, of which some are new."""
        longest = 5 * 60  # that the share was away or its server hung, again and again
        named = set(re.findall(r"changes could not be saved \(.*?\): (.*)", self.output.read_text()))
        print(f"computer {self.name} could not save {sorted(named)}")
        self.given_up |= {word for word, (catalog, written) in self.latest.items()
                          if catalog in named and written > time.monotonic() - longest}
        self.seen = {name: catalog for name, catalog in self.seen.items() if catalog not in named}

    def come_back(self):
        """Restarts after people agreed to discard unsaved changes."""
        self.give_up_unsaved()
        self.start()

    def live(self):
        actions = {self.comment: 300, self.new_disk: 6, self.exchange_disk: 6, self.change_disk: 12,
                   self.rename_catalog: 3, self.lose_share: 2, self.let_server_hang: 1,
                   self.start_again: 1}
        try:
            self.new_disk()
            while time.monotonic() < end and not troubles:
                try:
                    self.dice.choices([*actions], [*actions.values()])[0]()
                except PeopleQuit:
                    self.come_back()
                time.sleep(self.dice.random() * 0.2)
        except Exception as trouble:
            troubles.append(trouble)

    def logs(self):
        files = [self.output, *self.home.glob("data/Tavrolind/*.log*")]
        return "\n".join(file.read_text(errors="replace") for file in files if file.exists())


def press_keys():
    """Plays a person who looks at both windows in turn, changes nothing, and accepts all suggestions."""
    hand, dice = subprocess.Popen(["xdotool", "-"], stdin=subprocess.PIPE, text=True, stderr=subprocess.DEVNULL), random.Random(seed)
    for step in itertools.count():
        if all_done.wait(0.3):
            return hand.kill()
        keys = "Return" if step % 7 == 0 else dice.choice(["Up", "Down", "Left", "Right", "ctrl+1", "ctrl+2", "ctrl+3"])
        hand.stdin.write(f"mousemove {dice.randrange(350, 800)} {dice.randrange(250, 600)} click 1 key {keys}\n")
        hand.stdin.flush()
        if step % 10 == 0:
            windows = subprocess.run(["xdotool", "search", "--onlyvisible", "--name", "."], capture_output=True, text=True)
            if found := windows.stdout.split():
                subprocess.run(["xdotool", "windowactivate", dice.choice(found)], capture_output=True)


def check(reader, computers):
    """Lists everything wrong that a third computer finds in the database folder."""
    logs, comments, marks, serials, wrong = "\n".join(one.logs() for one in computers), [], [], {}, []
    stale, unsure = (set().union(*(getattr(one, kind) for one in computers)) for kind in ("stale", "unsure"))
    catalogs = reader.property("catalogList")
    for catalog in catalogs:
        name = reader.value(catalog, "name")
        serials.setdefault(reader.value(catalog, "catSerialString"), []).append(name)
        names = []
        for item in reader.call("Elements", "(ssuu)", catalog, "allFiles", 0, 100_000):
            names.append(reader.value(item, "name"))
            comments.append(reader.value(item, "comment") or "")
            if unsure.intersection(comments[-1].split()):
                stale.add(names[-1])
        marks += (of_disk := [one for one in names if one.startswith("only on ")])
        if len(of_disk) != 1:
            wrong.append(f"the catalog '{name}' has files of several disks: {of_disk}")
    wrong += [f"the serial number {number} is that of {names}" for number, names in serials.items() if len(names) > 1]
    seen = set().union(*(one.seen for one in computers))
    wrong += [f"another disk has taken the catalog with '{name}'" for name in sorted(seen)
              if name.startswith("only on ") and name not in marks]
    words = set(" ".join(comments).split()) | set(re.findall(r"[AB]\d{5}\.", logs))
    edits = {word: name for one in computers for word, name in one.edits.items()}
    given_up = set().union(*(one.given_up for one in computers))
    lost = sorted(word for word, name in edits.items() if word not in words | given_up and name not in stale)
    wrong += [f"the comment {word} on '{edits[word]}' is lost" for word in lost]
    if not edits:
        wrong.append("nobody could comment on anything")
    if broken := re.search(r"AddressSanitizer|runtime error:|ASSERT|damaged catalog file.*", logs):
        wrong.append(broken.group())
    print(f"{len(edits)} comments on {len(Disk.disks)} disks, {len(catalogs)} catalogs, {len(stale)} edits that came too late")
    return wrong


troubles, all_done = [], threading.Event()
network = LocalShare(scratch / "disk of the server", server)
(server / "Database").mkdir()
(scratch / "disks").mkdir()
subprocess.Popen(["openbox"], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
computers = [Computer("A"), Computer("B")]
for one in computers:
    one.mount()
    one.start()
hand = threading.Thread(target=press_keys)
hand.start()
end = time.monotonic() + seconds
lives = [threading.Thread(target=one.live) for one in computers]
for life in lives:
    life.start()
for life in lives:
    life.join()
try:
    if not troubles:
        for one in computers:
            one.quit()
        for one in computers:
            one.save_kept_changes()
        reader = Computer("C")
        reader.mount()
        reader.start()
        troubles += check(reader, computers)
        reader.quit()
except Trouble as trouble:
    troubles.append(trouble)
all_done.set()
hand.join()
if troubles:
    for one in computers:
        print(f"--- computer {one.name}", *one.logs().splitlines()[-60:], sep="\n")
for one in Computer.all:
    one.close()
network.unmount()
if troubles:
    sys.exit("\n".join(map(str, troubles[:40])) + f"\nwith the seed {seed}")
print("Two computers lost nothing")
