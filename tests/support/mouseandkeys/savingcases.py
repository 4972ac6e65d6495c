"""How much of people's work survives a crash or the loss of a disk."""
import os, re, subprocess, time

from computer import Computer
from gi.repository import GLib
from person import Person, xdotool


class SavingCases(Person):
    def other_computer(self):
        """Another program with the same database and disk."""
        other = Computer(self.home / "other", {"dbFolderPath": self.database},
                         {"TAVROLIND_VOLUMES": str(self.home / "volumes.json"), "QT_QPA_PLATFORM": "offscreen"})
        self.addCleanup(other.close)
        other.launch(os.environ["programs"], "--unattended")
        self.until("the other program is there", other.has_started)
        other.call("RunQuery", "(s)", "")  # waits until the catalogs are known
        return other

    def test_a_crash_behind_an_open_question_loses_little(self):
        for name in "one.jpg", "two.jpg":
            self.photo(self.disk / name)
        self.catalog(self.disk)
        self.press("Disk", "one.jpg")
        self.press("Comment", role="text")
        self.type("Written before the crash")
        self.press("two.jpg")
        self.keys("Delete")
        question = "Remove 'two.jpg' from the catalog?"
        self.await_window(question)
        catalog, = self.database.glob("Disk.*")
        self.until("the catalog is saved", lambda: b"Written before the crash" in catalog.read_bytes(), seconds=90)
        self.assertEqual(self.front_window(), question)
        self.kill()
        self.start()
        self.until("the comment is back", lambda: self.value("one.jpg", "comment") == "Written before the crash")

    def test_text_reaches_a_photo_that_another_computer_finds_renamed_meanwhile(self):
        for name, size in ("one.jpg", "64x48"), ("two.jpg", "640x480"):
            self.photo(self.disk / name, size)
        self.catalog(self.disk)
        self.press("Disk", "two.jpg")
        other = self.other_computer()
        self.photo(self.disk / "new.jpg", "320x240")
        (self.disk / "two.jpg").rename(self.disk / "zoo.jpg")
        other.call("SimpleCatalog", "(sa{sv})", str(self.disk), {"update": GLib.Variant("b", True)})
        self.until("the catalog is updated", lambda: not other.property("catalogingInProgress"))
        self.press("Comment", role="text")  # reads the catalog again while people type
        self.type("Written during the update")
        self.keys("Tab")
        self.until("the photo has the comment", lambda: self.value("zoo.jpg", "comment") == "Written during the update")

    def replace_comment_of_another_computer(self):
        """People type a comment. When they leave the window, it is saved and a message opens."""
        self.photo(self.disk / "one.jpg")
        self.catalog(self.disk)
        self.open_another_program()
        self.press("Disk", "one.jpg")
        other = self.other_computer()
        self.press("Comment", role="text")
        self.type("Ours")
        photo, = other.call("Elements", "(ssuu)", other.property("catalogList")[0], "allFiles", 0, 1)
        other.call("SetValue", "(ssv)", photo, "comment", GLib.Variant("s", "Theirs"))
        catalog, = self.database.glob("Disk.*")
        self.until("the other comment is saved", lambda: b"Theirs" in catalog.read_bytes(), seconds=90)

    def test_people_are_told_if_their_comment_replaces_one_that_another_computer_has_just_saved(self):
        self.replace_comment_of_another_computer()
        self.go_to("Another program")
        self.until("the message opens", lambda: len(self.windows()) == 2)
        time.sleep(1)  # in which it could take the keys
        self.assertEqual(self.program_in_front(), "Another program")
        self.go_to(self.main_window)
        self.see("(?s).*one.jpg: Theirs")
        self.press("OK")
        self.assertEqual(self.value("one.jpg", "comment"), "Ours")

    def test_a_message_that_opened_behind_another_virtual_desktop_gets_the_keys_when_people_return(self):
        self.replace_comment_of_another_computer()
        xdotool("set_desktop", 1)
        self.until("the message opens", lambda: len(self.windows()) == 2)
        time.sleep(1)
        xdotool("set_desktop", 0)
        self.see("(?s).*one.jpg: Theirs")
        self.keys("Return")
        self.await_window(self.main_window)

    def test_what_people_type_while_the_disk_goes_away_can_be_copied(self):
        self.photo(self.disk / "one.jpg")
        self.catalog(self.disk)
        self.press("Disk", "one.jpg")
        self.press("Modified", button=5, times=4)  # the wheel brings the keywords into sight
        self.press("Keywords", role="filler")
        self.type("al")
        self.unmount()
        self.type("pha,beta,gam ma,")
        self.await_window("Insert volume")
        self.press("Cancel")
        told = self.see("(?s).*This was not saved.*").name
        self.press("OK")
        for word in "alpha", "beta", "gam ma":
            self.assertIn(word, told)
        self.await_window(self.main_window)

    def test_a_comment_reaches_the_disk_with_the_database_although_its_backup_comes_first(self):
        self.photo(self.disk / "one.jpg")
        self.catalog(self.disk)
        catalog, = self.database.glob("Disk.*")
        original, backup = self.home / "original", self.home / "backup"

        def exchange(old_place, new_disk):
            self.database.rename(old_place)
            self._tell_volumes()
            time.sleep(1)  # nobody is faster
            new_disk.rename(self.database)
            self._tell_volumes({"mountPath": str(self.database), "name": "Catalogs"})

        self._tell_volumes({"mountPath": str(self.database), "name": "Catalogs"})
        subprocess.run(["cp", "-a", self.database, backup], check=True)
        self.press("Disk", "one.jpg")
        self.press("Comment", role="text")
        self.type("Written on the original")
        exchange(original, backup)
        self.until("the backup has it", lambda: b"Written on the original" in catalog.read_bytes(), seconds=90)
        exchange(backup, original)
        self.until("the original has it", lambda: b"Written on the original" in catalog.read_bytes(), seconds=90)

    def test_people_are_told_before_quitting_if_what_they_type_cannot_be_saved(self):
        self.kill()
        (self.database / "Trips/Pellimor Folder Info").mkdir(parents=True)  # where the comment should be saved
        self.start()
        self.press("Trips")
        self.press("Comment", role="text")
        self.type("Ours")
        self.keys("ctrl+q")
        self.press("OK")
        self.program.wait(60)

    def test_the_name_of_a_preset_is_saved_if_people_quit_while_typing_it(self):
        presets = self.database / "Shared.Database.Information/XMPPresets"
        presets.mkdir(parents=True)
        (presets / "Mine.xml").write_text("<XMPPreset>\n</XMPPreset>\n")
        self.press("Window")
        self.press("XMP Presets")
        self.press("Mine", times=2)
        self.keys("ctrl+a")
        self.type("Yours")
        self.keys("ctrl+q")
        self.program.wait(60)
        self.assertEqual([file.name for file in presets.iterdir()], ["Yours.xml"])
