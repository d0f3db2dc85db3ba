"""Takes slices out of the model's file. Its own `fetch` is the one that Tavrin's helper replaces."""

import hashlib
import os
import sys
import urllib.request
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent.parent))
import practice

TENSORS = practice.wishes()["tensors"]
REPO = f"{os.environ.get('HF_ENDPOINT') or practice.wishes()['hub']}/practice/model/resolve/pinned/"
SHA256 = {row["name"]: row["sha"] for row in TENSORS}


def pinned():
    return True


def inventory(out):
    return [{**row, "end": row["start"] + row["bytes"] - 1, "shard": "part1.gguf"} for row in TENSORS]


def get(url, start, end):
    with urllib.request.urlopen(urllib.request.Request(url, headers={"Range": f"bytes={start}-{end}"})) as answer:
        return answer.read()


def sha256_of(path):
    return hashlib.sha256(Path(path).read_bytes()).hexdigest()


def fetch(out, only=None):
    sys.exit("fetched one by one")


def main():
    practice.tell("tensors from", REPO)
    fetch(sys.argv[2])


if __name__ == "__main__":
    main()
