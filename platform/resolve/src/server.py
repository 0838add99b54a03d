"""A tool server for DaVinci Resolve. It speaks MCP over standard input and output."""

import json
import os
import queue
import sys
import threading
import time
from pathlib import Path

PACKAGE = Path(__file__).resolve().parent.parent
sys.path.insert(0, str(PACKAGE / "scripts"))

import media_pool  # noqa: E402
import project_manager  # noqa: E402
import resolve_control  # noqa: E402
from resolve_api import Refusal, connect  # noqa: E402

TOOLS = {
    "resolve_control": resolve_control,
    "project_manager": project_manager,
    "media_pool": media_pool,
}
VERSION_QUESTION = ("resolve_control", {"action": "get_version"})
# An import may take long. What works for longer than this does not count as work any more.
LONGEST_WORK_S = 600


class Worker:
    """Resolve takes one call after another, always from the same thread. Meanwhile the server goes on answering."""

    def __init__(self, answer):
        self.answer = answer
        self.calls = queue.Queue()
        # The calls that have not begun. One that is cancelled is no longer among them.
        self.waiting = set()
        self.busy_since = None
        self.version = None
        threading.Thread(target=self.run, daemon=True).start()

    def add(self, request_id, name, arguments):
        busy_since = self.busy_since
        # Who only wants to know whether Resolve is there must not wait until it has imported a film.
        if busy_since and self.version and (name, arguments) == VERSION_QUESTION:
            if time.monotonic() - busy_since < LONGEST_WORK_S:
                self.answer(request_id, self.version)
                return
        self.waiting.add(request_id)
        self.calls.put((request_id, name, arguments))

    def cancel(self, request_id):
        self.waiting.discard(request_id)

    def run(self):
        while True:
            request_id, name, arguments = self.calls.get()
            if request_id not in self.waiting:
                continue
            self.waiting.discard(request_id)
            self.busy_since = time.monotonic()
            result = call_tool(name, arguments)
            if (name, arguments) == VERSION_QUESTION:
                self.version = None if result["isError"] else result
            self.busy_since = None
            self.answer(request_id, result)


def call_tool(name, arguments):
    try:
        actions = TOOLS[name].ACTIONS
        action = arguments.get("action")
        if action not in actions:
            raise Refusal(f'Unknown action "{action}". Known actions: {", ".join(actions)}')
        text, failed = json.dumps(actions[action](connect(), arguments), ensure_ascii=False), False
    except Refusal as refusal:
        text, failed = str(refusal), True
    except Exception as error:
        # Resolve was closed in the middle of a call, or its module has another idea of it.
        text, failed = f"DaVinci Resolve did not do it: {error}", True
    return {"content": [{"type": "text", "text": text}], "isError": failed}


def describe_tool(name, tool):
    action = {"type": "string", "enum": list(tool.ACTIONS)}
    schema = {"type": "object", "properties": {"action": action, **tool.PARAMETERS}, "required": ["action"]}
    return {"name": name, "description": tool.DESCRIPTION, "inputSchema": schema}


def main():
    # Resolve's module and library print at will. That must not end up among the answers.
    answers = os.fdopen(os.dup(1), "wb")
    os.dup2(2, 1)
    turn = threading.Lock()

    def send(message):
        with turn:
            answers.write(json.dumps({"jsonrpc": "2.0", **message}).encode() + b"\n")
            answers.flush()

    def answer(request_id, result):
        send({"id": request_id, "result": result})

    def refuse(request_id, code, message):
        send({"id": request_id, "error": {"code": code, "message": message}})

    worker = Worker(answer)
    identity = json.loads((PACKAGE / "package.json").read_text("utf-8"))
    server = {"name": identity["name"], "version": identity["version"]}

    def handle(message):
        method, request_id = message.get("method"), message.get("id")
        params = message.get("params") or {}
        if method == "notifications/cancelled":
            worker.cancel(params.get("requestId"))
        elif request_id is None or method is None:
            return
        elif method == "initialize":
            version = params.get("protocolVersion", "2025-06-18")
            answer(request_id, {"protocolVersion": version, "capabilities": {"tools": {}}, "serverInfo": server})
        elif method == "ping":
            answer(request_id, {})
        elif method == "tools/list":
            answer(request_id, {"tools": [describe_tool(name, tool) for name, tool in TOOLS.items()]})
        elif method == "tools/call" and params.get("name") in TOOLS:
            worker.add(request_id, params["name"], params.get("arguments") or {})
        elif method == "tools/call":
            refuse(request_id, -32602, f'Unknown tool "{params.get("name")}"')
        else:
            refuse(request_id, -32601, f'Unknown method "{method}"')

    for line in sys.stdin.buffer:
        try:
            message = json.loads(line)
        except ValueError:
            refuse(None, -32700, "This is no JSON")
            continue
        if isinstance(message, dict):
            handle(message)
    # Whoever has asked is gone. A call in which Resolve hangs must not keep this process.
    os._exit(0)


if __name__ == "__main__":
    main()
