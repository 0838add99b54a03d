"""The projects in the folder that Resolve's project manager shows."""

from resolve_api import Refusal, text_of


def list_projects(resolve, _arguments):
    manager = resolve.GetProjectManager()
    current = manager.GetCurrentProject()
    return {
        "current": current.GetName() if current else None,
        "projects": list(manager.GetProjectListInCurrentFolder() or []),
    }


def open_project(resolve, arguments):
    name = text_of(arguments, "name")
    manager = resolve.GetProjectManager()
    _keep_open_project(manager)
    if not manager.LoadProject(name):
        raise Refusal(f'DaVinci Resolve could not open the project "{name}".')
    return {"current": name}


def create_project(resolve, arguments):
    name = text_of(arguments, "name")
    manager = resolve.GetProjectManager()
    if name in (manager.GetProjectListInCurrentFolder() or []):
        raise Refusal(f'There is a project "{name}" already.')
    _keep_open_project(manager)
    if not manager.CreateProject(name):
        raise Refusal(f'DaVinci Resolve could not create the project "{name}".')
    return {"current": name}


def _keep_open_project(manager):
    """Another project takes its place, and nobody is asked about what was not saved."""
    if manager.GetCurrentProject():
        manager.SaveProject()


DESCRIPTION = "The projects of DaVinci Resolve: lists them, opens one, creates one."
ACTIONS = {"list_projects": list_projects, "open_project": open_project, "create_project": create_project}
PARAMETERS = {"name": {"type": "string", "description": "The project, for open_project and create_project."}}
