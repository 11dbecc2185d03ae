"""Writes the page, changes an earlier one, and mends what a look at the result shows."""

import html as markup
import re
import time

from .gateway import Model
from .kept import Kept
from .look import look_at, marked_part
from .messages import JobError
from .page import (
    KeptPictures,
    apply_edits,
    find_page,
    has_edits,
    uses,
    with_own_libraries,
    with_whole_paths,
    without_unknown_pictures,
)
from .plan_assets import told
from .stacks import prompt, stack_prompt

WHOLE_PAGE = "\n\nAnswer with the whole page, from `<!doctype html>` to `</html>`, and nothing else."
MARKED = "\n\nThe first picture shows the page as it is, with a magenta frame around the marked part."
WRITTEN = "written.json"
MOST_REPAIRS = 2
# The host gives a job a quarter of an hour. A slow model has to be through with its repairs by then.
REPAIRS_END_AFTER = 12 * 60


class PageWriter:
    def __init__(self, request, host, model: Model, screenshots, pictures):
        self._request = request
        self._host = host
        self._model = model
        self._screenshots = screenshots
        self._pictures = pictures
        self._kept = KeptPictures()
        self._repairs_end = time.monotonic() + REPAIRS_END_AFTER
        self._earlier = self._kept.hide(request.get("initialHtml") or "")

    def write(self, on_text):
        """The finished page, with all its pictures but those that the host puts in."""
        html = self._settled(self._change(on_text) if self._earlier else self._create(on_text))
        # It is paid for. The host takes it as it is if the job ends before its review does.
        unused = [picture for picture in self._pictures if not uses(html, picture["path"])]
        Kept(self._request["workspace"]).write(WRITTEN, self._kept.put_back(with_left_over(html, unused)))
        return self._kept.put_back(self._mend(html))

    def _create(self, on_text):
        question = f"{stack_prompt(self._request)}\n\n{self._brief('The page')}"
        return self._ask_for_page(prompt("page"), question, self._shown(), on_text)

    def _change(self, on_text):
        system = prompt("revise")
        question = f"{stack_prompt(self._request)}\n\n# The page as it is\n{self._earlier}\n\n{self._brief('The change')}"
        selection = self._request.get("selection")
        if selection and self._model.sees:
            page = self._kept.put_back(self._earlier)
            marked = marked_part(self._host, self._request["workspace"], page, selection)
            if marked:
                try:
                    return self._ask_for_change(system, question + MARKED, [*marked, *self._shown()], on_text)
                except JobError as error:
                    # A model of the user's own may read no pictures. Nothing is billed for its refusal.
                    if self._screenshots or error.details.get("statusCode") != 400:
                        raise
                    self._model.sees = False
        return self._ask_for_change(system, question, self._shown(), on_text)

    def _ask_for_change(self, system, question, pictures, on_text):
        answer = self._model.ask(system, question, pictures, on_text)
        if has_edits(answer):
            html, missed = apply_edits(self._earlier, answer)
            if not missed:
                return html
        return find_page(answer) or self._ask_for_page(system, question + WHOLE_PAGE, pictures, on_text)

    def _ask_for_page(self, system, question, pictures, on_text):
        html = find_page(self._model.ask(system, question, pictures, on_text))
        html = html or find_page(self._model.ask(system, question + WHOLE_PAGE, pictures, on_text))
        if html is None:
            raise JobError("The model wrote no whole page", reason="empty engine output")
        return html

    def _brief(self, title):
        request = self._request
        parts = [f"# {title}\n{request['prompt'].strip() or 'Build it as the screenshots show it.'}"]
        if request.get("selection"):
            parts.append(place_of(request["selection"]))
        if request.get("variant") == "B":
            parts.append(
                "# Variant B\nThe same page is also built by somebody else, who keeps to the obvious. "
                "Keep all content and functions, and find a clearly different solution for layout and character"
                + (", as far as the screenshots leave it open." if self._screenshots else ".")
            )
        for number, shot in enumerate(self._screenshots, 1):
            parts.append(f"# Screenshot {number}\n{shot.description}.")
        return "\n\n".join(filter(None, [*parts, told(self._pictures)]))

    def _shown(self):
        return [picture for shot in self._screenshots for picture in shot.shown]

    def _settled(self, html):
        """What would make the host refuse the page, or leave it blank, is put right without asking."""
        html = with_own_libraries(html, self._request["libraries"], self._earlier)
        return without_unknown_pictures(with_whole_paths(html), [picture["path"] for picture in self._pictures])

    def _mend(self, html):
        look = self._look(html)
        for attempt in range(1, MOST_REPAIRS + 1):
            missing = self._missing(html, look)
            if look.is_offline:
                break
            # One look by the model, and a second only for pictures that are paid for and would be lost.
            if attempt > 1 and not missing:
                break
            if not look.faults and not missing and not (self._model.sees and look.screenshots):
                break
            if missing:
                self._host.send(
                    "diagnostic", stage="code_generation", assetRepairAttempt=attempt, missingAssetCount=len(missing)
                )
            mended = self._repair(html, look, missing)
            if mended == html:
                break
            after = self._look(mended)
            if not after.is_blank or look.is_blank:
                html, look = mended, after
        return with_left_over(html, self._missing(html, look))

    def _look(self, html):
        return look_at(self._host, self._request["workspace"], self._kept.put_back(html), self._pictures)

    def _missing(self, html, look):
        return [picture for picture in self._pictures if picture in look.unseen or not uses(html, picture["path"])]

    def _repair(self, html, look, missing):
        faults = look.faults + [
            f"The prepared picture `{picture['path']}` isn't used." for picture in missing if picture not in look.unseen
        ]
        question = f"# The page\n{html}\n\n{self._brief('What it was made for')}"
        if faults:
            question += "\n\n# Certainly wrong\n" + "\n".join(f"- {fault}" for fault in faults)
        pictures = []
        if self._model.sees and look.screenshots:
            pictures = [*look.screenshots, *(shot.shown[0] for shot in self._screenshots)]
            question += (
                f"\n\nThe first {len(look.screenshots)} pictures show the page in the browser. "
                "The noise in their first rows is not part of it."
            )
            if self._screenshots:
                question += " The others are the screenshots that it has to match."
        try:
            answer = self._model.ask(prompt("review"), question, pictures, until=self._repairs_end)
        except JobError:
            # The page is written and paid for.
            return html
        return self._settled(apply_edits(html, answer)[0] if has_edits(answer) else find_page(answer) or html)


def place_of(selection):
    """The part of the page that the user has marked, in words."""
    rect, viewport = selection["rect"], selection["viewport"]
    return (
        "# Where\nThe user has marked the part to change: on a screen of {width} × {height} CSS pixels, ".format(**viewport)
        + "{width} × {height} px, beginning {x} px from the left and {y} px from the top. ".format(**rect)
        + "Work out from the layout which elements lie there, and change only them."
    )


def with_left_over(html, pictures):
    """
    Shows the pictures that found no place, the hero at the top and others at the end of the page: they are paid for, and
    the host would refuse the page without them.
    """
    heroes = [picture for picture in pictures if picture["role"] == "hero"]
    others = [picture for picture in pictures if picture["role"] != "hero"]
    body = re.search(r"<body\b[^>]*>", html, re.IGNORECASE)
    start = body.end() if body else re.search(r"</html", html, re.IGNORECASE).start()
    html = html[:start] + figures(heroes) + html[start:]
    end = max(html.lower().rfind("</body"), 0) or html.lower().rindex("</html")
    return html[:end] + figures(others) + html[end:]


def figures(pictures):
    return "".join(
        f'<img src="{picture["path"]}" alt="{markup.escape(picture["description"].strip())}" '
        'style="display:block;width:100%;max-width:720px;height:auto;margin:24px auto">'
        for picture in pictures
    )
