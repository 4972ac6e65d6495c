"""How much of people's work survives a crash."""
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
