"""Decides which pictures a page needs, and has them made."""

import os
import uuid

from .answers import read_object, within
from .pictures import can_crop, size_of
from .stacks import prompt

PLAN = "plan.json"
ROLES = ("hero", "illustration", "photo", "logo", "decoration")

EXAMPLE = """{"role": "photo", "description": "…", "placement": "…"}"""
CROP_EXAMPLE = """{"source": 1, "box_2d": [120, 40, 480, 960], "text_bearing": false, "role": "photo", "description": "…", "placement": "…"}"""
CROP_RULES = """- `source`: the number of the screenshot that shows the picture.
- `box_2d`: [top, left, bottom, right] in thousandths of that whole screenshot, tight around the picture itself, without its frame, caption or what lies over its edge.
- `text_bearing`: true if words in the picture have to stay as they are, as in a lettered logo, a poster or a map. The page then shows this part of the screenshot itself. Otherwise the picture is drawn anew after it, larger and without words."""


class PlanError(ValueError):
    """The message is one of the reasons that the host knows."""


def prepare_pictures(request, host, model, screenshots, kept):
    """The pictures that lie ready for the page: their paths, with what they show and where they belong."""
    budget = min(request.get("assetBudget") or 0, 5)
    may_ask = request["assetEnabled"] and budget > 0
    # Where there are screenshots, each picture has to come from one of them.
    if not may_ask or (screenshots and not (can_crop() and model.sees and all(shot.image for shot in screenshots))):
        return []
    host.send("diagnostic", stage="asset_plan")
    plan = kept_plan(kept)[:budget]
    if not plan:
        plan = [{**entry, "id": str(uuid.uuid4())} for entry in make_plan(request, host, model, screenshots, budget)]
        kept.write(PLAN, plan)
    if not plan:
        return []
    os.makedirs(os.path.join(request["workspace"], "assets"), exist_ok=True)
    orders = [order_of(entry, request["workspace"], screenshots) for entry in plan]
    return [
        {
            **entry,
            "path": made["relativePath"],
            "size": size_of(os.path.join(request["workspace"], made["relativePath"])),
            # Of its data address, by which a draft recognises it.
            "addressLength": len(f"data:{made['mimeType']};base64,") + (made["sizeBytes"] + 2) // 3 * 4,
        }
        for entry, made in zip(plan, host.ask_for_pictures(orders))
    ]


def kept_plan(kept):
    """The plan of an earlier try, whose pictures the host still has, without those that the gateway refuses to draw."""
    return [entry for entry in kept.read(PLAN) or [] if not kept.has(f"{entry['id']}.refused")]


def make_plan(request, host, model, screenshots, budget):
    system = prompt(
        "plan",
        budget=budget,
        example=CROP_EXAMPLE if screenshots else EXAMPLE,
        rules=CROP_RULES if screenshots else "",
    )
    question = f"# Pictures for this page\n{request['prompt'].strip() or 'As in the screenshots.'}"
    if request.get("initialHtml"):
        question += "\n\nThe page exists already, and this is a change to it. Only a change that asks for new pictures needs any."
    for number, shot in enumerate(screenshots, 1):
        question += f"\n\nScreenshot {number}: {shot.description}."
    shown = [picture for shot in screenshots for picture in shot.shown]
    complaint = None
    for is_repair in (False, True):
        asked = question if complaint is None else f"{question}\n\nYour last answer was refused: {complaint}."
        plan = read_object(model.ask(system, asked, shown)) or {}
        try:
            entries = checked(plan, screenshots, budget)
        except PlanError as error:
            complaint = str(error)
            host.send("diagnostic", stage="asset_plan", assetPlanRepair=is_repair, validationReason=complaint)
            continue
        if not model.sees:
            # Nobody could tell that it lies too far down for a hero, which the host refuses.
            entries = [{**entry, "role": "photo"} if entry["role"] == "hero" else entry for entry in entries]
        host.send("diagnostic", stage="asset_plan", assetCount=len(entries), assetPlanRepair=is_repair)
        return entries
    # A page without pictures is better than none.
    return []


def checked(plan, screenshots, budget):
    listed = plan.get("assets")
    if not isinstance(listed, list):
        raise PlanError("invalid asset plan")
    if not listed and not plan.get("reason"):
        raise PlanError("empty asset plan needs a reason")
    entries = []
    for entry in listed[:budget]:
        if not isinstance(entry, dict):
            raise PlanError("invalid asset plan")
        if entry.get("role") not in ROLES:
            raise PlanError("invalid asset role")
        if not isinstance(entry.get("description"), str) or not entry["description"].strip():
            raise PlanError("invalid asset description")
        entries.append(entry | crop_of(entry, screenshots) if screenshots else {**entry, "text_bearing": False})
    heroes = [entry for entry in entries if entry["role"] == "hero"]
    return [{**entry, "role": "photo"} if entry in heroes[1:] else entry for entry in entries]


def crop_of(entry, screenshots):
    source = entry.get("source")
    if type(source) is not int or not 1 <= source <= len(screenshots):
        raise PlanError("invalid asset source")
    box = entry.get("box_2d")
    if not isinstance(box, list) or len(box) != 4 or not all(type(edge) in (int, float) for edge in box):
        raise PlanError("invalid asset bounds")
    top, left, bottom, right = (min(max(edge / 1000, 0), 1) for edge in box)
    width, height = screenshots[source - 1].image.size
    if (right - left) * width < 16 or (bottom - top) * height < 16:
        raise PlanError("invalid asset bounds")
    return {"box": (left, top, right, bottom), "text_bearing": entry.get("text_bearing") is True}


def order_of(entry, workspace, screenshots):
    asset_id = entry["id"]
    order = {
        "assetId": asset_id,
        "role": entry["role"],
        "description": within(entry["description"], 4_000),
        "textBearing": entry["text_bearing"],
    }
    if not screenshots:
        return order
    path = f"assets/{asset_id}.reference.png"
    with open(os.path.join(workspace, path), "xb") as file:
        file.write(screenshots[entry["source"] - 1].crop(entry["box"], entry["text_bearing"]))
    return {**order, "referencePath": path}


def told(pictures):
    """The prepared pictures as the one who writes the page reads of them."""
    if not pictures:
        return ""
    lines = ["# Prepared pictures", "Use each of them, visibly and at once after loading."]
    for picture in pictures:
        size = "{} × {} pixels".format(*picture["size"]) if picture["size"] else ""
        where = str(picture.get("placement") or "")
        notes = "; ".join(filter(None, [picture["role"], size, picture["description"].strip(), where]))
        lines.append(f"- `{picture['path']}`: {notes}")
    return "\n".join(lines)
