// Measures how much text the styles' scenes can draw at a readable size, and writes shared/video/catalog/text-rooms.ts.
//   node dev/setup/run.mjs dev/posters/text-rooms.ts
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import ts from "typescript-api";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import { SCENE_ENTRYPOINT } from "../../host/features/video/scene/scene-records.ts";
import { videoReelmarkCatalogData } from "../../shared/video/catalog/catalog.ts";
import type { VideoReelmarkStyle } from "../../shared/video/catalog/style.ts";
import type { ClipCustomizationField } from "../../shared/video/clip-customization/spec.ts";
import { checkout } from "../build/when-outdated.ts";
import { bundlePlayer } from "../render-runtime/bundle.ts";
import { writePreview } from "../render-runtime/driver/preview.ts";
import { SHOW_FRAME_GLOBAL } from "../render-runtime/player/scene-bundle.ts";
import { defaultScene } from "./style-scenes.ts";

/**
 * So many pages of one browser measure side by side.
 */
const AT_ONCE = 3;
/** Long enough to be shrunk everywhere. A Chinese character is as wide as it is high. */
const TRIAL_LENGTH = 24;
const READABLE_PX = 18;
/**
 * Shares of the film's length, where 1 is the last frame. Several are needed, because a text may
 * be hidden or still moving at some of them.
 */
const MOMENTS = [0.12, 0.25, 0.4, 0.5, 0.6, 0.75, 0.9, 1];
/** None of them is in a sample. */
const MARKS = [..."龘靐齉龗麤灪爨癵籱饢驫鱻麷鸞虪讟钃靇飝鸝灩齾"];

/** Replaces every text by a long one of a character of its own, and tells which field has which character. */
function fillWithMarks(fields: ClipCustomizationField[]): Map<string, string> {
  // Characters are handed out in order, with the map's size as the next index, so a style may have
  // no more texts than MARKS has characters. Several characters can lead to the same name: a list
  // of three items uses three, and a cell's name returns in each row.
  const marks = new Map<string, string>();
  function mark(name: string): string {
    const character = MARKS[marks.size]!;
    marks.set(character, name);
    return character.repeat(TRIAL_LENGTH);
  }
  for (const field of fields) {
    if (field.kind === "text") field.value = mark(field.fieldId);
    if (field.kind === "text_list") field.value = field.value.map(() => mark(field.fieldId));
    if (field.kind === "object_rows")
      for (const cell of field.value.flatMap(({ cells }) => cells)) cell.value = mark(cell.cellId);
    if (field.kind === "token_rows") for (const row of field.value) row.value = mark(field.fieldId);
  }
  return marks;
}

/** The size at which each mark is drawn in this frame. */
const sizesIn = (page: Page, frame: number, marks: string[]): Promise<[string, number][]> =>
  page.evaluate(
    async ({ show, frame, marks }) => {
      // This function runs in the page and sees nothing of this module, so even the name of the
      // global comes in as an argument.
      await Reflect.get(globalThis, show)(frame);
      const sizes = new Map<string, number>();
      const texts = document.createTreeWalker(document.querySelector("#stage")!, NodeFilter.SHOW_TEXT);
      for (let text = texts.nextNode(); text; text = texts.nextNode()) {
        const mark = marks.find((one) => text!.textContent?.includes(one));
        if (!mark) continue;
        let [size, opacity] = [Number.parseFloat(getComputedStyle(text.parentElement!).fontSize), 1];
        // Everything between the text and the stage can shrink or fade it, so sizes and opacities
        // are multiplied on the way up. The stage itself is left out.
        for (let element = text.parentElement; element && element.id !== "stage"; element = element.parentElement) {
          const { transform, scale, opacity: own } = getComputedStyle(element);
          const { m11, m12, m21, m22 } = new DOMMatrix(transform === "none" ? "" : transform);
          // The root of the determinant is the scale, whatever the rotation: scale(0.5) gives
          // √0.25 = 0.5, and a quarter turn gives 1. The separate `scale` property isn't part of
          // `transform`. Its "none" parses to NaN and counts as 1.
          size *= Math.sqrt(Math.abs(m11 * m22 - m12 * m21)) * (Number.parseFloat(scale) || 1);
          opacity *= Number(own);
        }
        // A text that is mostly faded out doesn't count. If a mark is drawn in several places, the
        // largest one does.
        if (opacity > 0.3) sizes.set(mark, Math.max(size, sizes.get(mark) ?? 0));
      }
      return [...sizes];
    },
    { show: SHOW_FRAME_GLOBAL, frame, marks },
  );

/**
 * Sorts the given list in place. Of an even number it takes the upper middle one: 10, 12, 14, 16
 * gives 14.
 */
const median = (numbers: number[]) => numbers.sort((one, other) => one - other)[Math.floor(numbers.length / 2)]!;

async function roomsOf(style: VideoReelmarkStyle, page: Page, folder: string, player: string) {
  const scene = await defaultScene(style);
  const props = scene.props as { clipCustomization: { fields: ClipCustomizationField[] } };
  // Changes the fields inside `scene.props`, so it has to come before the preview is written from
  // `scene`.
  const marks = fillWithMarks(props.clipCustomization.fields);
  const modules = [{ relativePath: SCENE_ENTRYPOINT, source: scene.source }];
  await writePreview(folder, { ...scene, sceneHash: "room", modules, assets: {} }, { ts, player });
  await page.goto(`file://${folder}/index.html?driven`);
  const sizes = new Map<string, number[]>();
  for (const moment of MOMENTS) {
    const frame = Math.round(moment * (scene.durationFrames - 1));
    for (const [mark, size] of await sizesIn(page, frame, [...marks.keys()]))
      sizes.set(mark, [...(sizes.get(mark) ?? []), size]);
  }
  // The tightest place of a field counts for all of its texts.
  const rooms: Record<string, number> = {};
  for (const [mark, seen] of sizes) {
    const name = marks.get(mark)!;
    // The trial text's width at the size seen, divided by the readable height and rounded down to
    // a tenth. At 13 pixels, 24 characters are 312 wide, and 312 / 18 = 17.33 gives 17.3.
    const room = Math.floor((median(seen) * TRIAL_LENGTH * 10) / READABLE_PX) / 10;
    rooms[name] = Math.min(room, rooms[name] ?? Infinity);
  }
  return rooms;
}

const root = await mkdtemp(join(tmpdir(), "text-rooms-"));
const player = await bundlePlayer();
const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox", "--disable-gpu"] });
const { styles } = videoReelmarkCatalogData;
const rooms = new Map<string, Record<string, number>>();
/**
 * One iterator for all pages, so each style is measured once by whichever page is free. Each has
 * its own folder, as the previews would overwrite each other.
 */
const waiting = styles.values();
await Promise.all(
  Array.from({ length: AT_ONCE }, async () => {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    for (const style of waiting) rooms.set(style.key, await roomsOf(style, page, join(root, style.key), player));
  }),
);
await browser.close();
await rm(root, { recursive: true });

/**
 * In the catalog's order and not in that of finishing, so that a new run changes only lines whose
 * numbers changed. Names are written without quotes, so field and cell ids have to be valid
 * identifiers.
 */
const lines = styles.map(({ key }) => {
  const members = Object.entries(rooms.get(key)!).map(([name, room]) => `${name}: ${room}`);
  return `  "${key}": { ${members.join(", ")} },\n`;
});
// Reached only when every style was measured. A failure before this leaves the old file as it was.
await writeFile(
  join(checkout, "shared", "video", "catalog", "text-rooms.ts"),
  `// Written by dev/posters/text-rooms.ts. Run it again after a change of a style's scene.

/** The widest text that a style still draws ${READABLE_PX} pixels high, in units of its height. */
export const TEXT_ROOMS: Record<string, Partial<Record<string, number>>> = {
${lines.join("")}};
`,
);
