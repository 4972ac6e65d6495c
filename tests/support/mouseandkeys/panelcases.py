"""Questions and progress panels that meet."""
import time

from person import Person

LONG_ENOUGH_FOR_A_PANEL = 1.0  # seconds; one opens half a second after its work has begun


class PanelCases(Person):
    def setUp(self):
        super().setUp()
        self.photo(self.disk / "photo.jpg")
        self.catalog(self.disk)
        self.press("Disk", "photo.jpg")

    def test_a_question_for_a_missing_disk_can_be_ended(self):
        self.unmount()
        endings = {"Cancel": lambda: self.press("Cancel"), "Escape": lambda: self.keys("Escape"), "the disk": self.mount}
        for name, end in endings.items():
            with self.subTest(name):
                self.keys("2")
                self.until("the disk is asked for", lambda: self.front_window() == "Insert volume")
                time.sleep(LONG_ENOUGH_FOR_A_PANEL)
                end()
                self.until("the main window is back", lambda: self.front_window() == self.main_window)
