"""The program itself: its version, and the page it shows."""

from resolve_api import Refusal, text_of

PAGES = ["media", "cut", "edit", "fusion", "color", "fairlight", "deliver"]


def get_version(resolve, _arguments):
    return {"product": resolve.GetProductName(), "version": resolve.GetVersionString()}


def get_page(resolve, _arguments):
    return {"page": resolve.GetCurrentPage()}


def open_page(resolve, arguments):
    page = text_of(arguments, "page")
    if page not in PAGES:
        raise Refusal(f'There is no page "{page}". The pages are: {", ".join(PAGES)}')
    if not resolve.OpenPage(page):
        raise Refusal(f'DaVinci Resolve did not open the page "{page}".')
    return {"page": page}


DESCRIPTION = "DaVinci Resolve itself: its version, the page it shows, and switching to another page."
ACTIONS = {"get_version": get_version, "get_page": get_page, "open_page": open_page}
PARAMETERS = {"page": {"type": "string", "enum": PAGES, "description": "For open_page."}}
