"""A pseudo-terminal whose far end is this process's standard input and output.

Usage: serial-line.py LINK
It ends, and the port goes away, when its input ends. Input is raw. Output comes in frames: rate and length as 32-bit
numbers, then the bytes. A frame without bytes tells that the port was opened, set to another rate, or closed (rate 0).
"""
import fcntl
import os
import select
import signal
import struct
import sys
import termios
import time
import tty

TCGETS2 = 0x802C542A
LARGEST_BACKLOG = 65536

# The process at the other end gets the same signals and ends this one when it has finished.
signal.signal(signal.SIGINT, signal.SIG_IGN)
signal.signal(signal.SIGTERM, signal.SIG_IGN)

link = sys.argv[1]
master, slave = os.openpty()
tty.setraw(slave)
os.set_blocking(master, False)
name = os.ttyname(slave)
os.close(slave)
if os.path.islink(link):
    os.unlink(link)
os.symlink(name, link)


def read_rate():
    # The output speed is the last field of struct termios2; other calls don't know rates like 625000.
    return struct.unpack_from("I", fcntl.ioctl(master, TCGETS2, bytes(44)), 40)[0]


def report(rate, data=b""):
    os.write(1, struct.pack("<II", rate, len(data)) + data)


def discard_unread():
    # What the last user left unread would greet the next one; a real port forgets it.
    port = os.open(name, os.O_RDWR | os.O_NOCTTY | os.O_NONBLOCK)
    termios.tcflush(port, termios.TCIFLUSH)
    os.close(port)


rate = 0
backlog = b""
poll = select.poll()
poll.register(master, select.POLLIN)
try:
    report(0)
    while True:
        poll.register(0, select.POLLIN if len(backlog) < LARGEST_BACKLOG else 0)
        events = dict(poll.poll(2 if backlog else 10))
        data = b""
        try:
            if events.get(master, 0) & select.POLLIN:
                data = os.read(master, 65536)
        except OSError:
            pass
        if data:
            rate = read_rate()
            report(rate, data)
        elif events.get(master, 0) & select.POLLHUP:
            backlog = b""
            if rate:
                rate = 0
                discard_unread()
                report(0)
            time.sleep(0.005)
        elif read_rate() != rate:
            rate = read_rate()
            report(rate)
        if events.get(0, 0):
            received = os.read(0, 65536)
            if not received:
                break
            if rate:
                backlog += received
        if backlog:
            try:
                backlog = backlog[os.write(master, backlog):]
            except BlockingIOError:
                pass
except BrokenPipeError:
    pass
finally:
    if os.path.islink(link) and os.readlink(link) == name:
        os.unlink(link)
