#!/usr/bin/env python3
"""Plays a client against the simulated instrument with hand-written bytes: check_simulator.py PROGRAM"""

import atexit
import socket
import struct
import subprocess
import sys
import time

CONTROL = 19386


def expect(condition, what):
    if not condition:
        sys.exit(f"FAILED: {what}")


def connect(port, tries=100):
    for _ in range(tries):
        try:
            return socket.create_connection(("127.0.0.1", port), timeout=5)
        except ConnectionRefusedError:
            time.sleep(0.05)
    sys.exit(f"FAILED: nothing listens on {port}")


def frame(code, payload=b""):
    return struct.pack("<II", code, len(payload)) + payload


def receive(link, size):
    data = b""
    while len(data) < size:
        piece = link.recv(size - len(data))
        expect(piece, "the instrument closed the connection")
        data += piece
    return data


def receive_frame(link):
    code, length = struct.unpack("<II", receive(link, 8))
    return code, receive(link, length)


class Simulator:
    def __init__(self, program, *options):
        self.process = subprocess.Popen([program, "--control", str(CONTROL), *options], stdout=subprocess.PIPE)
        atexit.register(self.process.kill)
        self.control = connect(CONTROL).makefile("rw")
        self.command = self.data = None

    def ask(self, line):
        self.control.write(line + "\n")
        self.control.flush()
        return self.control.readline().strip()

    def open(self, port=9386):
        self.command = connect(port)
        self.data = connect(port)

    def send(self, code, payload=b""):
        self.command.sendall(frame(code, payload))

    def finish(self, expected_exit):
        for link in (self.command, self.data):
            if link:
                link.close()
        expect(self.ask("expect-idle") == "ok", "idle after the client left")
        self.ask("quit")
        output = self.process.communicate()[0].decode()
        expect(self.process.returncode == expected_exit, f"exit code {self.process.returncode}\n{output}")
        return output


def record(cells):
    groups = (bytes(16) + b"\x00\x01" * 16 + b"\x10" + b"\x00\x01" * 16) * 4
    return groups + bytes([0, 0, 0, 30, 129, 0, 0, 0, cells, 0, 7])


def upload(simulator, cells):
    simulator.send(0x1000, struct.pack("<H", len(cells)))
    simulator.send(0x1003, b"".join(record(c) for c in cells))
    simulator.send(0x1001, struct.pack(f"<{len(cells)}H", *(2 * c for c in cells)))


def ramp(cells, number):
    return [(7 * b + i + 13 * number) % 512 for b, c in enumerate(cells) for i in range(2 * c)]


def check_direct(program):
    simulator = Simulator(program)
    search = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
    search.settimeout(5)
    request = bytes.fromhex("0010000000000000")
    search.sendto(request, ("127.0.0.1", 11026))
    idle = bytes.fromhex("00200000 0c000000 0800 530049004d003100 00 00")
    expect(search.recv(100) == idle, "answer to the search")

    simulator.open()
    simulator.send(0x1009, struct.pack("<h", 2))
    simulator.send(0x1006, struct.pack("<i", 1))
    expect(receive_frame(simulator.data) == (0x2002, b"\x02"), "acknowledged mode")
    search.sendto(request, ("127.0.0.1", 11026))
    expect(search.recv(100)[-2] == 1, "busy while a client is connected")

    cells = [200, 84, 1]
    upload(simulator, cells)
    simulator.send(0x1010, struct.pack("<H", 2))
    simulator.send(0x1030)  # a start and a request at once give one frame
    for number in range(3):
        code, payload = receive_frame(simulator.data)
        expect(code == 0x1000, "frame code")
        expect(list(struct.unpack(f"<{len(payload) // 2}h", payload)) == ramp(cells, number), f"samples of frame {number}")
        simulator.data.settimeout(0.1)
        try:
            simulator.data.recv(1)
            sys.exit("FAILED: a frame that nobody asked for")
        except TimeoutError:
            simulator.data.settimeout(5)
        simulator.send(0x1030)
    receive_frame(simulator.data)

    simulator.send(0x1020)
    names = bytes.fromhex("0200440065006600610075006c007400000045004e00430031000000")
    expect(receive_frame(simulator.data) == (0x1005, names), "encoder names")

    simulator.ask("fault cut-payload")
    simulator.send(0x1030)
    receive(simulator.data, 8 + 1140 // 2)
    expect(simulator.data.recv(1) == b"", "closed inside a frame")
    simulator.finish(0)


def check_queued(program):
    simulator = Simulator(program, "--model", "m600t", "--conv-channels", "2")
    simulator.open()
    simulator.send(0x3004)
    expect(receive_frame(simulator.data) == (0x4002, b"\x02\x00"), "number of conventional channels")
    simulator.send(0x300A, bytes([1, 1, 0, 0, 0, 0, 0, 0]))
    code, layout = receive_frame(simulator.data)
    expect((code, struct.unpack("<4i", layout[:16])) == (0x4001, (0, 400, 400, 400)), "conventional layout")
    upload(simulator, [200])
    simulator.send(0x104F, struct.pack("<f", 100.0))
    simulator.send(0x3003, struct.pack("<h", -1))
    simulator.send(0x3008, struct.pack("<h", 7))
    simulator.send(0x3005)
    simulator.send(0x1010, struct.pack("<H", 2))
    sizes = {0x1000: 800, 0x4000: 15 + 1600}
    codes = []
    for _ in range(20):
        code, payload = receive_frame(simulator.data)
        expect(len(payload) == sizes[code], f"size of frame {code:#x}")
        codes.append(code)
    expect(codes.count(0x4000) == 10, "one conventional frame for each phased-array frame")
    simulator.finish(0)


def check_violations(program):
    """Every line breaks the protocol once; a check that lets one pass is worth nothing."""
    breaches = [
        (0x1000, b"\0\0"),
        (0x1003, record(0)),
        (0x1003, bytes(334)),
        (0x1001, struct.pack("<H", 402)),
        (0x1004, struct.pack("<h", 15)),
        (0x1008, bytes(5)),
        (0x1022, b"A\0B\0" + bytes(3)),
        (0x1999, b""),
        (0x3004, b""),
    ]
    simulator = Simulator(program)
    simulator.open()
    simulator.send(0x1000, struct.pack("<H", 1))
    for code, payload in breaches:
        before = int(simulator.ask("status").split("violations=")[1])
        if code != 0x1000:
            simulator.send(0x1000, struct.pack("<H", 1))
        simulator.send(code, payload)
        simulator.send(0x1020)
        while receive_frame(simulator.data)[0] != 0x1005:
            pass
        found = int(simulator.ask("status").split("violations=")[1]) - before
        expect(found == 1, f"{found} violations for command {code:#x} {payload[:8].hex()}")
    upload(simulator, [200])
    simulator.send(0x1001, struct.pack("<H", 100))  # doesn't fit the record
    output = simulator.finish(1)
    expect("100 samples for 200 cells" in output, "sample counts against records")


for check in (check_direct, check_queued, check_violations):
    check(sys.argv[1])
print("ok")
