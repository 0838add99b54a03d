"""Plays the scripting module of DaVinci Resolve: what it holds lies in a file, which a test may change."""

import json
import os
import time
from pathlib import Path

FILE = Path(os.environ["RESOLVE_SCRIPT_API"]) / "resolve.json"

# The real one prints too.
print("Resolve says hello")


def read():
    return json.loads(FILE.read_text("utf-8"))


def change(**fields):
    FILE.write_text(json.dumps({**read(), **fields}), "utf-8")


def scriptapp(_name):
    return Resolve() if read()["isOpen"] else None


class Resolve:
    def GetProductName(self):
        return "DaVinci Resolve Studio"

    def GetVersionString(self):
        return read()["version"]

    def GetCurrentPage(self):
        return read()["page"]

    def OpenPage(self, page):
        change(page=page)
        return True

    def GetProjectManager(self):
        return ProjectManager()


class ProjectManager:
    def GetProjectListInCurrentFolder(self):
        return list(read()["projects"])

    def GetCurrentProject(self):
        return Project() if read()["current"] else None

    def SaveProject(self):
        change(saved=[*read()["saved"], read()["current"]])
        return True

    def LoadProject(self, name):
        if name not in read()["projects"]:
            return None
        change(current=name)
        return Project()

    def CreateProject(self, name):
        change(projects={**read()["projects"], name: []}, current=name)
        return Project()


class Project:
    def GetName(self):
        return read()["current"]

    def GetMediaPool(self):
        return MediaPool()


class MediaPool:
    def GetRootFolder(self):
        return Folder()

    def ImportMedia(self, paths):
        time.sleep(read()["importSeconds"])
        state = read()
        state["projects"][state["current"]] += paths
        change(projects=state["projects"])
        return [Clip(path) for path in paths]


class Folder:
    def GetName(self):
        return "Master"

    def GetSubFolderList(self):
        return []

    def GetClipList(self):
        state = read()
        return [Clip(path) for path in state["projects"][state["current"]]]


class Clip:
    def __init__(self, path):
        self.path = path

    def GetName(self):
        return os.path.basename(self.path)

    def GetClipProperty(self, _name):
        return self.path
