// Makes the gallery's posters and preview films from the styles' own scenes.
//   npm run posters -- [--no-films] [--sheet FILE] [style keys or families]
import { execFile } from "node:child_process";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { parseArgs, promisify } from "node:util";
import sharp from "sharp";
import { videoReelmarkCatalogData } from "../../shared/video/catalog/catalog.ts";
import { VIDEO_REELMARK_PREVIEW_FRAME_RATIO } from "../../shared/video/catalog/style.ts";
import { checkout } from "../build/when-outdated.ts";
import { openStudio, type StillScene, type Studio } from "../render-runtime/stills.ts";
import { cutTile, drawSheets } from "./sheets.ts";
import { defaultScene } from "./style-scenes.ts";

/**
 * Each of these workers opens a studio of its own and takes whole families, so a run for one
 * family is drawn by a single worker.
 */
const AT_ONCE = 4;
/** A film shows every second frame. */
const FRAME_STEP = 2;

const { values: options, positionals: wanted } = parseArgs({
  allowPositionals: true,
  options: { "no-films": { type: "boolean" }, sheet: { type: "string" } },
});
/**
 * A word selects a style by its key or all styles of a family, and no words select the whole
 * catalog. The order stays the catalog's, and the contact sheet follows it.
 */
const styles = videoReelmarkCatalogData.styles.filter(
  ({ key, recipe }) => wanted.length === 0 || wanted.includes(key) || wanted.includes(recipe.family),
);
const posters = join(checkout, "page", "assets", "video-reelmark-posters");
const films = join(checkout, "page", "assets", "video-reelmark-previews");
await Promise.all([posters, films].map((folder) => mkdir(folder, { recursive: true })));

/**
 * One iterator is shared by all workers. Each step of any worker's loop takes the next family off
 * it, so no family is drawn twice and a worker that is done early simply takes more.
 */
const waiting = Map.groupBy(styles, ({ recipe }) => recipe.family).entries();
await Promise.all(
  Array.from({ length: AT_ONCE }, async () => {
    // A browser draws all its pages on one thread.
    await using studio = await openStudio({ frameLimitMs: 120_000 });
    for (const [family, members] of waiting) {
      const keys = members.map(({ key }) => key);
      const scenes = await Promise.all(members.map((style) => defaultScene(style)));
      await writePosters(studio, scenes, keys);
      if (!options["no-films"]) await writeFilms(studio, scenes, keys);
      console.log(family);
    }
  }),
);
// Has to wait for all workers, because it reads the finished posters back from the disk.
if (options.sheet) await writeContactSheet(options.sheet);

async function writePosters(studio: Studio, scenes: StillScene[], keys: string[]): Promise<void> {
  // One tile for each scene, in the order of `keys`, so a key's index is also its tile's index
  // when the sheets are cut.
  const tiles = scenes.map(({ durationFrames }, scene) => ({
    scene,
    frame: Math.round(durationFrames * VIDEO_REELMARK_PREVIEW_FRAME_RATIO),
  }));
  // With 2 across, a sheet holds four posters at half the video's width and height. Five scenes
  // need two sheets.
  const sheets = await drawSheets(studio, scenes, tiles, 2);
  for (const [index, key] of keys.entries())
    await cutTile(sheets, index, 2)
      .resize(800)
      .jpeg({ quality: 74, mozjpeg: true })
      .toFile(join(posters, `${key}.jpg`));
}

async function writeFilms(studio: Studio, scenes: StillScene[], keys: string[]): Promise<void> {
  // The films follow each other without a gap, so one sheet may hold the end of one film and the
  // start of the next. A scene of 90 frames gives 45 tiles, for frames 0, 2, up to 88.
  const tiles = scenes.flatMap(({ durationFrames }, scene) =>
    Array.from({ length: durationFrames / FRAME_STEP }, (_, step) => ({ scene, frame: step * FRAME_STEP })),
  );
  const sheets = await drawSheets(studio, scenes, tiles, 3);
  for (const [index, key] of keys.entries()) {
    const first = tiles.findIndex(({ scene }) => scene === index);
    const end = tiles.findLastIndex(({ scene }) => scene === index) + 1;
    // `untile` turns each sheet back into nine frames, and `trim` drops those of the film before.
    // If two films have 50 tiles each, the second has `first` 50 and `end` 100. It gets sheets 5
    // to 11, which start at tile 45, so 50 % 9 = 5 frames go. `-frames:v` stops after 50, before
    // the tiles that follow.
    const cut = `untile=3x3,trim=start_frame=${first % 9},setpts=PTS-STARTPTS`;
    // Sheets come in at 30/18 a second, and nine tiles from each make 15 frames a second. That is
    // the speed of the scene, as every second of its 30 frames is left out.
    const encoding = promisify(execFile)("ffmpeg", [
      ...["-v", "error", "-y", "-f", "image2pipe", "-framerate", `30/${9 * FRAME_STEP}`, "-i", "-"],
      ...["-vf", `${cut},scale=out_color_matrix=bt709,format=yuv420p`, "-colorspace", "bt709"],
      ...["-r", `${30 / FRAME_STEP}`, "-frames:v", `${end - first}`, "-threads", "1", "-bitexact"],
      ...["-c:v", "libvpx-vp9", "-crf", "44", "-b:v", "90k", "-cpu-used", "5", join(films, `${key}.webm`)],
    ]);
    // PNG files can simply be joined for `image2pipe`. Ending the input tells ffmpeg that no more
    // sheets follow.
    encoding.child.stdin!.end(Buffer.concat(sheets.slice(Math.floor(first / 9), Math.ceil(end / 9))));
    await encoding;
  }
}

async function writeContactSheet(file: string): Promise<void> {
  const [columns, width, height, gap] = [7, 280, 158, 6];
  const tiles = await Promise.all(
    styles.map(async ({ key }, index) => ({
      input: await sharp(join(posters, `${key}.jpg`))
        .resize(width, height)
        .png()
        .toBuffer(),
      left: (index % columns) * (width + gap),
      top: Math.floor(index / columns) * (height + gap),
    })),
  );
  // The last column and row have a gap behind them too. Eight styles make two rows, so the picture
  // is 7 × 286 = 2002 wide and 2 × 164 = 328 high.
  const size = { width: columns * (width + gap), height: Math.ceil(styles.length / columns) * (height + gap) };
  await sharp({ create: { ...size, channels: 3, background: "#808080" } })
    .composite(tiles)
    .toFile(file);
}
