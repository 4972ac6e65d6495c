"""Typed text goes to the field where people were typing, or nowhere."""
import time

from gi.repository import GLib
from person import Person, xdotool


class KeyCases(Person):
    def setUp(self):
        super().setUp()
        for path in "b.jpg", "c.jpg", "folder/a2.jpg":
            self.photo(self.disk / path)
        self.catalog(self.disk)
        self.press("Disk")

    def test_a_name_field_stays_open_through_an_update(self):
        self.press("c.jpg")
        self.keys("Return")
        self.type("Trip ")
        self.photo(self.disk / "a.jpg")  # gives all other files new IDs
        self.catalog(self.disk, update=True)
        self.see("a.jpg")
        self.type("2024")
        self.keys("Return")
        self.see("Trip 2024.jpg")
        self.assertEqual(self.rating("c.jpg") + self.rating("b.jpg"), b"")

    def test_a_search_of_a_script_turns_no_key_into_a_command(self):
        self.press("c.jpg")
        self.keys("Return")
        self.type("Trip ")
        self.call("SimpleFind", "(sa{sv})", "jpg", {})
        self.see("a2.jpg")
        self.type("20 3")
        self.press("b.jpg")
        self.keys("1")
        self.until("the selected photo is rated", lambda: self.rating("b.jpg") == b"1")
        self.assertEqual(self.rating("folder/a2.jpg"), b"")

    def test_a_key_cancels_a_rename_that_is_about_to_start(self):
        self.keys("ctrl+3")
        self.see("Items in columns")
        self.press("folder")
        self.see("a2.jpg")
        xdotool("sleep", 1, "click", 1, "sleep", 0.1, "key", "Right", "sleep", 1, "type", "a2")
        self.keys("Return")  # finishes renaming the file; would do the same for the folder
        self.type("found")
        self.keys("Return")
        self.see("found.jpg")

    def test_quick_edit_leaves_the_keys_to_the_selected_photo(self):
        self.press("b.jpg")
        x, y = self.see("c.jpg").middle()
        while not self.find("Caption:"):  # moves the pointer until it finds the corner that opens quick edit
            y -= 8
            xdotool("mousemove", x - 50, y, "sleep", 0.5)
        self.keys("1")
        self.until("the selected photo is rated", lambda: self.rating("b.jpg") == b"1")
        self.assertEqual(self.rating("c.jpg"), b"")

    def test_undo_reverses_an_edit_that_is_not_written_yet(self):
        self.press("b.jpg")
        self.keys("shift+Right", "1")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"11")
        self.press("Headline", role="text")
        self.type("hasty")
        xdotool("key", "--delay", 0, "Return", "ctrl+z")
        self.press("Edit")
        self.see("Redo Headline of 2 Items")
        self.assertEqual(self.rating("b.jpg"), b"1")

    def test_quick_ratings_reach_the_photos_they_are_for(self):
        self.write_slowly(0.6)
        self.press("Disk", "b.jpg")
        xdotool("key", "--delay", 150, "5", "Right", "2", "3", "Left", "4")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"43")

    def test_ratings_wait_until_the_panel_closes(self):
        self.write_slowly(3)
        self.press("Disk", "b.jpg")
        xdotool("key", "--delay", 150, "5", "Right", "2")
        self.until("the panel opens", lambda: "Writing metadata" in self.windows())
        xdotool("key", "--delay", 150, "3", "Left", "4")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"43")

    def test_edits_in_the_inspector_reach_the_photo_clicked_before(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        self.press("Preview", "General", role="check box")  # closes these sections, so that all fields are in sight
        other, rating, headline = (self.see(name, role).middle() for name, role in
                                   (("c.jpg", None), ("Rating", "filler"), ("Headline", "text")))
        self.press("Title", role="text")
        self.type("dawn")
        xdotool("mousemove", *other, "click", 1, "sleep", 0.2, "mousemove", *headline, "click", 1, "type", "sunset")
        xdotool("key", "Return", "mousemove", *rating, "click", 1)
        self.until("both photos are written", lambda: self.tag("Title", "b.jpg") and self.rating("c.jpg"))
        self.assertEqual(self.tag("Headline", "c.jpg"), b"sunset")
        self.assertEqual(self.tag("Headline", "b.jpg") + self.rating("b.jpg"), b"")

    def test_edits_reach_a_photo_although_several_lack_these_fields(self):
        self.write_slowly(1)
        self.press("Disk", "c.jpg")
        self.press("Preview", "Photo", role="check box")
        first, last, rating, comment = (self.see(name, role).middle() for name, role in
                                        (("b.jpg", None), ("c.jpg", None), ("Rating", "filler"), ("Comment", "text")))
        xdotool("key", "--delay", 150, "1", "shift+Left", "2", "mousemove", *last, "click", 1)
        xdotool("mousemove", *rating, "click", 1, "mousemove", *comment, "click", 1, "type", "lake")
        xdotool("mousemove", *first, "click", 1, "key", "4")
        self.until("the last key rates its photo", lambda: self.rating("b.jpg") == b"4")
        self.assertEqual(self.rating("c.jpg"), b"3")
        self.press("c.jpg")
        self.until("the comment is shown", lambda: self.see("Comment", "text").text == "lake")

    def test_ratings_go_on_after_quick_look(self):
        self.write_slowly(0.6)
        self.press("Disk")
        for close, first, second in ("space", "5", "2"), ("Escape", "4", "1"):
            self.press("b.jpg")
            self.keys("space")
            self.await_window("b.jpg")
            xdotool("key", "--delay", 150, first, close, close, "Right", second)
            self.until("both photos are rated",
                       lambda: self.rating("b.jpg") + self.rating("c.jpg") == (first + second).encode())
            self.await_window(self.main_window)

    def test_text_typed_in_one_window_can_be_continued_in_another(self):
        self.write_slowly(1)
        self.press("b.jpg")
        self.press("Preview", "General", role="check box")
        self.press("Disk", role="tree item")
        self.keys("ctrl+shift+o")
        self.await_window("Disk")
        headlines = []
        for title, left, width in ("Disk", 0, 560), (self.main_window, 570, 700):
            window = "search", "--onlyvisible", "--name", f"^{title}$"
            xdotool(*window, "windowsize", width, 760, "windowmove", left, 0, "windowactivate")
            self.await_window(title)
            self.press("b.jpg")
            self.keys("ctrl+k")  # opens the inspector
            headlines.append(self.see("Headline", "text").middle())
        other, first = headlines
        xdotool("mousemove", *first, "click", 1, "type", "harbor")
        xdotool("mousemove", *other, "click", 1, "sleep", 0.3, "type", "--delay", 60, " at dawn")
        xdotool("key", "Return")
        self.until("both texts are written", lambda: self.tag("Headline", "b.jpg") == b"harbor at dawn")

    def test_a_range_can_be_selected_during_the_work(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        xdotool("mousemove", *self.see("c.jpg").middle(), "key", "5", "sleep", 0.2)
        xdotool("keydown", "shift", "click", 1, "keyup", "shift", "key", "2")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"22")

    def show_only_unrated_photos(self):
        self.press("Disk", "Filter by rating")
        self.keys("Down", "Down", "Down", "Return")

    def test_a_click_goes_to_its_photo_although_that_moves_during_the_work(self):
        for name in "d.jpg", "e.jpg", "f.jpg":
            self.photo(self.disk / name)
        self.catalog(self.disk, update=True)
        self.write_slowly(4)
        self.show_only_unrated_photos()
        for view, awaits_panel, first, second in ("ctrl+1", False, "b.jpg", "c.jpg"), ("ctrl+2", True, "d.jpg", "e.jpg"):
            self.keys(view)
            self.press(first)
            xdotool("mousemove", *self.see(second).middle(), "key", "5", "sleep", 0.5)
            if awaits_panel:
                self.until("the panel opens", lambda: "Writing metadata" in self.windows())
            xdotool("click", 1, "key", "2")
            self.until("both photos are rated", lambda: self.rating(first) + self.rating(second) == b"52")

    def test_keys_for_a_photo_that_disappears_rate_no_other(self):
        self.write_slowly(1)
        self.show_only_unrated_photos()
        self.press("b.jpg")
        xdotool("key", "5", "sleep", 0.3, "click", 1, "key", "2")
        self.until("the photo is rated", lambda: self.rating("b.jpg") == b"5")
        self.press("c.jpg")
        self.keys("3")
        self.until("the next photo is rated", lambda: self.rating("c.jpg") == b"3")

    def test_text_typed_during_the_work_stays_whole(self):
        self.write_slowly(4)
        self.press("Disk", "b.jpg")
        xdotool("key", "--delay", 50, "5", "Right", "ctrl+k", "dead_acute", "e", "comma")
        self.until("the panel opens", lambda: "Writing metadata" in self.windows())
        self.type("new york,new jersey,")  # the second one opens a list with the first
        xdotool("key", "--delay", 50, "dead_tilde", "n", "comma")
        self.until("all keywords are written", lambda: self.tag("Subject", "c.jpg").decode() == "é, new york, new jersey, ñ")

    def test_a_click_beside_the_suggestions_selects_the_next_photo(self):
        first = self.see("b.jpg").middle()
        self.press("b.jpg")
        self.keys("ctrl+k")
        self.type("lake,")
        self.press("c.jpg")
        self.keys("ctrl+k")
        self.type("la")  # opens a list with "lake"
        xdotool("mousemove", *first, "click", 1, "sleep", 0.5, "key", "4")
        self.until("the other photo is rated", lambda: self.rating("b.jpg") == b"4")
        self.assertEqual(self.tag("Subject", "c.jpg"), b"la")

    def test_a_click_after_a_comma_selects_its_photo(self):
        self.write_slowly(0.3)
        self.press("Disk", "b.jpg")
        first = self.see("b.jpg").middle()
        self.keys("ctrl+k")
        self.type("skyline,")
        self.until("the keyword is written", lambda: self.tag("Subject", "b.jpg"))
        self.press("c.jpg")
        self.keys("ctrl+k")
        self.type("sky")  # opens a list with "skyline"
        xdotool("sleep", 0.5, "key", "comma", "sleep", 0.2, "mousemove", *first, "click", 1)
        xdotool("sleep", 1, "key", "ctrl+k", "type", "boat,")
        self.until("the second photo is written", lambda: self.tag("Subject", "b.jpg") == b"skyline, boat")
        self.assertEqual(self.tag("Subject", "c.jpg"), b"sky")

    def test_a_rating_reaches_the_photo_clicked_after_quick_tags(self):
        self.write_slowly(0.5)
        self.press("Disk", "b.jpg")
        first, second = (self.see(name).middle() for name in ("b.jpg", "c.jpg"))
        self.keys("ctrl+k")
        self.type("sea,sky,boat,")
        self.until("the keywords are written", lambda: self.tag("Subject", "b.jpg") == b"sea, sky, boat")
        self.press("Window", "Quick Tags")
        self.await_window("Quick tags")
        xdotool("search", "--name", "Quick tags", "windowmove", 300, 450, "sleep", 0.5)
        tags = [self.see(name, "list item").middle() for name in ("sea", "sky", "boat")]
        xdotool("mousemove", *second, "click", 1, "sleep", 1)
        for place, pause in zip(tags, (0.05, 0.5, 0.2)):
            xdotool("mousemove", *place, "click", 1, "sleep", pause)
        xdotool("mousemove", *first, "click", 1, "sleep", 0.2, "key", "4")
        self.until("the first photo is rated", lambda: self.rating("b.jpg") == b"4")
        self.assertEqual((self.tag("Subject", "c.jpg"), self.rating("c.jpg")), (b"sea, sky, boat", b""))

    def test_keywords_reach_the_photo_clicked_while_several_are_written(self):
        self.photo(self.disk / "d.jpg")
        self.catalog(self.disk, update=True)
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        second, third = (self.see(name).middle() for name in ("c.jpg", "d.jpg"))
        xdotool("key", "ctrl+a", "ctrl+k")
        self.type("sea,")
        xdotool("mousemove", *second, "sleep", 0.2, "click", 1, "key", "3", "sleep", 0.2)
        xdotool("mousemove", *third, "click", 1, "key", "ctrl+k", "type", "lake,")
        self.until("the last photo is written", lambda: self.tag("Subject", "d.jpg") == b"sea, lake")
        self.assertEqual((self.tag("Subject", "c.jpg"), self.rating("c.jpg")), (b"sea", b"3"))

    def test_text_stays_in_the_next_field_after_a_list_of_suggestions(self):
        self.write_slowly(0.3)
        self.press("Disk", "b.jpg")
        self.press("Preview", "General", role="check box")
        self.press("Headline", role="text")
        self.type("laketop")
        self.press("c.jpg")
        self.until("the headline is written", lambda: self.tag("Headline", "b.jpg"))
        self.press("Caption writer", role="text")
        xdotool("type", "Ann")
        xdotool("key", "Tab", "sleep", 0.1, "type", "--delay", 60, "lakeside")  # "la" opens a list with "laketop"
        xdotool("sleep", 0.2, "key", "Tab", "type", "--delay", 60, "something")
        self.press("b.jpg")
        self.until("the last text is written", lambda: self.tag("Instructions", "c.jpg") == b"something")
        self.assertEqual(self.tag("Headline", "c.jpg"), b"lakeside")

    def test_lists_of_suggestions_close_in_time_and_can_be_undone(self):
        self.press("b.jpg")
        self.press("Preview", "General", role="check box")
        self.press("Headline", role="text")
        self.type("sunset")
        self.press("c.jpg")
        self.until("the headline is written", lambda: self.tag("Headline", "b.jpg"))
        self.press("Headline", role="text")
        xdotool("type", "sun")
        xdotool("sleep", 0.5, "key", "ctrl+k", "type", "beach,")
        self.until("the keyword is written", lambda: self.tag("Subject", "c.jpg") == b"beach")
        self.assertEqual(self.tag("Headline", "c.jpg"), b"sun")

        self.press("Source", role="text")
        self.type("sunrise")
        self.press("b.jpg")
        self.press("Source", role="text")
        xdotool("type", "sun")
        xdotool("sleep", 0.5, "key", "Down", "Return", "ctrl+z")
        self.press("c.jpg")
        self.until("the choice is undone, not another photo's text", lambda: self.tag("Source", "b.jpg") == b"sun")
        self.assertEqual(self.tag("Source", "c.jpg"), b"sunrise")

    def test_undo_in_other_windows_and_in_conditions_changes_no_photo(self):
        self.press("b.jpg")
        self.keys("ctrl+k")
        self.type("lake,")
        self.press("b.jpg")
        self.keys("3")
        self.until("the photo is rated", lambda: self.rating("b.jpg") == b"3")
        self.keys("shift+F2")
        self.await_window("Rename")
        self.type("x")
        self.keys("ctrl+z", "ctrl+z", "Tab", "ctrl+z", "Escape")
        self.await_window(self.main_window)
        self.keys("ctrl+alt+f")
        self.press("Any text", role="combo box")
        self.press("Tags", role="list item")
        self.press("Value", role="text")
        self.type("la")
        self.keys("Down", "Return", "ctrl+z")
        self.until("the choice is undone", lambda: self.see("Value", role="text").text == "la")
        self.press("Disk", "b.jpg")
        self.assertEqual(self.rating("b.jpg"), b"3")
        self.keys("ctrl+z")
        self.until("the rating is undone where people see it", lambda: self.rating("b.jpg") == b"")

    def test_keys_for_a_field_that_is_gone_rate_no_photo(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        self.press("Preview", "General", role="check box")
        missing, title = self.see("c.jpg").middle(), self.see("Title", role="text").middle()
        (self.disk / "c.jpg").rename(self.disk / "z.jpg")
        for during_work in False, True:
            self.press("b.jpg")
            xdotool("key", *["2"] * during_work, "mousemove", *missing, "click", 1, "sleep", 0 if during_work else 1)
            xdotool("mousemove", *title, "click", 1, "sleep", 3, "key", "ctrl+a", "4", "sleep", 2)
            self.until("only the first key is a rating", lambda: self.rating("b.jpg") == b"2" * during_work)
        self.keys("Left", "5")
        self.until("the arrow key returns to the photos", lambda: self.rating("b.jpg") == b"5")

    def test_undo_waits_for_the_edits_before_it(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        other = self.see("c.jpg").middle()
        self.keys("ctrl+k")
        self.type("lake,")
        xdotool("mousemove", *other, "click", 1, "sleep", 0.1, "key", "4", "sleep", 0.1, "key", "ctrl+z")
        self.press("Edit")
        self.see("Redo Rating")
        self.until("the rating is undone", lambda: self.rating("c.jpg") == b"")
        self.assertEqual(self.tag("Subject", "b.jpg"), b"lake")

    def test_keys_after_a_click_on_the_panel_rate_nothing(self):
        self.write_slowly(4)
        self.press("Disk", "b.jpg")
        self.keys("5")
        self.until("the panel opens", lambda: "Writing metadata" in self.windows())
        xdotool("search", "--name", "Writing metadata", "mousemove", "--window", "%1", 20, 20)
        xdotool("click", 1, "key", "2")
        self.until("the photo is rated", lambda: self.rating("b.jpg") == b"5")
        self.press("c.jpg")
        self.keys("3")
        self.until("the next photo is rated", lambda: self.rating("c.jpg") == b"3")
        self.assertEqual(self.rating("b.jpg"), b"5")

    def test_a_menu_opened_during_the_work_gets_the_next_keys(self):
        self.write_slowly(0.6)
        self.press("Disk", "b.jpg")
        label, other = self.see("None", role="combo box").middle(), self.see("c.jpg").middle()
        xdotool("key", "5", "mousemove", *label, "click", 1, "key", "Down", "Return")
        xdotool("mousemove", *other, "click", 1, "key", "4")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"54")
        self.assertEqual(self.value("b.jpg", "labelIndexNumber"), 1)

    def test_shortcuts_wait_for_the_window_in_which_they_were_pressed(self):
        self.write_slowly(4)
        other = self.see("Search").middle()
        self.press("Disk", role="tree item")
        self.keys("ctrl+shift+o")
        self.await_window("Disk")
        self.press("b.jpg")
        self.keys("5")
        self.until("the panel opens", lambda: "Writing metadata" in self.windows())
        self.keys("ctrl+a", "2")
        xdotool("mousemove", *other, "click", 1)
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"22")

    def test_text_typed_before_people_leave_the_window_waits_for_them(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        xdotool("key", "--delay", 0, "5", "Right", "ctrl+k", "type", "3 lakes,")
        xdotool("getactivewindow", "windowminimize")
        time.sleep(4)
        self.go_to(self.main_window)
        self.until("the keyword is written", lambda: self.tag("Subject", "c.jpg") == b"3 lakes")
        self.assertEqual((self.rating("b.jpg"), self.rating("c.jpg")), (b"5", b""))

    def test_text_is_saved_although_people_left_the_window_before_it_reached_its_field(self):
        self.write_slowly(1)
        self.press("Disk", "b.jpg")
        self.press("Preview", "General", role="check box")
        other, title = self.see("c.jpg").middle(), self.see("Title", "text").middle()
        xdotool("key", "5", "mousemove", *other, "click", 1, "sleep", 0.2, "mousemove", *title, "click", 1)
        xdotool("type", "boats\tAnn")
        xdotool("getactivewindow", "windowminimize")
        self.until("both fields are written", lambda: self.tag("CaptionWriter", "c.jpg") == b"Ann")
        self.assertEqual(self.tag("Title", "c.jpg"), b"boats")

    def rate_and_leave(self, *then):
        """Goes to another program while a rating is being written, and returns after that."""
        xdotool("key", "5", "sleep", 0.1, *then, "sleep", 0.1)
        self.go_to("Another program")
        self.until("the photo is rated", lambda: self.rating("b.jpg") == b"5")
        time.sleep(2)

    def test_what_people_press_before_they_leave_opens_nothing_over_another_program(self):
        self.write_slowly(0.5)
        self.open_another_program()
        for key, opened in ("space", "b.jpg"), ("Delete", "Tavrolind"):
            self.press("Disk", "b.jpg")
            self.rate_and_leave("key", key)
            self.assertEqual((self.program_in_front(), list(self.windows())), ("Another program", [self.main_window]))
            self.go_to(self.main_window)
            self.until("the preview or question opens", lambda: self.program_in_front() == opened)
            self.keys("Escape", "0")
            self.await_window(self.main_window)
            self.until("the rating is gone", lambda: self.rating("b.jpg") != b"5")

        other = self.see("c.jpg").middle()
        self.rate_and_leave("mousemove", *self.see("Item").middle(), "click", 1)
        xdotool("key", "Down", "Return")  # would open the photo
        xdotool("mousemove", *other, "click", 1)
        self.until("the window gets the keys", lambda: self.program_in_front() == self.main_window)
        xdotool("key", "4")
        self.until("the photo is rated with which people return", lambda: self.rating("c.jpg") == b"4")
        self.assertEqual((self.rating("b.jpg"), self.opened()), (b"5", ""))

    def test_people_who_visited_another_program_stay_here_when_the_progress_panel_closes(self):
        self.write_slowly(4)
        self.open_another_program()
        self.press("Disk", "b.jpg")
        xdotool("key", "5")
        self.await_window("Writing metadata")
        self.go_to("Another program")
        self.until("the other program is in front", lambda: self.program_in_front() == "Another program")
        xdotool("keydown", "alt", "key", "Tab", "keyup", "alt")
        self.await_window("Writing metadata")
        self.until("the panel closes", lambda: "Writing metadata" not in self.windows())
        time.sleep(0.3)  # in which the other program could get the keys
        self.assertEqual(self.program_in_front(), self.main_window)

    def test_a_slide_show_waits_for_people_who_left_while_it_was_loading(self):
        self.photo(self.disk / "large.jpg", "9000x6000")
        self.catalog(self.disk, update=True)
        self.open_another_program()
        self.press("large.jpg", "Item", "Slide Show...")
        start = self.see("Start").middle()
        with self.busy():  # so people have left before the photo is loaded, however fast that is
            xdotool("mousemove", *start, "click", 1)
            self.go_to("Another program")
            self.until("the other program is in front", lambda: self.program_in_front() == "Another program")
        time.sleep(3)
        self.assertEqual((self.program_in_front(), list(self.windows())), ("Another program", [self.main_window]))
        self.go_to(self.main_window)
        self.until("the slide show begins", lambda: "large.jpg" in (self.front_window() or ""))

    def test_people_can_quit_and_leave_during_the_work(self):
        self.write_slowly(0.5)
        self.open_another_program()
        self.press("Disk", "b.jpg")
        xdotool("key", "5", "sleep", 0.1, "key", "ctrl+q")
        self.go_to("Another program")
        self.assertEqual((self.program.wait(30), self.rating("b.jpg")), (0, b"5"))

    def open_second_window(self):
        """Opens the folder in a second window, which leaves the menus of the first one visible."""
        self.press("Disk", role="tree item")
        self.keys("ctrl+shift+o")
        self.await_window("Disk")
        xdotool("getactivewindow", "windowmove", "--sync", 0, 150)

    def test_a_menu_that_opens_late_closes_if_people_went_on_in_another_window(self):
        self.write_slowly(1)
        menu = self.see("Item").middle()
        self.open_second_window()
        self.press("b.jpg")
        xdotool("key", "3", "sleep", 0.1, "mousemove", *menu, "click", 1, "sleep", 0.1)
        self.go_to("Disk")
        xdotool("key", "Right", "key", "2")
        self.until("both photos are rated", lambda: self.rating("b.jpg") + self.rating("c.jpg") == b"32")

    def test_a_preview_is_dropped_if_people_return_to_another_window_and_go_on_there(self):
        self.write_slowly(0.5)
        self.open_another_program()
        self.open_second_window()
        self.press("c.jpg")
        self.go_to(self.main_window)
        self.await_window(self.main_window)
        self.press("b.jpg")
        self.rate_and_leave("key", "space")
        self.go_to("Disk")
        self.await_window("Disk")
        self.keys("3")
        self.until("the photo in the other window is rated", lambda: self.rating("c.jpg") == b"3")
        self.assertEqual((self.rating("b.jpg"), sorted(self.windows())), (b"5", ["Disk", self.main_window]))

    def test_ratings_reach_the_window_to_which_people_return(self):
        self.write_slowly(0.5)
        self.open_second_window()
        self.go_to(self.main_window)
        self.await_window(self.main_window)
        self.press("b.jpg")
        xdotool("key", "4", "sleep", 0.1, "key", "Right", "key", "2", "sleep", 0.1)
        self.go_to("Disk")
        time.sleep(1.5)  # in which the first window gets its keys
        self.go_to(self.main_window)
        self.keys("1")
        self.until("the last photo is rated again", lambda: self.rating("c.jpg") == b"1")
        self.assertEqual((self.rating("b.jpg"), self.front_window()), (b"4", self.main_window))

    def select_next_photo_while_cataloging(self, folder):
        self.photo(folder / "large.jpg", "5000x4000")
        for number in range(400):
            (folder / f"{number}.jpg").hardlink_to(folder / "large.jpg")
        update = {"update": GLib.Variant("b", folder == self.disk)}
        self.assertEqual(self.call("SimpleCatalog", "(sa{sv})", str(folder), update), 0)
        xdotool("key", "Right")
        self.assertTrue(self.property("catalogingInProgress"))
        self.until("the catalog is made", lambda: not self.property("catalogingInProgress"))

    def test_a_new_catalog_leaves_people_at_their_photos(self):
        self.press("b.jpg")
        self.select_next_photo_while_cataloging(self.home / "Other")
        self.see("Other")
        self.keys("4")
        self.until("the selected photo is rated", lambda: self.rating("c.jpg") == b"4")

    def test_an_update_leaves_people_at_their_photos(self):
        self.photo(self.disk / "folder/b2.jpg")
        self.catalog(self.disk, update=True)
        self.press("folder", times=2)
        self.press("a2.jpg")
        self.select_next_photo_while_cataloging(self.disk)
        self.keys("4")
        self.until("the selected photo is rated", lambda: self.rating("folder/b2.jpg") == b"4")

    def test_a_digit_that_rates_nothing_selects_nothing(self):
        (self.disk / "b.txt").write_text("between the photos")
        self.catalog(self.disk, update=True)
        self.press("b.txt")
        self.keys("1", "Right", "2")
        self.until("the next photo is rated", lambda: self.rating("c.jpg") == b"2")
        self.assertEqual(self.rating("b.jpg"), b"")

    def test_a_typed_year_selects_its_folder(self):
        for year in "2019", "2021":
            self.photo(self.disk / year / f"of{year}.jpg")
        self.catalog(self.disk, update=True)
        self.press("folder")
        self.type("2021")
        self.keys("ctrl+Down")
        self.see("of2021.jpg")
