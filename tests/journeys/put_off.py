"""What a shutdown has kept and he puts off comes back, whatever he opens and saves meanwhile, and each start asks once."""
import signal
from desk import Desk


def log_out(desk):
    desk.process.send_signal(signal.SIGTERM)
    desk.process.wait()


def put_off(desk, workspace):
    offer = desk.sees(f"Ravolt was ended*changes to {workspace} *").text
    desk.click("Cancel")
    desk.sees_no(offer)


with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.type("MSFT,D\n")
    desk.sees("*MSFT,D --*")
    log_out(desk)
    desk.start()
    put_off(desk, "Welcome To Ravolt Plus 6.0")
    desk.sees("*XYZ,5 --*")

    # A workspace of his own, which the next start opens.
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "New", "Bar Chart")
    desk.until(desk.windows, "a chart")
    desk.type("IBM,D\n")
    desk.sees("*IBM,D --*")
    desk.press("ctrl+s")
    desk.gets_keys("Save As")
    desk.type("P & L\n")
    desk.sees("Ravolt *'P & L'")
    desk.type("KO\n")
    desk.sees("*KO,D --*")
    desk.press("alt+F4")
    desk.sees("Save changes to P & L[?]")
    log_out(desk)

    # The latest comes first. What he has put off isn't asked again when he comes back to it.
    desk.start()
    put_off(desk, "P & L")
    put_off(desk, "Welcome To Ravolt Plus 6.0")
    desk.sees("*IBM,D --*")
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "*P & L*")
    desk.sees("*IBM,D --*")
    log_out(desk)

    desk.start()
    put_off(desk, "P & L")
    desk.sees("Ravolt was ended*")
    desk.click("Yes")
    desk.sees("*MSFT,D --*")
