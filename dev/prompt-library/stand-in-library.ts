// The maker's static hosting, made of the offline library: manifest, chunks and details, the reference index, portraits.
import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import sharp from "sharp";
import { readBaselineFile, SHIPPED_LIBRARY_FOLDER } from "../../host/features/media/prompt-library/shipped-library.ts";
import { type PromptLibraryCase, promptCorvantaLibraryReferenceShard } from "../../shared/media/library.ts";
import { originOf } from "../../shared/media/origins.ts";
import { type Answer, bytes, json } from "../gateway/answer.ts";
import { type LoopbackServer, startLoopbackServer } from "../practice/loopback-server.ts";

const CHUNK_SIZE = 6;
const version = "practice-1";
const notFound: Answer = { status: 404, headers: { "content-type": "text/html" }, body: "<h1>Not found</h1>" };

export async function startStandInLibrary(): Promise<LoopbackServer> {
  const { cases } = JSON.parse(await readBaselineFile());
  const documents = new Map([...libraryDocuments(cases), ...referenceIndex(cases)]);
  return startLoopbackServer(({ url: { pathname } }) => {
    const portrait = /^\/portrait_(\d{3,4})\.png$/.exec(pathname)?.[1];
    if (portrait) return picture(`characters/ACTOR_${portrait.padStart(6, "0")}.svg`);
    if (/^\/cases\/[\w-]+\.png$/.test(pathname)) return picture(`cases/${basename(pathname, ".png")}.svg`);
    return documents.has(pathname) ? json(documents.get(pathname)) : notFound;
  });
}

/** As on the public site, a case's prompt is not in its chunk but in a document of details. */
function libraryDocuments(cases: PromptLibraryCase[]): [string, object][] {
  const parts = [...Map.groupBy(cases, (_, index) => Math.floor(index / CHUNK_SIZE)).values()];
  const chunks = parts.map(({ length }, index) => ({ file: `chunk-${index}.json`, count: length }));
  const documents = parts.flatMap((part, index): [string, object][] => [
    [
      `chunk-${index}.json`,
      { version, cases: part.map((one) => ({ ...one, promptFull: "", promptShard: `s${index}` })) },
    ],
    [`details/s${index}.json`, { prompts: Object.fromEntries(part.map(({ slug, promptFull }) => [slug, promptFull])) }],
  ]);
  documents.push([
    "manifest.json",
    { schemaVersion: 1, version, caseCount: cases.length, metadata: { practice: true }, chunks },
  ]);
  return documents.map(([name, document]) => [`/prompt-library/v1/${name}`, document]);
}

function referenceIndex(cases: PromptLibraryCase[]): [string, object][] {
  const images = cases.filter(({ category }) => category === "image");
  const entry = ({ slug, title }: PromptLibraryCase) => [
    slug,
    { name: title, mediaUrl: `${originOf("referenceIndex")}/cases/${slug}.png` },
  ];
  return [...Map.groupBy(images, ({ slug }) => promptCorvantaLibraryReferenceShard(slug))].map(([shard, part]) => [
    `/prompt-reference-index/v1/${shard}.json`,
    { schemaVersion: 1, entries: Object.fromEntries(part.map(entry)) },
  ]);
}

async function picture(name: string): Promise<Answer> {
  const drawing = await readFile(join(SHIPPED_LIBRARY_FOLDER, name)).catch(() => null);
  return drawing ? bytes(await sharp(drawing, { density: 216 }).png().toBuffer(), "image/png") : notFound;
}
