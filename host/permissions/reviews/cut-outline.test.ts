/*
 * Pins down which prompts count as a wish to go on, and how the rest of a cut outline is joined to
 * the part before it: over a repeated line, on a new line, within the cut word, or in place of the
 * whole.
 */
import { expect, test } from "vitest";
import { asksToGoOn, withRest } from "./cut-outline.ts";

// The refusals are near misses: one negates the Chinese word for going on, and "Continued" merely
// starts like "continue".
test.each([
  ["continue", true],
  ["OK, go on please", true],
  ["请继续输出剩下的大纲", true],
  ["接着写", true],
  ["不要继续了，改成咖啡的主题", false],
  ["What comes next?", false],
  ["Continued fractions, explained", false],
])("%s asks to go on: %s", (prompt, expected) => expect(asksToGoOn(prompt)).toBe(expected));

// The first part ends in "2. Gre". A rest with "2. Green tea" replaces that line and "en tea"
// completes it, while "3. Black" leaves it cut.
test.each([
  ["with the cut line", "2. Green tea\n3. Black", "# Tea\n2. Green tea\n3. Black"],
  ["anew", "# Tea\n2. White", "# Tea\n2. White"],
  ["within the line", "en tea", "# Tea\n2. Green tea"],
  ["behind an introduction", "Of course, here it goes on:\n\n2. Green tea\n3. Black", "# Tea\n2. Green tea\n3. Black"],
  ["anew behind an introduction", "Sorry, here is all of it.\n\n# Tea\n2. White", "# Tea\n2. White"],
  ["with the next line behind an introduction", "The rest:\n\n3. Black", "# Tea\n2. Gre\n3. Black"],
  ["with the next line", "3. Black", "# Tea\n2. Gre\n3. Black"],
])("an outline goes on %s", (_, rest, whole) => expect(withRest("# Tea\n2. Gre", rest)).toBe(whole));

/**
 * The layout line of the third slide also stands in the first. Taken as a repeat by itself, it
 * would cost the second slide.
 */
const slides = ["# Tea", "## Slide 1: Green", "**Layout:** picture", "- Taste", "## Slide 2: Black", "- Colour"];
const third = ["## Slide 3: White", "**Layout:** picture", "- Leaves"];

test.each([
  ["in the next slide, which has lines of earlier ones", third, [...slides, ...third]],
  ["behind a rule", ["---", ...third], [...slides, "---", ...third]],
  ["in the slide itself", third.slice(1), [...slides, ...third.slice(1)]],
  ["behind the title once more", ["# Tea", ...third], [...slides, ...third]],
  [
    "with the last slide in other words",
    ["## Slide 2: Black", "- Red", ...third],
    [...slides.slice(0, 5), "- Red", ...third],
  ],
  ["anew", ["# Tea", "## Slide 1: Green tea", ...third], ["# Tea", "## Slide 1: Green tea", ...third]],
])("no slide is lost when a deck's outline goes on %s", (_, rest, whole) =>
  expect(withRest(slides.join("\n"), rest.join("\n"))).toBe(whole.join("\n")),
);

// The repeated head must appear only once, with both rows beneath it.
test("a table goes on under its head", () => {
  const head = "| Slide | Title |\n|---|---|\n";
  expect(withRest(`${head}| 1 | Green |`, `${head}| 2 | Black |`)).toBe(`${head}| 1 | Green |\n| 2 | Black |`);
});
