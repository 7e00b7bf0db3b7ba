#!/usr/bin/env python3
"""A data server of your own: python3 example.py [port]

It speaks the record protocol (see protocol.md), and invents a price of ZZOWN each second. Put yours in the place of Stock.trade."""
import random
import selectors
import socket
import struct
import sys
import time

HEADER = struct.Struct("<12s4sI32s4Ii50s50s32sHHI50sBB204x")
HEAD = struct.Struct("<5I")
TAG, BLOCK_TAG, HEARTBEAT = 0xABCD, 0x5555, 5
SUBSCRIBE, UNSUBSCRIBE, ASK_ONCE, UNSUBSCRIBE_ALL = range(4)
TYPED, MESSAGE, FEED_STATE, NO_DATA = 101, 7, 2, 4
FEED_IS_UP, UNKNOWN_SYMBOL = 0x100, 1
PROFILES = {"VESKCOMMAND_NP": 67, "VESKCOMMAND_TP": 68, "VESKCOMMAND_OP": 90, "VESKCOMMAND_HP": 104}  # and the field of the answer
SERVICES = ["NYSE,1", "NASDAQ,1"]

PACK = {
    "letter": (1, lambda value: value.encode()),
    "text": (2, lambda value: value.encode("cp1252") + b"\0"),
    "texts": (3, lambda rows: struct.pack("<HH", 4 + sum(len(row) + 5 for row in rows), len(rows))
              + b"".join(struct.pack("<HH", len(row) + 5, 1) + row.encode() + b"\0" for row in rows)),
    "count": (6, lambda value: struct.pack("<i", value)),
    "cents": (8, lambda value: struct.pack("<i", value) + b"m"),
    "time": (9, lambda value: struct.pack("<i", value)),
}


class Stock:
    def __init__(self, name, cents):
        self.name, self.previous, self.volume = name, cents, 0
        self.last = self.open = self.high = self.low = cents

    def trade(self):
        self.last += random.randint(-3, 3)
        self.high, self.low, self.volume = max(self.high, self.last), min(self.low, self.last), self.volume + 100

    def record(self, symbol, status):
        now = int(time.time())
        return typed((1, "letter", "B"), (13, "text", symbol), (36, "letter", "m"), (58, "text", self.name), (35, "text", "NYSE"),
                     (20, "cents", self.last - 1), (21, "cents", self.last + 1), (30, "count", 500), (31, "count", 300),
                     (19, "cents", self.last), (22, "cents", self.high), (23, "cents", self.low), (24, "cents", self.open),
                     (25, "cents", self.previous), (26, "cents", self.last - self.previous), (29, "count", self.volume),
                     (28, "count", 100), (16, "time", now), (215, "time", now), (17, "text", status), (15, "time", now))


STOCKS = {"ZZOWN": Stock("Own Common Stock", 1000)}


def block(kind, name, record):
    group = struct.pack("<4H", kind, 8 + len(name) + len(record), len(name), 1) + name + record
    return struct.pack("<HHII", BLOCK_TAG, 0, 12 + len(group), 1) + group


def typed(*fields):
    record = b""
    for number, kind, value in fields:
        code, pack = PACK[kind]
        record += struct.pack("<HHI", number, code, 8 + len(pack(value))) + pack(value)
    return block(TYPED, b"", record + struct.pack("<HHI", 0, 0, 8))


def message(name, kind, value, text):
    text = text.encode() + b"\0"
    return block(MESSAGE, name.encode() + b"\0",
                 struct.pack("<3H", 6 + len(text), 1, len(text)) + text + struct.pack("<IHHiiII", 0xF0000000, 0, kind, value, 0, 0, 0))


class Client:
    def __init__(self, connection):
        self.connection, self.input, self.known, self.sent, self.symbols = connection, b"", False, 0, set()

    def send(self, block):
        self.sent += 1
        self.connection.sendall(HEAD.pack(TAG, 0, HEAD.size + len(block), self.sent, int(time.time())) + block)

    def receive(self):
        data = self.connection.recv(65536)
        if not data:
            raise ConnectionError
        self.input += data
        if not self.known and len(self.input) >= HEADER.size:
            theirs = HEADER.unpack(self.take(HEADER.size))  # theirs[9] and [10] are user and password: here everybody may come in
            self.connection.sendall(HEADER.pack(theirs[0], b"*v02", HEADER.size, b"Example", int(time.time()), 0, 12, 2, 0, theirs[9], b"", b"", 200, 2, 0,
                                                b"", HEARTBEAT, 3))
            self.known = True
        while self.known and len(self.input) >= HEAD.size:
            tag, kind, length, _, _ = HEAD.unpack_from(self.input)
            if tag != TAG or length < HEAD.size:
                raise ConnectionError
            if len(self.input) < length:
                return
            self.answer(kind, self.take(length)[HEAD.size:].split(b"\0")[0].decode("cp1252").split("[")[0].strip())

    def take(self, size):
        taken, self.input = self.input[:size], self.input[size:]
        return taken

    def answer(self, kind, text):
        if text.startswith("101,"):  # fields as text, number and value in turn; 59 is the command
            words = text.split(",")
            text = dict(zip(words[1::2], words[2::2])).get("59", "")
        if kind == UNSUBSCRIBE_ALL:
            self.symbols.clear()
        elif kind == UNSUBSCRIBE:
            self.symbols.discard(text)
        elif text.rstrip("U") in PROFILES:
            self.send(typed((1, "letter", "Z"), (13, "text", text), (73, "count", 0), (82, "count", 0), (PROFILES[text.rstrip("U")], "texts", SERVICES)))
        elif text == "MESSAGE_STATUS":
            self.send(message(text, FEED_STATE, FEED_IS_UP, "Status. "))
        elif text in STOCKS:
            self.send(STOCKS[text].record(text, "G@@@@@"))  # the image
            if kind == SUBSCRIBE:
                self.symbols.add(text)
        elif text and not text.startswith(("MESSAGE_", "VESKCOMMAND_", "LIST_", "ALL_", "$DK")):
            self.send(message(text, NO_DATA, UNKNOWN_SYMBOL, "No Data."))


def main():
    listener = socket.create_server(("127.0.0.1", int(sys.argv[1]) if len(sys.argv) > 1 else 0))
    print("listening on port", listener.getsockname()[1], flush=True)
    selector, tick = selectors.DefaultSelector(), time.time()
    selector.register(listener, selectors.EVENT_READ)
    while True:
        for key, _ in selector.select(max(0, tick - time.time())):
            if key.fileobj is listener:
                connection, _ = listener.accept()
                selector.register(connection, selectors.EVENT_READ, Client(connection))
            else:
                serve(selector, key, key.data.receive)
        if time.time() < tick:
            continue
        tick = time.time() + 1
        for stock in STOCKS.values():
            stock.trade()
        for key in [key for key in selector.get_map().values() if key.data and key.data.known]:
            serve(selector, key, lambda: [key.data.send(STOCKS[symbol].record(symbol, "F@@@@H")) for symbol in key.data.symbols]
                  or key.data.send(message("MESSAGE_STATUS", FEED_STATE, FEED_IS_UP, "Status. ")))


def serve(selector, key, action):
    try:
        action()
    except OSError:
        selector.unregister(key.fileobj)
        key.fileobj.close()


if __name__ == "__main__":
    main()
