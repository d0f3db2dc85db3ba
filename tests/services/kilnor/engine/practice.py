"""The practice engine's line to the test: it asks what it is to do, and tells what it was asked."""

import json
import time
import urllib.request
from pathlib import Path

SERVICE = Path(__file__).with_name("service.txt").read_text()
direct = urllib.request.build_opener(urllib.request.ProxyHandler({}))


def wishes():
    return json.load(direct.open(f"{SERVICE}/wishes"))


def tell(what, value=None):
    direct.open(f"{SERVICE}/told", json.dumps([what, value]).encode()).close()


def pass_by(point):
    """Waits here for as long as the test wants."""
    while wishes().get("holdAt") == point:
        time.sleep(0.05)
