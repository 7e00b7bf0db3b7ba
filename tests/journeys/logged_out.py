"""A desktop that shuts down asks nobody: what wasn't saved is offered at the next start."""
import signal
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.type("MSFT,D\n")
    desk.sees("*MSFT,D --*")
    desk.process.send_signal(signal.SIGTERM)
    desk.process.wait()

    desk.start()
    desk.click("Yes")
    desk.sees("*MSFT,D --*")
    desk.sees("Ravolt *Welcome To Ravolt Plus 6.0' *")
