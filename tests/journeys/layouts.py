"""Files with the columns of a window, which it takes over as its default layout."""
import struct

CELLS = 25  # in each row of a single quote


def element(code, pack, *values):
    return bytes([code]) + struct.pack("<" + pack, *values)


def short(value):
    return element(1, "H", value & 0xFFFF)


def long(*values):
    return b"".join(element(2, "i", value) for value in values)


def block(*parts):
    body = b"".join(parts)
    return element(0xB8, "I", len(body)) + body


FONT = element(8, "B5i8B32s", 60, -11, 0, 0, 0, 400, *[0] * 8, b"Arial")


def sheet(fields, width):
    columns = b"".join(short(width) + short(field) for field in fields)
    return b"\1\0" + block(element(0, "B", 0), FONT, short(len(fields)), columns, long(1), short(60), long(1))


def montage(fields, width):
    """With a line for each call and put at the money."""
    both_sides, at_the_money, single = 3, 1, 1
    columns = block(short(len(fields)), *(block(short(width), short(field), short(both_sides)) for field in fields))
    return b"\1\0" + block(element(0, "B", 1), block(), FONT, *[block(), columns] * 6, long(1, 0, 0, at_the_money, single, 0, 1), short(60), long(1, 0, 0, 0))


def single_quote(fields, width):
    edges = [edge for column in range(CELLS) for edge in (column * width, (column + 1) * width)]
    cells = (block(long(place % CELLS, place // CELLS), short(field)) for place, field in enumerate(fields))
    return b"\1\0" + block(long(100), block(FONT), block(long(CELLS, *edges)), block(long(len(fields)), *cells))
