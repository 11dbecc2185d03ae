import { expect, test } from "vitest";
import { asksToGoOn, withRest } from "./cut-outline.ts";

test.each([
  ["continue", true],
  ["OK, go on please", true],
  ["请继续输出剩下的大纲", true],
  ["接着写", true],
  ["What comes next?", false],
  ["Continued fractions, explained", false],
])("%s asks to go on: %s", (prompt, expected) => expect(asksToGoOn(prompt)).toBe(expected));

test.each([
  ["with the cut line", "2. Green tea\n3. Black", "# Tea\n2. Green tea\n3. Black"],
  ["anew", "# Tea\n2. White", "# Tea\n2. White"],
  ["within the line", "en tea", "# Tea\n2. Green tea"],
  ["behind an introduction", "Of course, here it goes on:\n\n2. Green tea\n3. Black", "# Tea\n2. Green tea\n3. Black"],
  ["anew behind an introduction", "Sorry, here is all of it.\n\n# Tea\n2. White", "# Tea\n2. White"],
  ["with the next line behind an introduction", "The rest:\n\n3. Black", "# Tea\n2. Gre\n3. Black"],
  ["with the next line", "3. Black", "# Tea\n2. Gre\n3. Black"],
])("an outline goes on %s", (_, rest, whole) => expect(withRest("# Tea\n2. Gre", rest)).toBe(whole));
