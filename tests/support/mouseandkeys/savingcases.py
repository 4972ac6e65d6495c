"""How much of people's work survives a crash or the loss of a disk."""
import re

from person import Person


class SavingCases(Person):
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

    def test_people_are_told_before_quitting_if_what_they_type_cannot_be_saved(self):
        self.kill()
        (self.database / "Trips/Pellimor Folder Info").mkdir(parents=True)  # where the comment should be saved
        self.start()
        self.press("Trips")
        self.press("Comment", role="text")
        self.type("Ours")
        self.keys("ctrl+q")
        self.press("OK")
        self.until("the program quits", lambda: self.program.poll() is not None)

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
        self.until("the program quits", lambda: self.program.poll() is not None)
        self.assertEqual([file.name for file in presets.iterdir()], ["Yours.xml"])
