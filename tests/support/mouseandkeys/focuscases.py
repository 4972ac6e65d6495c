"""The window or program that people are using keeps the keys, whatever happens in the other windows."""
import time

from person import Person, xdotool


class FocusCases(Person):
    def setUp(self):
        super().setUp()
        for name in "b.jpg", "c.jpg":
            self.photo(self.disk / name)
        self.catalog(self.disk)
        self.press("Disk")

    def assert_stays_in_front(self, title, seconds):
        self.until(f"{title} is in front", lambda: self.program_in_front() == title)
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            self.assertEqual(self.program_in_front(), title)

    def export_large_photos(self, count):
        """Returns when the export has begun, and the dialog has closed. The other program is open then, but ours is in
        front."""
        self.photo(self.disk / "large.jpg", "5000x4000")
        for number in range(count):
            (self.disk / f"{number}.jpg").hardlink_to(self.disk / "large.jpg")
        self.catalog(self.disk, update=True)
        self.open_another_program()
        self.press("c.jpg")
        self.keys("ctrl+a")
        self.press("Item", "Export", "Photos...")
        dialog = self.program_in_front()
        self.press("Export", role="push button")
        self.until("the dialog has closed", lambda: self.program_in_front() not in ("", dialog))

    def test_a_click_before_people_left_does_not_call_them_back(self):
        self.open_another_program()
        self.press("b.jpg")
        other = self.see("c.jpg").middle()
        self.go_to("Another program")
        time.sleep(0.5)
        with self.busy():
            xdotool("mousemove", *other, "click", 1, "sleep", 0.3)
            self.go_to("Another program")
            time.sleep(0.3)
        self.assert_stays_in_front("Another program", 2)
        self.go_to(self.main_window)
        self.keys("3")
        self.until("the clicked photo is rated", lambda: self.rating("c.jpg") == b"3")

    def test_the_window_clicked_last_stays_in_front(self):
        self.write_slowly(0.5)
        self.press("Disk", role="tree item")
        self.keys("ctrl+shift+o")
        self.await_window("Disk")
        xdotool("getactivewindow", "windowmove", "--sync", 0, 150)
        self.go_to(self.main_window)
        self.await_window(self.main_window)
        self.press("b.jpg")
        xdotool("key", "4", "sleep", 0.1, "key", "Right", "key", "2", "key", "ctrl+a", "key", "3", "sleep", 0.1)
        self.go_to("Disk")
        self.await_window("Disk")
        seen = set()
        self.until("both photos are rated",
                   lambda: seen.add(self.program_in_front()) or self.rating("b.jpg") + self.rating("c.jpg") == b"33")
        self.assertNotIn(self.main_window, seen)
        self.await_window("Disk")

    def test_a_panel_that_opens_just_after_people_left_leaves_them_the_keys(self):
        self.export_large_photos(60)
        xdotool("sleep", 0.2)
        with self.busy():
            time.sleep(0.6)  # the panel is due now
            self.go_to("Another program")
            time.sleep(0.1)
        self.assert_stays_in_front("Another program", 2)

    def test_a_progress_panel_leaves_the_keys_to_another_program(self):
        self.export_large_photos(150)
        self.go_to("Another program")
        self.until("the other program is in front", lambda: self.program_in_front() == "Another program")
        begin = seen = time.monotonic()
        while time.monotonic() < seen + 2:  # until the panel has been closed for a moment
            self.assertEqual(self.program_in_front(), "Another program")
            if "Export photos" in self.windows():
                seen = time.monotonic()
        self.assertGreater(seen, begin + 1, "The panel didn't open")
