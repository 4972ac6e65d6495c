"""carefuluser.py PROGRAMS SCRATCH SECONDS SEED: plays a careful person for tests/randomuse.

With mouse and keyboard, the person rates, describes, tags, renames, turns and removes photos, undoes everything and
does it again. Meanwhile, other programs write into the same photos, two disks of the same name and content are plugged
in alternately or together, the share with the catalogs hangs or goes away, and the screen or its window manager dies.
Each time, catalogs and files must say what they said before, or what the person has written since. The person also works
through lists on paper, photo after photo and without looking at the screen, while updates begin and end."""
import collections, hashlib, itertools, json, pathlib, random, re, shutil, signal, subprocess, sys, time, unittest

from gi.repository import GLib
from mouseandkeys.person import ACTIVE, BUS, FOCUSED, PATH, SHOWING, Person, screen_reader, xdotool
from screen import Screen
from shares.localshare import LocalShare

programs, scratch, seconds, seed = sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])
dice, counts, serial = random.Random(seed), collections.Counter(), itertools.count(1)
VALUES = "name", "IPTCKeywordsWithComma", "comment", "labelIndexNumber", "rating"
KEYWORDS, COMMENT, RATING = 0, 1, 3  # without the name
LISTS = {"tree item": ("Library", "tree"), "list item": ("Items as icons", "list")}
ALERTS = "The latest changes to", "Could not save"
A_MOMENT = 0.15  # in seconds; nobody's fingers are faster
CHANGED = "changed by another program"  # instead of a file's content


class Disk:
    """It lies on the shelf or is plugged in. Two disks can have the same name, but their catalogs can't."""

    def __init__(self, shelf, number, name, catalog):
        self.shelf = self.path = shelf / catalog
        self.number, self.name, self.catalog = number, name, catalog

    @property
    def is_here(self):
        return self.path != self.shelf

    def volume(self):
        return {"mountPath": str(self.path), "name": self.name, "uuid": f"{self.number:04X}-0000", "removable": True,
                "ejectable": True, "internal": False, "birth": 1_700_000_000 + self.number * 86_400}


def differences(expected, now):
    return sorted(key for key in expected.keys() | now.keys()
                  if now.get(key) != expected.get(key) and not (key in now and expected.get(key) == CHANGED))


def one_or_more(words):
    return [words] if isinstance(words, str) else words


class CarefulUser(Person):
    settings = {"RenameRealFile": "true"}
    maxDiff = None

    def setUp(self):
        self.parts_seen, self.expected = {}, []
        self.screen = Screen()
        self.addCleanup(self.screen.close)
        super().setUp()
        known = set()
        for disk in *self.disks, self.listed:
            self.call("SimpleCatalog", "(sa{sv})", str(disk.path), {"duplicate": GLib.Variant("b", True)})
            self.until(f"{disk.catalog} is cataloged", lambda: self.property("numCatalogs") > len(known))
            new, = set(self.property("catalogList")) - known
            known.add(new)
            self.call("SetValue", "(ssv)", new, "name", GLib.Variant("s", disk.catalog))

    def mount(self):
        """Makes the disks and the share."""
        self.share = LocalShare(self.home / "server", self.database)
        self.addCleanup(self.share.unmount)
        photos, mirror, work = self.disks = [Disk(self.home / "shelf", *facts) for facts in (
            (1, "Photos", "Original"), (2, "Photos", "Mirror"), (3, "Work", "Work"))]
        for disk in photos, work:
            for number in range(6):
                self.photo(disk.path / f"{disk.name} {number}.jpg", f"{640 + 16 * number}x480")  # no two are alike
        shutil.copytree(photos.path, mirror.path)
        for disk in self.disks:
            (disk.path / f"only on {disk.number}.txt").write_text("text")
        self.listed = Disk(self.home / "shelf", 4, "Listed", "Listed")  # a folder that is always there
        for number in range(8):
            self.photo(self.listed.path / f"Listed {number}.jpg", f"{320 + 16 * number}x240")
        (self.listed.path / "only on 4.txt").write_text("text")
        self.photo(self.home / "large.jpg", "6000x4000")
        (self.home / "volumes").mkdir(exist_ok=True)
        self.plug_in(self.disks)

    def plug_in(self, disks):
        """Plugs in these disks and no others. The first of several with the same name gets the usual mount point."""
        for disk in self.disks:
            if disk.is_here and disk not in disks:
                disk.path = disk.path.rename(disk.shelf)
        for disk in disks:
            if not disk.is_here:
                places = (self.home / f"volumes/{disk.name}{number or ''}" for number in itertools.count())
                disk.path = disk.path.rename(next(place for place in places if not place.exists()))
        self._tell_volumes(*(disk.volume() for disk in disks))

    # What is known about the photos

    def ask(self, questions):
        """The values for these pairs of item and key. Asking for all at once is much faster."""
        answers = {}

        def take(bus, result, question):
            try:
                answers[question], = bus.call_finish(result).unpack()
            except GLib.Error as error:
                answers[question] = error

        for question in questions:
            self.session.call(BUS, PATH, f"{BUS}.Scripting", "GetValue", GLib.Variant("(ss)", question), None, 0, 60_000,
                              None, take, question)
        while len(answers) < len(questions):
            GLib.MainContext.default().iteration(True)
        for answer in answers.values():
            if isinstance(answer, GLib.Error):
                raise answer
        return answers

    def cataloged(self, *names):
        """What the catalogs of these names say about their files."""
        said, names_of = {}, self.ask([(catalog, "name") for catalog in self.property("catalogList")])
        items = [(name, item) for (catalog, _), name in names_of.items() if name in names
                 for item in self.call("Elements", "(ssuu)", catalog, "allFiles", 0, 1000)]
        answers = self.ask([(item, key) for _, item in items for key in VALUES])
        for catalog, item in items:
            name, keywords, *others = (answers[item, key] for key in VALUES)
            self.assertNotIn((catalog, name), said, "listed twice")
            said[catalog, name] = [{word.strip() for word in keywords.split(",")} - {""}, *others]
        return said

    def photos(self, disk):
        return [name for _, name in self.cataloged(disk.catalog) if name.endswith(".jpg")]

    def world(self):
        """What all catalogs say, and what is on all disks."""
        files = {(disk.catalog, file.name, "file"): hashlib.sha256(file.read_bytes()).hexdigest()
                 for disk in self.disks for file in disk.path.iterdir() if file.is_file()}
        return self.cataloged(*(disk.catalog for disk in self.disks)) | files

    def world_at_rest(self):
        """Waits for the program to finish its work, which can open a progress panel that takes the keys."""
        world = None
        while world != (world := self.world()) or self.front_window() != self.main_window:
            self.answer_alerts()
            time.sleep(0.6)
        return world

    def expect(self, expected, when, *keys):
        """Presses the keys until everything is as expected."""
        end = time.monotonic() + 100
        while wrong := differences(expected, now := self.world()):
            if time.monotonic() > end:
                self.fail("\n".join([when] + [f"{key}: {now.get(key)} instead of {expected.get(key)}" for key in wrong]))
            self.keys(*keys)
            time.sleep(0.5)

    def until(self, what, test, seconds=180):
        """Sanitizers make everything slow."""
        return super().until(what, test, seconds)

    # What the person does

    def find(self, name, role=None):
        """Remembers where things are, since looking through the whole window takes long."""
        self.answer_alerts()
        if role in LISTS and (rows := self.find(*LISTS[role])):
            return next((row for row in rows.children() if re.fullmatch(name, row.name)), None)
        part = self.parts_seen.get((name, role))
        if not part or not part.has(SHOWING) or not re.fullmatch(name, part.name):
            part = self.parts_seen[name, role] = super().find(name, role)
        return part

    def press(self, name, role):
        """A click can miss its target, which moves when the inspector shows another item."""
        click = lambda: super(CarefulUser, self).press(name, role=role)
        if role == "push button":
            click()
        else:
            self.give_focus(name, role, click, 2)

    def give_focus(self, name, role, act, patience):
        """Acts again if the focus hasn't come after these seconds, because a message may have taken the click or key."""
        def try_it():
            act()
            end = time.monotonic() + patience
            while not (has_come := self.see(name, role).has(FOCUSED)) and time.monotonic() < end:
                time.sleep(0.05)
            return has_come

        self.until(f"{name} gets the focus", try_it)

    def answer_alerts(self):
        """While the share is away, messages about it can take the keys at any time."""
        while alert := next((window for window in screen_reader().windows()
                             if window.has(ACTIVE) and window.name.startswith(ALERTS)), None):
            xdotool("key", "Return")
            self.until("the message closes", lambda: not alert.has(SHOWING))  # another Return would rename a photo
            counts["alerts"] += 1

    def choose(self, disk, photo):
        mark = f"only on {disk.number}.txt"
        while not self.find(mark, role="list item"):
            alerts = counts["alerts"]
            self.press(disk.catalog, role="tree item")
            self.until(f"{disk.catalog} is shown",
                       lambda: self.find(mark, role="list item") or counts["alerts"] > alerts)
        self.press(re.escape(photo), role="list item")

    def edit(self):
        disk, before = dice.choice(self.disks), self.world()
        photos = self.photos(disk)
        photo = dice.choice(photos)
        self.former = before[disk.catalog, photo]
        deeds = [self.comment]
        if disk.is_here:
            deeds += [self.rate, self.tag, self.rename, self.turn]
            if len(photos) > 1:
                deeds.append(self.remove)
        deed = dice.choice(deeds)
        self.tell(f"{deed.__name__} '{photo}' of {disk.catalog}")
        counts[deed.__name__] += 1
        if deed == self.remove:
            self.disks_with_gaps.add(disk)
        changed = []
        while not changed:
            alerts = counts["alerts"]
            self.choose(disk, photo)
            deed(photo)
            self.until(f"{deed.__name__} changes something", lambda: self.answer_alerts() or counts["alerts"] > alerts
                       or differences(before, self.world()))
            changed = differences(before, self.world_at_rest())
        others = [key for key in changed if key[0] != disk.catalog or (key in before and not key[1].startswith(photo))]
        self.assertEqual(others, [], "edits of other photos")

    def rate(self, photo):
        self.keys(dice.choice([key for key in "12345" if int(key) != self.former[RATING]]))

    def write_comment(self):
        def scroll_up_and_click():
            x, y = self.see("Show or hide the inspector").middle()
            xdotool("mousemove", x - 50, y - 100, "click", "--repeat", 20, "--delay", 10, 4)
            super(CarefulUser, self).press("Comment", role="text")

        self.give_focus("Comment", "text", scroll_up_and_click, 2)
        self.keys("ctrl+a")
        self.type(text := f"comment {next(serial)}")
        return text

    def comment(self, photo):
        self.write_comment()
        self.press(re.escape(photo), role="list item")

    def tag(self, photo):
        self.keys("ctrl+k")
        self.type(f"word{next(serial)},")
        self.press(re.escape(photo), role="list item")

    def rename(self, photo):
        row = self.see(re.escape(photo), "list item")
        self.keys("Return")
        self.until("the name can be edited", lambda: self.answer_alerts() or not row.has(FOCUSED))
        self.type(f"renamed {counts['rename']}")
        self.give_focus(*LISTS["list item"], lambda: self.keys("Return"), 10)

    def turn(self, photo):
        self.keys("alt+i", "e", "l")

    def remove(self, photo):
        self.keys("Delete")
        self.press("Remove", role="push button")

    def work_through_list(self):
        """Doesn't look at the screen. New photos make the updates take longer."""
        for _ in range(dice.randrange(40)):
            shutil.copy(self.home / "large.jpg", self.listed.path / f"new {next(serial)}.jpg")
        known = {name: values for (_, name), values in self.cataloged("Listed").items() if name.startswith("Listed")}
        photos = sorted(known)
        self.choose(self.listed, photos[0])
        way = dice.choice((self.tag_next, self.rate_next, self.rename_next))
        self.tell(f"{way.__name__} for all photos of a list")
        counts[way.__name__] += 1
        if way == self.tag_next:
            xdotool("key", "ctrl+k")
        expected = {}
        for photo in photos:
            if dice.randrange(3) == 0:
                update = GLib.Variant("(sa{sv})", (str(self.listed.path), {"update": GLib.Variant("b", True)}))
                self.session.call(BUS, PATH, f"{BUS}.Scripting", "SimpleCatalog", update, None, 0, 60_000, None, None)
            time.sleep(dice.choice((0, 0, 0.1, 0.5)))
            name = way(photo, known[photo]) or photo
            expected[name] = [known[photo], known[photo][KEYWORDS], known[photo][RATING]]

        def said():
            """By the catalog, and by the files."""
            tags = subprocess.run(["exiftool", "-json", "-XMP:Subject", "-XMP:Rating", *self.listed.path.glob("Listed*")],
                                  capture_output=True).stdout
            files = {pathlib.Path(file["SourceFile"]).name: file for file in json.loads(tags)}
            return {name: [values, set(one_or_more(files[name].get("Subject", []))), files[name].get("Rating", 0)]
                    for (_, name), values in self.cataloged("Listed").items() if name in files}

        self.until("the updates end", lambda: not self.property("catalogingInProgress"))
        end = time.monotonic() + 30
        while (now := said()) != expected and time.monotonic() < end:
            time.sleep(0.5)
        self.assertEqual(now, expected, "after working through a list")

    def tag_next(self, photo, values):
        values[KEYWORDS].add(word := f"listed{next(serial)}")
        xdotool("type", "--delay", 20, f"{word},")
        xdotool("key", "ctrl+bracketright")

    def rate_next(self, photo, values):
        values[RATING] = dice.randrange(1, 6)
        xdotool("key", values[RATING], "Right")

    def rename_next(self, photo, values):
        name = f"{photo[:8]} {next(serial)}"  # stays in its place
        xdotool("key", "F2")
        time.sleep(A_MOMENT)
        xdotool("type", "--delay", 40, name)
        xdotool("key", "Return")
        time.sleep(A_MOMENT)
        xdotool("key", "Right")
        time.sleep(A_MOMENT)
        return name + ".jpg"

    # What happens meanwhile

    def tell(self, what):
        print(f"{time.strftime('%T')} {what}", flush=True)

    def nothing(self):
        pass

    def let_share_hang(self):
        self.share.hang(dice.uniform(1, 15))

    def lose_share(self):
        self.share.unmount()
        try:
            self.edit()
        finally:
            self.share.mount()

    def lose_window_manager(self):
        self.screen.lose_manager()
        time.sleep(1)
        self.screen.start_manager()

    def exchange_disks(self):
        """Sometimes while the computer sleeps, so that the program only sees the result."""
        if sleeps := dice.randrange(2):
            self.program.send_signal(signal.SIGSTOP)
        self.plug_in([])
        self.plug_in(dice.sample(self.disks, dice.randrange(1, 4)))
        if sleeps:
            self.program.send_signal(signal.SIGCONT)

    def use_other_program(self):
        """Changes a photo as digiKam does, or its sidecar as darktable does. Then the disk is updated."""
        disk = dice.choice([disk for disk in self.disks if disk.is_here])
        if disk in self.disks_with_gaps:  # the update would bring photos back that Redo removes again
            return
        known = self.cataloged(disk.catalog)
        photos = [(disk.catalog, photo) for photo in self.photos(disk)]
        for expected in self.expected:  # Undo leaves keywords alone that have changed since
            photos = [place for place in photos if expected.get(place, [None])[KEYWORDS] == known[place][KEYWORDS]]
        if not photos:
            return
        place, word, rating = dice.choice(photos), f"foreign{next(serial)}", dice.randrange(1, 6)
        file, sidecar = disk.path / place[1], disk.path / f"{place[1]}.xmp"
        options = [f"-XMP-{tag}+={word}" for tag in ("dc:Subject", "digiKam:TagsList", "lr:HierarchicalSubject")]
        takes_rating = all(expected[place][RATING] == known[place][RATING] for expected in self.expected)
        if takes_rating:  # undoing a rating of the person would take this one back
            options.append(f"-XMP:Rating={rating}")
        if sidecar.exists() or dice.randrange(2):
            if not sidecar.exists():
                subprocess.run(["exiftool", "-q", "-tagsFromFile", file, "-XMP:all", sidecar],
                               stderr=subprocess.DEVNULL)  # it complains if there is nothing to copy
            file = sidecar
        else:
            options.append(f"-IPTC:Keywords+={word}")
        self.tell(f"another program writes {' '.join(options)} into '{file.name}' of {disk.catalog}")
        subprocess.run(["exiftool", "-q", "-overwrite_original", *options, file], check=True)
        for world in known, *self.expected:
            world[place][KEYWORDS].add(word)
            if takes_rating:
                world[place][RATING] = rating
        for expected in self.expected:
            expected[disk.catalog, file.name, "file"] = CHANGED
        self.update(disk, known)

    def update(self, disk, expected=None):
        """Photos that were removed from the catalog come back."""
        before = expected or self.cataloged(disk.catalog)
        self.catalog(disk.path, update=True)
        now = self.cataloged(disk.catalog)
        for file, values in before.items():
            self.assertEqual(now.get(file), values, f"{file} after an update")
        for expected in self.expected:
            for file in now.keys() - before.keys():
                expected.setdefault(file, now[file])

    # How the program ends

    def end(self):
        self.program.send_signal(signal.SIGTERM)

    def lose_screen(self):
        """While a comment is being typed."""
        disk = self.disks[0]
        photo = dice.choice(self.photos(disk))
        self.choose(disk, photo)
        text = self.write_comment()
        self.until("the comment is shown", lambda: self.see("Comment", "text").text == text)
        self.screen.close()
        self.expected[0][disk.catalog, photo][COMMENT] = text

    def leave(self, how):
        self.tell(how.__name__)
        how()
        self.assertEqual(self.program.wait(120), 0, how.__name__)
        if how == self.lose_screen:
            self.screen.start()
        self.parts_seen.clear()
        self.start()

    def runTest(self):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            counts["rounds"] += 1
            self.update(dice.choice(self.disks))
            before = self.world()
            self.expected, self.disks_with_gaps = [before], set()
            for _ in range(dice.randrange(1, 6)):
                event = dice.choice((self.nothing, self.let_share_hang, self.lose_share, self.lose_window_manager,
                                     self.exchange_disks, self.use_other_program))
                self.tell(event.__name__)
                event()
                self.edit()
            self.plug_in(self.disks)
            after = self.world_at_rest()
            self.expected.append(after)
            for when, expected in ("ctrl+z", before), ("ctrl+shift+z", after):
                self.tell(when)
                self.expect(expected, when, *[when] * 4)
            self.expected = [after]
            self.work_through_list()
            self.leave(dice.choice((self.end, self.lose_screen)))
            self.expect(after, "after a new start")
        print(dict(counts))


if __name__ == "__main__":
    unittest.main(argv=["carefuluser"])
