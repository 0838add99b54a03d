"""The media of the project that is open in Resolve."""

import os

from resolve_api import Refusal, current_project


def list_media(resolve, arguments):
    folder = current_project(resolve).GetMediaPool().GetRootFolder()
    for name in _names_of(arguments.get("folder")):
        folder = next((inner for inner in folder.GetSubFolderList() or [] if inner.GetName() == name), None)
        if folder is None:
            raise Refusal(f'The media pool has no folder "{arguments["folder"]}".')
    return {
        "folders": [inner.GetName() for inner in folder.GetSubFolderList() or []],
        "media": [
            {"name": clip.GetName(), "path": clip.GetClipProperty("File Path")}
            for clip in folder.GetClipList() or []
        ],
    }


def import_media(resolve, arguments):
    paths = arguments.get("paths")
    if not isinstance(paths, list) or not paths or not all(isinstance(path, str) for path in paths):
        raise Refusal('"paths" must be a list of files.')
    missing = [path for path in paths if not os.path.isabs(path) or not os.path.exists(path)]
    if missing:
        raise Refusal(f"Not found (a whole path is needed): {', '.join(missing)}")
    clips = current_project(resolve).GetMediaPool().ImportMedia(paths)
    if not clips:
        raise Refusal("DaVinci Resolve imported none of these files.")
    return {"imported": [clip.GetName() for clip in clips]}


def _names_of(folder) -> list[str]:
    return [name for name in folder.split("/") if name] if isinstance(folder, str) else []


DESCRIPTION = "The media pool of the project that is open in DaVinci Resolve: lists media, imports files."
ACTIONS = {"list_media": list_media, "import_media": import_media}
PARAMETERS = {
    "folder": {
        "type": "string",
        "description": 'For list_media: a folder of the media pool, as in "Day 1/Sound". The uppermost without it.',
    },
    "paths": {
        "type": "array",
        "items": {"type": "string"},
        "description": "For import_media: whole paths of files on this computer.",
    },
}
