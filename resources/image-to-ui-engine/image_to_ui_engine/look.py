"""Looks at a draft in the host's preview."""

import json
import os
import re
from pathlib import Path

from .pictures import is_blank, read_bits, with_frame

PROBE = Path(__file__).with_name("probe.js")
# The host refuses a page on which a prepared picture is smaller, or the hero on the first screen.
LEAST_AREA = 256
LEAST_HERO_AREA = 40_000


class Look:
    """What a draft looks like, and what is plainly wrong with it."""

    def __init__(self, screenshots, pictures):
        self.screenshots = [("image/png", data) for data in screenshots]
        reports = [read_report(data) for data in screenshots]
        # Without its libraries a page can't be judged, and no change to it would help.
        self.is_offline = any(report.get("isOffline") for report in reports)
        self.is_blank = len(screenshots) > 0 and all(is_blank(data) for data in screenshots)
        can_tell = any(reports) and not self.is_offline
        self.unseen = [picture for picture in pictures if can_tell and not is_seen(picture, reports)]

        def said(name):
            return dict.fromkeys(message for report in reports for message in report.get(name, []))

        self.faults = [f"The script fails: {message}" for message in said("errors")]
        if self.is_blank:
            self.faults += [f"The console says: {message}" for message in said("said")]
            self.faults.append("The page stays blank.")
        too_wide = reports[1].get("tooWide", 0) if len(reports) > 1 else 0
        if too_wide > 1:
            self.faults.append(f"On the phone the page is {too_wide} px wider than the screen and scrolls sideways.")
        self.faults += [
            f"The picture `{picture['path']}` can't be seen"
            + (" at its full size on the first screen of the desktop." if picture["role"] == "hero" else ".")
            for picture in self.unseen
        ]


def look_at(host, workspace, html, pictures):
    return Look(photograph(host, workspace, with_probe(html)), pictures)


def marked_part(host, workspace, html, selection):
    """The page as the user saw it, with a frame around the part that they have marked; none if it can't be shown."""
    is_phone = selection["viewport"]["width"] < 600
    screenshots = photograph(host, workspace, html)[is_phone:][:1]
    return [shown for shown in (with_frame(png, selection["rect"]) for png in screenshots) if shown]


def photograph(host, workspace, html):
    """Screenshots on a desktop and on a phone. There may be none: a page that is paid for goes on unseen."""
    try:
        with open(os.path.join(workspace, "preview.html"), "w", encoding="utf-8", errors="replace") as file:
            file.write(html)
    except OSError:
        return []
    return host.take_screenshots()


def with_probe(html):
    place = re.search(r"<head\b[^>]*>|<html\b[^>]*>", html, re.IGNORECASE)
    at = place.end() if place else 0
    return f"{html[:at]}<script>{PROBE.read_text('utf-8')}</script>{html[at:]}"


def read_report(screenshot):
    """What the page has drawn into its picture; nothing if that can't be read."""
    data = read_bits(screenshot)
    try:
        if data[:2] != b"\xa5\xc3":
            return {}
        return json.loads(data[4 : 4 + int.from_bytes(data[2:4], "big")])
    except (ValueError, TypeError):
        return {}


def is_seen(picture, reports):
    """On a slow machine a page may be drawn only after its first screenshot, the desktop's; then the phone's tells."""
    length = str(picture["addressLength"])
    area, on_first_screen = next(
        (report["pictures"][length] for report in reports if length in report.get("pictures", {})), (0, 0)
    )
    is_on_desktop = length in reports[0].get("pictures", {})
    least_on_first = LEAST_HERO_AREA if picture["role"] == "hero" and is_on_desktop else 0
    return area >= LEAST_AREA and on_first_screen >= least_on_first
