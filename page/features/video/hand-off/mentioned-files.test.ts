/*
 * Checks which "@" mentions count as usable pictures: quoted or bare, repeated ones once, and
 * neither mail addresses nor other file types.
 */
import { expect, test } from "vitest";
import { mentionedAssets } from "./mentioned-files.ts";

test.each([
  ['用 @"/项目/品牌 素材/logo.png" 做片头', ["/项目/品牌 素材/logo.png"]],
  ["用@muhe-logo.png给木禾咖啡做片头，再加 @图/店.JPG。", ["muhe-logo.png", "图/店.JPG"]],
  ["an opener with @assets/mark.svg, @'it\"s.webp' and @assets/mark.svg", ["assets/mark.svg", 'it"s.webp']],
  ["mail ann@shop.png or read @notes.md and @logo.png.bak", []],
])("%s names %j", (text, paths) => expect(mentionedAssets(text)).toEqual(paths));
