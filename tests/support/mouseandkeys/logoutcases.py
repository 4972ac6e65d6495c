"""Before an X11 session ends, it asks its programs."""
import os

from loginsession import LoginSession
from person import Person


class LogoutCases(Person):
    def setUp(self):
        self.login = LoginSession()
        os.environ["SESSION_MANAGER"] = self.login.address
        super().setUp()

    def test_people_are_asked_before_they_lose_a_catalog(self):
        self.photo(self.home / "Trip/one.jpg")
        self.catalog(self.home / "Trip")
        self.press("Trip")
        self.press("Comment", role="text")
        self.type("On the ")
        self.photo(self.disk / "large.jpg", "5000x4000")
        for number in range(3000):
            (self.disk / f"{number}.jpg").hardlink_to(self.disk / "large.jpg")
        self.call("SimpleCatalog", "(sa{sv})", str(self.disk), {})
        for answer, may_end in ("Cancel", False), ("Quit", True):
            self.login.log_out()
            self.see("Some tasks are still running.*")
            self.press(answer)
            self.until(f"the session hears '{answer}'", lambda: self.login.agreed == may_end)
            if not may_end:
                self.await_window(self.main_window)
                self.type("road")
        self.assertEqual(self.program.wait(30), 0)
        trip, = self.database.glob("Trip.*")
        self.assertTrue(b"On the road" in trip.read_bytes(), "people can type on where they were")
