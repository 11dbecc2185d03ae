// Writes resources/prompt-library from the cases and drawings beside this file: `node dev/prompt-library/make-library.ts`.
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { SHIPPED_LIBRARY_FOLDER } from "../../host/features/media/prompt-library/shipped-library.ts";
import type { MediaKind } from "../../shared/account/media-models.ts";
import { LIBRARY_MEDIA_PREFIX, type PromptLibraryCase } from "../../shared/media/library.ts";
import type { Case } from "./cases/case.ts";
import { imageCases, videoCases } from "./cases/cases.ts";
import { type DrawingName, drawings } from "./drawings/drawings.ts";
import { drawPortrait, LOOKS } from "./drawings/portraits.ts";

const LONGER_SIDE = 960;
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
const wanted = new Set(
  Object.keys(drawings).flatMap((name) => [`${name}.webp`, name in videoCases ? `${name}.mp4` : ""]),
);
for (const file of readdirSync(pathOf("cases"))) if (!wanted.has(file)) rmSync(pathOf(`cases/${file}`));
for (const [order, name] of Object.keys(drawings).entries()) {
  const svg = drawings[name as DrawingName];
  const picture = await paint(svg, 1200);
  const [pictureFile, film] = [pathOf(`cases/${name}.webp`), pathOf(`cases/${name}.mp4`)];
  // A film takes seconds, so it is only made again for a changed drawing.
  const isCurrent = existsSync(film) && existsSync(pictureFile) && readFileSync(pictureFile).equals(picture);
  if (name in videoCases && !isCurrent) await writeFilm(film, svg, MOVES[order % MOVES.length]!);
  writeFileSync(pictureFile, picture);
}
for (const [number, look] of Object.entries(LOOKS)) {
  writeFileSync(pathOf(`characters/ACTOR_${number.padStart(6, "0")}.webp`), await paint(drawPortrait(look), 1000));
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

function sizeOf(svg: string): { width: number; height: number } {
  const [, width, height] = /width="(\d+)" height="(\d+)"/.exec(svg)!;
  return { width: Number(width), height: Number(height) };
}

/** A browser would lay out and paint each SVG on the page's thread, with whatever fonts the machine has. */
function paint(svg: string, longerSide: number): Promise<Buffer> {
  const { width, height } = sizeOf(svg);
  const density = (72 * longerSide) / Math.max(width, height);
  return sharp(Buffer.from(svg), { density }).webp({ quality: 80, effort: 6, smartSubsample: true }).toBuffer();
}

function ratioOf(slug: string): number {
  const { width, height } = sizeOf(drawings[slug.replace(/-film$/, "") as DrawingName]);
  return Number((width / height).toFixed(3));
}

async function writeFilm(path: string, svg: string, move: string): Promise<void> {
  const { width, height } = sizeOf(svg);
  const scale = LONGER_SIDE / Math.max(width, height);
  const [wide, high] = [width, height].map((side) => Math.round((side * scale) / 2) * 2);
  // The camera moves by whole pixels, so it needs more of them than the film has.
  const input = await sharp(Buffer.from(svg), { density: 144 * scale })
    .flatten()
    .png()
    .toBuffer();
  const filter = `zoompan=${move}:d=${FRAMES}:s=${wide}x${high}:fps=24`;
  const encoding = [
    "-c:v",
    "libx264",
    "-preset",
    "slow",
    "-crf",
    "30",
    "-pix_fmt",
    "yuv420p",
    "-movflags",
    "+faststart",
  ];
  execFileSync("ffmpeg", ["-v", "error", "-i", "-", "-vf", filter, ...encoding, path], { input });
}

function caseOf(category: MediaKind, name: string, { taxonomy, zh, en }: Case): PromptLibraryCase {
  const isImage = category === "image";
  const [useCase = "", style = "", subject = ""] = taxonomy.split(" ");
  const picture = `${LIBRARY_MEDIA_PREFIX}cases/${name}.webp`;
  const [title, summary, promptFull] = zh;
  return {
    slug: isImage ? name : `${name}-film`,
    title,
    summary,
    category,
    categoryLabel: isImage ? "生图" : "生视频",
    mediaType: category,
    mediaUrl: isImage ? picture : picture.replace(/webp$/, "mp4"),
    posterUrl: isImage ? null : picture,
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
