/*
 * Checks the prompt scanner from the outside: which stretches of a text it reports, under which
 * key and kind, and how they are grouped. The first two tests go through found, which cuts the
 * reported ranges out of the text again, so a wrong offset shows up as wrong words. The last test
 * passes the parsed tokens on to the grouping.
 */
import { expect, test } from "vitest";
import { groupPromptCustomizationTokens, parsePromptCustomizationTokens } from "./find-fields.ts";

const found = (text: string) =>
  parsePromptCustomizationTokens(text).map(({ start, end, semanticKey, kind }) => [
    text.slice(start, end),
    semanticKey,
    kind,
  ]);

test("finds each way in which a prompt asks to be filled in", () => {
  // A row is a text and then its fields in the order of the text; a field without a third entry is
  // expected to be a "replacement". In the last row only Fox is left: a quoted blank is no example
  // value, and the heading in capitals closes the block before the title.
  const cases: [string, ...[string, string, string?][]][] = [
    ["A poster for [your brand name] in [City]", ["[your brand name]", "brand_name"], ["[City]", "city"]],
    [
      "[PRODUCT = [a red sneaker]] for [PRODUCT]",
      ["[a red sneaker]", "product"],
      ["[PRODUCT]", "product", "linked-reference"],
    ],
    ["[insert the color of the wall]", ["[insert the color of the wall]", "scene"]],
    ["[Style: watercolour] on [ceramic surface]", ["[Style: watercolour]", "style"], ["[ceramic surface]", "material"]],
    ["品牌：[红狐]，请填写[一句话]", ["[红狐]", "brand_name"], ["[一句话]", "text"]],
    ["Character: [a girl with red hair]", ["[a girl with red hair]", "character"]],
    ["Use [color 2 hex]", ["[color 2 hex]", "color"]],
    ["@image1 and <video2>", ["@image1", "reference_image", "reference"], ["<video2>", "reference_video", "reference"]],
    ["@[char ref](x.png)", ["@[char ref](x.png)", "reference_image", "reference"]],
    ["Film in [aspect ratio]", ["[aspect ratio]", "ratio", "setting"]],
    [
      "{{USER_CUSTOMIZATION.brand.brand_name}}",
      ["{{USER_CUSTOMIZATION.brand.brand_name}}", "brand_name", "linked-reference"],
    ],
    ["Brand name: ___, tagline = ……", ["___", "brand_name"], ["……", "tagline"]],
    ["Your brand name: ___", ["___", "brand_name"]],
    ["The words YOUR TEXT HERE in gold", ["YOUR TEXT HERE", "text"]],
    [
      'User inputs:\r\nbrand name: " Fox "\r\n"style" = "___"\r\nLIGHTING RULES\r\ntitle: "Sale"',
      ["Fox", "brand_name"],
    ],
  ];
  for (const [text, ...fields] of cases) {
    // The text doubles as the message, so a failure names its row.
    expect(found(text), text).toEqual(fields.map(([place, key, kind = "replacement"]) => [place, key, kind]));
  }
});

test("leaves links, addresses, time codes and shot labels alone", () => {
  for (const text of [
    " \n ",
    "[0:00-0:05] [0-3s] [1.5 – 3.2 s] [Shot 2] [Hook]",
    "[brand name](https://example.com) ![style](a.png) [style][1]",
    "https://example.com/?q=[style]&x=1",
    "Brand name: __",
    "] [unknown] [",
  ]) {
    expect(found(text), text).toEqual([]);
  }
  // The field has to be found although no space parts it from the address.
  expect(found("见https://example.com/a，[风格]"), "an address ends where Chinese text begins").toHaveLength(1);
});

test("all places of a field make one group, whose kind is that of the place which defines it", () => {
  const group = (text: string) => groupPromptCustomizationTokens(parsePromptCustomizationTokens(text));
  // The linked reference comes first, so the kind can't be taken from the first token alone: the
  // bracketed place supplies "replacement".
  expect(group("{{CUSTOMIZATION.product}} and [product] in [city]")).toMatchObject([
    { groupId: "product", kind: "replacement", confidence: "high", occurrenceCount: 2 },
    { groupId: "city", occurrenceCount: 1 },
  ]);
});
