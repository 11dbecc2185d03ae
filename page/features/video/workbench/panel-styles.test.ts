/*
 * Checks that an explanation quoting the style's own fit text stays as it is in Chinese and has
 * just the quotation replaced once the window is in English.
 */
import { expect, onTestFinished, test } from "vitest";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import { setLanguage } from "../../../texts/texts.ts";
import { panelStyle, worded } from "./panel-styles.ts";

test("what a model cites of a style is shown in the window's language", () => {
  const style = panelStyle(findVideoReelmarkStyle("text-as-mask")!);
  const explained = { ...style, fit: `It holds your picture: ${style.fit}` };
  expect(worded(explained, "fit")).toBe(explained.fit);
  setLanguage("en-US");
  // The language outlives the test, so it is put back.
  onTestFinished(() => setLanguage("zh-CN"));
  expect(worded(explained, "fit")).toBe(`It holds your picture: ${worded(style, "fit")}`);
  expect(worded(explained, "fit")).not.toMatch(/\p{Script=Han}/u);
});
