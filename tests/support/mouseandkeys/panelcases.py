"""If questions, panels and dialogs overlap, each can be closed, and the window behind gets keys again."""
import time

from person import Person, xdotool

UNTIL_PANELS_OPEN = 1  # in seconds; longer than necessary


class PanelCases(Person):
    def setUp(self):
        super().setUp()
        self.photo(self.disk / "photo.jpg")

    def many_large_photos(self, count=150):
        self.photo(self.disk / "large.jpg", "5000x4000")
        for number in range(count):
            (self.disk / f"{number}.jpg").hardlink_to(self.disk / "large.jpg")

    def export_gallery(self):
        self.press("Disk")
        self.keys("alt+1")  # moves the focus to the library
        self.press("Item", "Export", "Web Gallery...", "Export")
        self.await_window("Choose a folder for the web gallery.")
        self.keys("Return")

    def test_every_way_to_answer_a_question_for_a_disk(self):
        self.catalog(self.disk)
        self.press("Disk", "photo.jpg")
        self.unmount()
        commands = {
            "rating": lambda: self.keys("2"),
            "turning": lambda: self.press("Item", "Rotate", "Rotate Left"),
            "exporting": lambda: self.press("Item", "Export", "Photos...", "Export") or self.keys("Return"),
        }
        answers = {
            "Cancel": lambda: self.press("Cancel"),
            "Escape": lambda: self.keys("Escape"),
            "the disk": self.mount,
        }
        for (command, begin), (name, answer) in zip(commands.items(), answers.items()):
            with self.subTest(f"{command} ends with {name}"):
                begin()
                self.await_window("Insert volume")
                time.sleep(UNTIL_PANELS_OPEN)
                answer()
                self.await_window(self.main_window)

    def test_quick_tags_stay_in_front_of_the_photos_until_these_are_minimized(self):
        self.catalog(self.disk)
        self.press("Disk")
        photo = self.see("photo.jpg").middle()
        self.press("Window", "Quick Tags")
        self.await_window("Quick tags")
        panel = self.windows()["Quick tags"].middle()
        for place, window in (photo, self.main_window), (panel, "Quick tags"), (photo, self.main_window):
            xdotool("mousemove", *place, "click", 1)
            self.await_window(window)
        xdotool("getactivewindow", "windowminimize")
        self.until("both are minimized", lambda: not self.front_window())

    def test_a_contact_sheet_gives_back_the_focus(self):
        self.catalog(self.disk)
        self.press("Disk", "photo.jpg", "Item", "Export", "Photo Contact Sheet...", "Make Contact Sheet")
        self.see("File name:")
        self.keys("Return")
        self.until("the sheet is made", lambda: list(self.home.rglob("*.pdf")))
        self.await_window(self.main_window)

    def test_a_gallery_needs_no_disk(self):
        self.catalog(self.disk)
        self.unmount()
        self.export_gallery()
        self.await_window("Insert volume")
        time.sleep(UNTIL_PANELS_OPEN)
        self.press("Cancel", "OK")  # people hear that the photos may look blurry
        self.until("the browser shows the gallery", lambda: "index.html" in self.opened())

    def test_a_canceled_gallery_goes_to_the_trash(self):
        self.many_large_photos(600)  # on a busy machine, it takes seconds until the panel is seen
        self.catalog(self.disk)
        self.export_gallery()
        self.press("Cancel: .*")
        self.until("the gallery is in the Trash", lambda: list(self.home.glob("data/Trash/files/Disk*")))
        self.await_window(self.main_window)
        self.assertEqual(self.opened(), "")

    def test_a_script_is_answered_while_a_catalog_is_made(self):
        self.many_large_photos()
        self.call("SimpleCatalog", "(sa{sv})", str(self.disk), {})
        self.assertEqual(self.call("SetDatabaseFolderPath", "(s)", str(self.home)), -1)
        self.assertTrue(self.property("catalogingInProgress"))
