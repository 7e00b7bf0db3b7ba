"""A data manager that hangs as it comes up doesn't hold up the program: its clock goes on, and the status line says what it waits for.
Told to end while it hangs, it does so once it wakes."""
import threading
from desk import Desk


class HangingDesk(Desk):
    def start(self):
        threading.Thread(target=self.freeze, args=["daskel"]).start()  # as soon as it says where it runs
        super().start()


with HangingDesk() as desk:
    opened, _ = desk.status()
    desk.sees("Waiting for the data *")
    desk.until(lambda: desk.status()[0] > opened + 5, "a clock that goes on")
    desk.thaw("daskel")
    desk.until(desk.has_quotes, "quotes")

    daskel = desk.server("daskel")
    desk.freeze("daskel")
    desk.end()
    desk.thaw("daskel")
    desk.until(lambda: not desk.is_own(daskel), "the data manager's end")
