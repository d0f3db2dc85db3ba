"""The server of the practice engine. Its model always says the same."""

import argparse
import json
import os
import sys
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent.parent))
import practice

parser = argparse.ArgumentParser()
for name in ("engine", "config", "port", "idle-unload"):
    parser.add_argument(f"--{name}")
for name in ("lazy", "fit-max-tokens"):
    parser.add_argument(f"--{name}", action="store_true")
args = parser.parse_args()
launch = json.loads(Path(args.config).read_text())
health = {
    "service": "kilnor",
    "loaded": False,
    "model": launch["model"],
    "max_context": launch["context"],
    "images": "--mmproj" in launch["args"],
}


class Requests(BaseHTTPRequestHandler):
    def do_GET(self):
        self.send(health)

    def do_POST(self):
        body = json.loads(self.rfile.read(int(self.headers["Content-Length"])))
        practice.tell(self.path, body)
        if self.path == "/load":
            self.load()
        elif self.path == "/unload":
            health["loaded"] = False
            self.send({})
        elif health["loaded"]:
            practice.pass_by("answer")
            self.send({"choices": [{"message": {"content": "Hello from the engine"}, "finish_reason": "stop"}]})
        else:
            self.send({"error": {"message": "no model is loaded"}}, 400)

    def load(self):
        practice.pass_by("load")
        wish = practice.wishes().get("load", {})
        if "refuses" in wish:
            self.send({"error": {"message": wish["refuses"]}}, 500)
        elif "raises" in wish:
            # As the real one does: the connection closes, and Python's server prints the traceback.
            raise RuntimeError(wish["raises"])
        elif "dies" in wish:
            print(wish["dies"], end="")
            os._exit(3)
        else:
            health["loaded"] = True
            self.send({})

    def send(self, answer, status=200):
        body = json.dumps(answer).encode()
        self.send_response(status)
        self.send_header("Content-Type", "application/json")
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


practice.tell("server", {"args": sys.argv[1:], "pid": os.getpid()})
practice.pass_by("start")
ThreadingHTTPServer(("127.0.0.1", int(args.port)), Requests).serve_forever()
