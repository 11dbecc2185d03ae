"""Makes a page, or a new version of one."""

import math

from .gateway import Model
from .kept import Kept
from .messages import JobError
from .pictures import Screenshot
from .plan_assets import prepare_pictures
from .write_page import PageWriter

# In characters; only for the progress that is shown.
USUAL_PAGE = 20_000
PROGRESS_STEP = 0.01


def generate(request, host):
    if request["inputMode"] == "video":
        raise JobError("Recordings can't be read", code="invalid_request", reason="video processing unavailable")
    host.send("diagnostic", stage="asset_analysis", mediaCount=len(request["media"]))
    kept = Kept(request.get("keptFolder"))
    model = Model(request["model"], host, kept)
    screenshots = [Screenshot(medium) for medium in request["media"]]
    host.send("progress", progress=0.05)
    pictures = prepare_pictures(request, host, model, screenshots, kept)

    host.send("diagnostic", stage="code_generation", assetCount=len(pictures))
    writer = PageWriter(request, host, model, screenshots, pictures)
    try:
        html = writer.write(progress_from(host, 0.3))
    except Exception as error:
        # Answers that hold no page would only end the next try as well.
        if not isinstance(error, JobError) or error.details.get("reason") == "empty engine output":
            kept.forget_answers()
        raise
    host.send_page(html)
    host.send("progress", progress=1)


def progress_from(host, start):
    """Tells how far the writing is, which nobody knows: it slows down towards the end."""
    shown = 0

    def on_text(length):
        nonlocal shown
        progress = start + (0.95 - start) * (1 - math.exp(-length / USUAL_PAGE))
        if progress >= shown + PROGRESS_STEP:
            shown = progress
            host.send("progress", progress=round(progress, 3))

    return on_text
