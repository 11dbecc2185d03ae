// Writes resources/prompt-library from the cases and drawings beside this file: `node dev/prompt-library/make-library.ts`.
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp, { type Sharp } from "sharp";
import { SHIPPED_LIBRARY_FOLDER } from "../../host/features/media/prompt-library/shipped-library.ts";
import type { MediaKind } from "../../shared/account/media-models.ts";
import { LIBRARY_MEDIA_PREFIX, type PromptLibraryCase } from "../../shared/media/library.ts";
import type { Case } from "./cases/case.ts";
import { imageCases, videoCases } from "./cases/cases.ts";
import { type DrawingName, drawings } from "./drawings/drawings.ts";
import { FILM_VIEWS, type View } from "./drawings/film-views.ts";
import { drawPortrait, LOOKS } from "./drawings/portraits.ts";

const LONGER_SIDE = 960;
/**
 * At the 24 frames a second that writeFilm asks for, 120 frames last five seconds. MOVES divides
 * by the same number, so a sideways or upward move spans the whole film.
 */
const FRAMES = 120;

/** The film's first or last view is a little closer than the drawing; between them the camera moves. */
const MOVES = [
  "z='1+on/1100':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2'",
  `z=1.1:x='(iw-iw/zoom)*on/${FRAMES}':y='(ih-ih/zoom)/2'`,
  `z='1.11-on/1100':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)*0.6'`,
  `z=1.1:x='(iw-iw/zoom)/2':y='(ih-ih/zoom)*(1-on/${FRAMES})'`,
];

const pathOf = (name: string) => join(SHIPPED_LIBRARY_FOLDER, name);

for (const folder of ["cases", "characters"]) mkdirSync(pathOf(folder), { recursive: true });
/**
 * A drawing that also has a video case needs three files: its picture, the film's poster and the
 * film. The next step deletes any other file in the folder, such as those of a renamed drawing.
 */
const wanted = new Set(
  Object.keys(drawings).flatMap((name) => [
    `${name}.webp`,
    ...(name in videoCases ? [`${name}-film.webp`, `${name}.mp4`] : []),
  ]),
);
for (const file of readdirSync(pathOf("cases"))) if (!wanted.has(file)) rmSync(pathOf(`cases/${file}`));
for (const [name, svg] of Object.entries(drawings))
  writeFileSync(pathOf(`cases/${name}.webp`), await picture(svg, 1200));
for (const [order, name] of (Object.keys(videoCases) as DrawingName[]).entries()) {
  const poster = await picture(drawings[name], 960, FILM_VIEWS[name]);
  const [posterFile, film] = [pathOf(`cases/${name}-film.webp`), pathOf(`cases/${name}.mp4`)];
  // A film takes seconds, so it is only made again for a changed drawing.
  const isCurrent = existsSync(film) && existsSync(posterFile) && readFileSync(posterFile).equals(poster);
  // Moves are dealt out in turn, so the film at order 5 gets the move at index 1. Only the poster
  // is compared, so after a change to MOVES or the encoding, delete the old film to have it made
  // again.
  if (!isCurrent) await writeFilm(film, name, MOVES[order % MOVES.length]!);
  // Written after the film: if ffmpeg fails on a changed drawing, the old poster stays, and the
  // next run still sees a difference.
  writeFileSync(posterFile, poster);
}
for (const [number, look] of Object.entries(LOOKS)) {
  writeFileSync(pathOf(`characters/ACTOR_${number.padStart(6, "0")}.webp`), await picture(drawPortrait(look), 1000));
}
const cases = [
  ...Object.entries(imageCases).map(([name, told]) => caseOf("image", name, told)),
  ...Object.entries(videoCases).map(([name, told]) => caseOf("video", name, told)),
];
writeJson("library.json", { version: "offline-2", caseCount: cases.length, cases });
writeJson("ratios.json", Object.fromEntries(cases.map(({ slug }) => [slug, ratioOf(slug)])));

function writeJson(name: string, document: object): void {
  writeFileSync(pathOf(name), `${JSON.stringify(document, null, 2)}\n`);
}

/**
 * Needs width and height side by side in the SVG's text, as whole numbers and in that order.
 * Without them the match is null and taking it apart throws.
 */
function wholeOf(svg: string): View {
  const [, width, height] = /width="(\d+)" height="(\d+)"/.exec(svg)!;
  return [0, 0, Number(width), Number(height)];
}

function ratioOf(slug: string): number {
  // caseOf adds -film to a video's slug, so a changed name means that the film's view counts, if
  // it has one. A view of 960 by 540 gives 1.778.
  const name = slug.replace(/-film$/, "") as DrawingName;
  const [, , width, height] = (name !== slug && FILM_VIEWS[name]) || wholeOf(drawings[name]);
  return Number((width / height).toFixed(3));
}

function paint(svg: string, longerSide: number, [x, y, width, height]: View): Sharp {
  // At a density of 72 one SVG unit is one pixel. A 600 by 800 drawing with a longer side of 1200
  // has a scale of 1.5, so it is rendered at 108 and cut to 900 by 1200.
  const scale = longerSide / Math.max(width, height);
  // Rounded down, since extract fails on an area that reaches past the rendered picture.
  const [left, top, wide, high] = [x, y, width, height].map((length) => Math.floor(length * scale));
  return sharp(Buffer.from(svg), { density: 72 * scale }).extract({
    left: left!,
    top: top!,
    width: wide!,
    height: high!,
  });
}

/** A browser would lay out and paint each SVG on the page's thread, with whatever fonts the machine has. */
function picture(svg: string, longerSide: number, view = wholeOf(svg)): Promise<Buffer> {
  return paint(svg, longerSide, view).webp({ quality: 80, effort: 6, smartSubsample: true }).toBuffer();
}

async function writeFilm(path: string, name: DrawingName, move: string): Promise<void> {
  const svg = drawings[name];
  const view = FILM_VIEWS[name] ?? wholeOf(svg);
  const [, , width, height] = view;
  const scale = LONGER_SIDE / Math.max(width, height);
  // Both sides must be even, as yuv420p keeps one colour sample for two pixels each way. A 700 by
  // 500 view would be 960 by 685.7, which becomes 960 by 686.
  const [wide, high] = [width, height].map((side) => Math.round((side * scale) / 2) * 2);
  // The camera moves by whole pixels, so it needs more of them than the film has.
  const input = await paint(svg, 2 * LONGER_SIDE, view)
    .flatten()
    .png()
    .toBuffer();
  const filter = `zoompan=${move}:d=${FRAMES}:s=${wide}x${high}:fps=24`;
  const encoding = ["-c:v", "libx264", "-crf", "30", "-pix_fmt", "yuv420p", "-movflags", "+faststart"];
  // Waits for ffmpeg, which reads the PNG from its standard input. A failure throws and ends the
  // run.
  execFileSync("ffmpeg", ["-v", "error", "-y", "-i", "-", "-vf", filter, ...encoding, path], { input });
}

function caseOf(category: MediaKind, name: string, { taxonomy, zh, en }: Case): PromptLibraryCase {
  const isImage = category === "image";
  // One string holds the three terms, parted by single spaces: use case, style, subject. A fourth
  // would be dropped.
  const [useCase = "", style = "", subject = ""] = taxonomy.split(" ");
  // The film is name.mp4, while its slug and poster end in -film, so they don't collide with the
  // still picture of the same name.
  const media = `${LIBRARY_MEDIA_PREFIX}cases/${name}`;
  const [title, summary, promptFull] = zh;
  return {
    slug: isImage ? name : `${name}-film`,
    title,
    summary,
    category,
    categoryLabel: isImage ? "生图" : "生视频",
    mediaType: category,
    mediaUrl: `${media}.${isImage ? "webp" : "mp4"}`,
    posterUrl: isImage ? null : `${media}-film.webp`,
    // Shown on every card, so that nobody takes a drawing for what a model made of the prompt.
    creator: "Corvanta 示意图",
    source: "Corvanta 示意图（非模型生成）",
    sourceUrl: "",
    promptFull,
    costLabel: "",
    costBand: isImage ? "low" : "medium",
    evidenceLevel: "示意",
    stabilityScore: 0,
    sourceHeatScore: null,
    sourceInteractionCount: null,
    sourceLikeCount: null,
    sourcePublishedAt: null,
    recommendedModels: isImage ? ["GPT Image 2", "Nano Banana 2"] : ["Seedance 2.5", "MiniMax H3"],
    tags: [],
    taxonomy: { useCases: [useCase], styles: [style], subjects: [subject] },
    english: {
      title: en[0],
      summary: en[1],
      promptFull: en[2],
      categoryLabel: isImage ? "Image" : "Video",
      creator: "Corvanta illustration",
      source: "Corvanta illustration (not made by a model)",
    },
  };
}
