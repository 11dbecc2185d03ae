"""Reads the screenshots of a job: their size, their colours, and the parts that a page reuses."""

import base64
import io
from functools import cached_property

try:
    from PIL import Image, ImageDraw, ImageOps, features

    # Half of what is refused.
    Image.MAX_IMAGE_PIXELS = 50_000_000
except ImportError:  # The engine then works without crops.
    Image = None

LONGEST_SIDE = 2048
# A higher page is also shown in parts, since models shrink what they look at until its texts are illegible.
HIGHEST_RATIO = 2.4
PART_RATIO = 1.5
MOST_PARTS = 4
MOST_REFERENCE_BYTES = 8 * 1024 * 1024

# Widths of phones' screenshots in pixels, with their width in CSS pixels. The first are of no other device, so a capture
# of a whole scrolled page has them too.
PHONE_WIDTHS = {1125: 375, 1170: 390, 1179: 393, 1206: 402, 1284: 428, 1290: 430, 1320: 440}
LIKELY_PHONE_WIDTHS = {640: 320, 750: 375, 828: 414, 1080: 360, 1242: 414}
TABLET_WIDTHS = {1536: 768, 1620: 810, 1640: 820, 1668: 834, 2048: 1024}

MOST_COLOURS = 12
# In hundredths of the area; of the value of a channel.
LEAST_SHARE = 0.1
LEAST_DIFFERENCE = 12

# The host shows a lettered crop at most so large, and only if it then takes at most 1 MiB without loss.
LONGEST_CROP = 1536
MOST_CROP_BYTES = 1_000_000


def can_crop():
    return Image is not None


class Screenshot:
    def __init__(self, medium):
        self.type = medium["mimeType"]
        with open(medium["path"], "rb") as file:
            self.data = file.read()
        self.image = _opened(self.data)

    @cached_property
    def shown(self):
        """What a model gets to see, as pairs of type and Base64: the whole, then a high page's parts from the top."""
        if self.image is None:
            return [(self.type, base64.b64encode(self.data).decode())]
        width, height = self.image.size
        step = height / self.part_count
        edges = [(0, int(part * step), width, int((part + 1) * step)) for part in range(self.part_count)]
        parts = [self.image.crop(box) for box in edges] if len(edges) > 1 else []
        return [_encoded(picture) for picture in [self.image, *parts]]

    @cached_property
    def part_count(self):
        width, height = self.image.size
        return min(MOST_PARTS, round(height / (PART_RATIO * width))) if height > HIGHEST_RATIO * width else 1

    @cached_property
    def description(self):
        """What can be measured, so that the model needn't guess it."""
        if self.image is None:
            return "size unknown"
        width, height = self.image.size
        text = f"{width} × {height} pixels"
        css_width = css_width_of(width, height / width)
        if css_width:
            text += f", probably {css_width} × {round(height * css_width / width)} CSS pixels"
        if self.part_count > 1:
            text += f"; the whole is followed by its {self.part_count} parts from top to bottom"
        return f"{text}. Measured colours by area: {', '.join(self.colours)}"

    @cached_property
    def colours(self):
        """The commonest colours with their share of the area, exactly as they are and without their near neighbours."""
        sample = self.image.resize((400, 400), Image.Resampling.NEAREST)
        chosen = []
        for count, colour in sorted(sample.getcolors(400 * 400), reverse=True):
            share = count / 1_600
            if share < LEAST_SHARE or len(chosen) == MOST_COLOURS:
                break
            if all(max(abs(a - b) for a, b in zip(colour, other)) >= LEAST_DIFFERENCE for _, other in chosen):
                chosen.append((share, colour))
        return ["#{:02x}{:02x}{:02x} {:.1f} %".format(*colour, share) for share, colour in chosen]

    def crop(self, box, is_shown):
        """
        A part as PNG, given as fractions of the picture from left, top, right and bottom. One that the page will show as it
        is shrinks until the host accepts it.
        """
        width, height = self.image.size
        left, top, right, bottom = box
        part = self.image.crop((int(left * width), int(top * height), round(right * width), round(bottom * height)))
        if is_shown:
            part.thumbnail((LONGEST_CROP, LONGEST_CROP), Image.Resampling.LANCZOS)
        while True:
            png = _saved(part, "PNG")
            if len(png) <= MOST_REFERENCE_BYTES and not (is_shown and _is_too_large(part)):
                return png
            part = part.resize((part.width * 4 // 5, part.height * 4 // 5), Image.Resampling.LANCZOS)


def css_width_of(width, ratio):
    """In how many CSS pixels a screenshot was probably taken; None if each has one pixel."""
    if width in PHONE_WIDTHS:
        return PHONE_WIDTHS[width]
    if 1.7 < ratio < 2.4 and width in LIKELY_PHONE_WIDTHS:
        return LIKELY_PHONE_WIDTHS[width]
    if 1.3 < ratio < 1.5 and width in TABLET_WIDTHS:
        return TABLET_WIDTHS[width]
    return width // 2 if width >= 2400 else None


# In pixels.
FRAME = 4

# In a screenshot of a draft these rows hold what the page says of itself. A multiple of eight.
REPORT_ROWS = 40


def is_blank(png):
    """Whether a screenshot in Base64 shows nothing but one colour, as that of a page whose script has failed."""
    image = _opened(base64.b64decode(png))
    if image is None:
        return False
    page = image.crop((0, REPORT_ROWS, *image.size))
    return all(high - low < 8 for low, high in page.getextrema())


def read_bits(png):
    """The first rows of a screenshot in Base64 as bytes, one bit a pixel."""
    image = _opened(base64.b64decode(png))
    if image is None:
        return b""
    greys = image.crop((0, 0, image.width, REPORT_ROWS)).convert("L").tobytes()
    bits = "".join("1" if grey > 127 else "0" for grey in greys)
    return int(bits, 2).to_bytes(len(bits) // 8, "big")


def with_frame(png, rect):
    """A screenshot in Base64 with a frame around a part of it, as a model gets to see it; None if it can't be read."""
    image = _opened(base64.b64decode(png))
    if image is None:
        return None
    left, top = rect["x"], rect["y"]
    around = (left - FRAME, top - FRAME, left + rect["width"] + FRAME, top + rect["height"] + FRAME)
    ImageDraw.Draw(image).rectangle(around, outline="magenta", width=FRAME)
    return _encoded(image)


def size_of(path):
    """Width and height of a picture file; None if they can't be read."""
    try:
        with Image.open(path) as image:
            return image.size
    except (AttributeError, OSError):
        return None


def _opened(data):
    if Image is None:
        return None
    try:
        image = ImageOps.exif_transpose(Image.open(io.BytesIO(data)))
        if image.mode in ("RGBA", "LA", "P"):
            image = image.convert("RGBA")
            ground = Image.new("RGBA", image.size, "white")
            image = Image.alpha_composite(ground, image)
        return image.convert("RGB")
    except (OSError, ValueError, Image.DecompressionBombError):
        # The model may still be able to read it.
        return None


def _encoded(image):
    image = image.copy()
    image.thumbnail((LONGEST_SIDE, LONGEST_SIDE), Image.Resampling.LANCZOS)
    png = _saved(image, "PNG")
    if len(png) <= 2 * 1024 * 1024:
        return "image/png", base64.b64encode(png).decode()
    # Mostly photographs; texts keep their edges at this quality.
    return "image/jpeg", base64.b64encode(_saved(image, "JPEG", quality=92, subsampling=0)).decode()


def _saved(image, form, **options):
    file = io.BytesIO()
    image.save(file, form, **options)
    return file.getvalue()


def _is_too_large(image):
    return features.check("webp") and len(_saved(image, "WEBP", lossless=True)) > MOST_CROP_BYTES
