"""On a busy machine the desktop puts its frame late around the main window. What is in it fills it all the same, and it stands where it was."""
import signal
import time

from desk import Desk


def start_on_busy_desktop(desk):
    desk.process = desk.run(str(desk.installation / "bin" / desk.program))
    desk.until(lambda: desk.find(kind="RavoltMain"), "the main window")
    desk.window_manager.send_signal(signal.SIGSTOP)
    time.sleep(1)  # it may hold the whole screen meanwhile, so that nobody can look
    desk.window_manager.send_signal(signal.SIGCONT)
    desk.gets_keys("Ravolt *")


def place(desk):
    main = desk.sees(kind="RavoltMain")
    return main.left, main.top, main.width, main.height


def click_maximize(desk):
    desk.point("File")  # the window comes to rest in its frame
    main = desk.sees(kind="RavoltMain")
    desk.click((main.left + main.width - 27, main.top - 10))  # the middle one of its title's buttons


with Desk() as desk:
    desk.end()
    start_on_busy_desktop(desk)
    main, status = desk.sees(kind="RavoltMain"), lambda: desk.sees("Ready")
    desk.until(lambda: status().top > main.top + main.height - 40, "the status line at the window's lower edge")

    click_maximize(desk)
    desk.until(lambda: place(desk)[2] < main.width, "a smaller window")
    desk.press("ctrl+s")  # its windows have other places now
    desk.sees_no("Ravolt *[*]", kind="RavoltMain")
    evening = place(desk)
    desk.end()
    start_on_busy_desktop(desk)
    desk.until(lambda: place(desk) == evening, f"the window at {evening}")

    click_maximize(desk)
    desk.until(lambda: place(desk)[2] > evening[2], "a window that fills the screen")
    desk.press("ctrl+s")
    desk.sees_no("Ravolt *[*]", kind="RavoltMain")
    desk.end()
    start_on_busy_desktop(desk)
    click_maximize(desk)
    desk.until(lambda: place(desk) == evening, f"the window at {evening} again")
