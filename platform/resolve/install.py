"""Makes the Python environment in which the server runs.

It holds no packages: the server needs the standard library alone, so nothing is fetched from anywhere.
"""

import os
import sys
import venv
from pathlib import Path


def main() -> None:
    if sys.version_info < (3, 10):
        sys.exit("Python 3.10 or newer is needed.")
    root = Path(sys.argv[1]).resolve()
    venv.create(root / "venv", clear=True, symlinks=os.name != "nt", with_pip=False)


if __name__ == "__main__":
    main()
