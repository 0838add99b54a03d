"""The one way to DaVinci Resolve: the scripting module that comes with it."""

import importlib
import os
import sys
from pathlib import Path

MODULE = "DaVinciResolveScript"


class Refusal(Exception):
    """What cannot be done, in words for whoever has asked."""


def connect():
    """Resolve as it runs now. Asked for anew at each call: the user may have closed and opened it."""
    resolve = _load_module().scriptapp("Resolve")
    if resolve is None:
        raise Refusal(
            "DaVinci Resolve does not answer. Open DaVinci Resolve Studio, and set External scripting to Local "
            "in its preferences."
        )
    return resolve


def current_project(resolve):
    project = resolve.GetProjectManager().GetCurrentProject()
    if project is None:
        raise Refusal("No project is open in DaVinci Resolve.")
    return project


def text_of(arguments: dict, name: str) -> str:
    value = arguments.get(name)
    if not isinstance(value, str) or not value.strip():
        raise Refusal(f'"{name}" is missing.')
    return value


def _load_module():
    folder = _modules_folder()
    if str(folder) not in sys.path:
        sys.path.append(str(folder))
    # Resolve may have been installed since the last look.
    importlib.invalidate_caches()
    try:
        return importlib.import_module(MODULE)
    except (Exception, SystemExit) as error:
        raise Refusal(
            f"The scripting module of DaVinci Resolve cannot be used ({error}). It was looked for in {folder}. "
            "Is DaVinci Resolve Studio installed?"
        ) from error


def _modules_folder() -> Path:
    given = os.environ.get("RESOLVE_SCRIPT_API")
    if given:
        return Path(given) / "Modules"
    if sys.platform == "win32":
        data = os.environ.get("PROGRAMDATA", r"C:\ProgramData")
        api = Path(data) / "Blackmagic Design" / "DaVinci Resolve" / "Support" / "Developer" / "Scripting"
    elif sys.platform == "darwin":
        api = Path("/Library/Application Support/Blackmagic Design/DaVinci Resolve/Developer/Scripting")
    else:
        api = Path("/opt/resolve/Developer/Scripting")
    return api / "Modules"
