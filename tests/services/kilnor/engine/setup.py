"""The setup of the practice engine: seven steps, with real downloads of small files."""

import argparse
import json
import os
import re
import shutil
import subprocess
import sys
import urllib.request
from pathlib import Path

import practice

HERE = Path(__file__).resolve().parent
HUB, MODELSCOPE = practice.wishes()["hub"], practice.wishes()["modelScope"]
HF_FILE = re.compile(r"https?://[^/]+/(?P<repo>[^/]+/[^/]+)/resolve/[^/]+/(?P<path>.+)")
HF_REVISIONS = {"practice/model": "pinned"}


def say(text=""):
    print(text)


def ok(text):
    say(f"  [ok] {text}")


def warn(text):
    say(f"  [!]  {text}")


def fail(text, hint):
    say(f"\n  [X]  {text}\n       {hint}\n\nSetup stopped.")
    sys.exit(1)


def done(path):
    return Path(f"{path}.done").exists()


def mark(path, text=""):
    Path(f"{path}.done").write_text(text)


def hf_unpinned(url):
    return url.replace("/pinned/", "/main/")


def ms_url(repo, path):
    return f"{MODELSCOPE}/{repo}/resolve/main/{path}"


def ms_meta(repo, path):
    try:
        with urllib.request.urlopen(f"{MODELSCOPE}/meta") as answer:
            return tuple(json.load(answer))
    except OSError:
        return None


def download(url, dst, what=None):
    """Over one connection, from where its own part ends."""
    part = Path(f"{dst}.part")
    have = part.stat().st_size if part.exists() else 0
    practice.tell("own download", {"name": dst.name, "have": have})
    with urllib.request.urlopen(urllib.request.Request(url, headers={"Range": f"bytes={have}-"})) as answer:
        with open(part, "ab" if answer.status == 206 else "wb") as file:
            shutil.copyfileobj(answer, file)
    part.replace(dst)
    mark(dst)


def run(cmd, cwd=None, env=None, check=True, quiet=False):
    if subprocess.run(cmd, cwd=cwd, env=env).returncode and check:
        fail("a command failed", "see above")


def step(number, title):
    say(f"\n=== Step {number}: {title} ===")
    wishes = practice.wishes()
    print(wishes.get("prints", {}).get(str(number), ""), end="")
    practice.pass_by(f"step {number}")
    if wishes.get("failAt") == number:
        fail("the practice engine was told to fail", "tell it otherwise")


def arguments():
    parser = argparse.ArgumentParser()
    for name in ("family", "model", "vision", "data-dir", "port", "context", "source", "experimental-speed-projection"):
        parser.add_argument(f"--{name}")
    for name in ("yes", "no-browser", "no-start"):
        parser.add_argument(f"--{name}", action="store_true")
    return parser.parse_args()


def main():
    args = arguments()
    index, proxy = map(os.environ.get, ("PIP_INDEX_URL", "HTTPS_PROXY"))
    practice.tell("setup", {"args": sys.argv[1:], "index": index, "proxy": proxy, "pid": os.getpid()})
    data = Path(args.data_dir)
    size = args.model if args.family == "qwen" else f"{args.family}-{args.model}"
    for number, title in enumerate(("Checking this PC", "Your choices", "Python packages", "The engine"), 1):
        step(number, title)
    data.mkdir(exist_ok=True)
    download(f"{practice.SERVICE}/engine.bin", data / "engine.bin", "engine")
    step(5, "The model")
    download(f"{HUB}/practice/model/resolve/pinned/part1.gguf", data / "models" / size / "part1.gguf")
    step(6, "Preparing the model")
    if practice.wishes().get("tensors"):
        run([sys.executable, str(HERE / "tools" / "mtp_fetch.py"), "fetch", str(data / "mtp")])
    step(7, "Run settings")
    launch = {
        "args": ["--mmproj"] * (args.vision == "yes") + ["--control-vector-scaled"] * bool(args.experimental_speed_projection),
        "sampling": {"temperature": 0.7},
        "model": f"qwen3.8-flash-next-{size.lower()}",
        "context": int(args.context or 65536),
    }
    (HERE / f"kilnor-{size.lower()}.json").write_text(json.dumps(launch))
    return 0


if __name__ == "__main__":
    sys.exit(main())
