"""What a crash leaves of people's work."""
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
        self.until("people are asked", lambda: self.front_window() != self.main_window)
        catalog, = self.database.glob("Disk.*")
        before = catalog.stat().st_mtime_ns
        self.until("the catalog is saved", lambda: catalog.stat().st_mtime_ns != before, seconds=90)
        self.assertNotEqual(self.front_window(), self.main_window)
        self.kill()
        self.start()
        self.until("the comment is back", lambda: self.value("one.jpg", "comment") == "Written before the crash")
