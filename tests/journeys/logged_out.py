"""A desktop that shuts down asks nobody: what wasn't saved is offered at the next start, until it is saved or declined."""
import signal
from desk import Desk

OFFER = "Ravolt was ended*"


def log_out(desk):
    desk.process.send_signal(signal.SIGTERM)
    desk.process.wait()


with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.type("MSFT,D\n")
    desk.sees("*MSFT,D --*")
    for _ in range(2):  # the second time nothing was changed since
        log_out(desk)
        desk.start()
        desk.sees(OFFER)
        desk.click("Yes")
        desk.sees("*MSFT,D --*")
        desk.sees("Ravolt *Welcome To Ravolt Plus 6.0' *")
    desk.press("ctrl+s")
    desk.until(lambda: list(desk.home.rglob("Welcome*.rvw")), "the saved workspace")

    desk.type("IBM\n")
    desk.sees("*IBM,D --*")
    log_out(desk)
    desk.start()
    desk.sees(OFFER)
    desk.click("No")
    desk.sees("*MSFT,D --*")
    log_out(desk)
    desk.start()
    desk.sees("*MSFT,D --*")
    assert not desk.find(OFFER)

    # What he has just declined isn't offered, though the logout comes while the next question stands.
    desk.type("IBM\n")
    desk.sees("*IBM,D --*")
    desk.press("alt+F4")
    desk.click("No", inside="Save Workspace")
    desk.answer("Close Data Manager Now?", "Escape")  # he stays
    desk.press("alt+F4")
    desk.click("No", inside="Save Workspace")
    desk.sees("Close Data Manager Now?")
    log_out(desk)
    desk.start()
    desk.sees("*MSFT,D --*")
    assert not desk.find(OFFER)
