// The maker's static hosting, made of the offline library: its documents, the reference index and the portraits.
import { join } from "node:path";
import sharp, { type Sharp } from "sharp";
import { readBaselineFile, SHIPPED_LIBRARY_FOLDER } from "../../host/features/media/prompt-library/shipped-library.ts";
import {
  type PromptLibraryCase,
  promptCorvantaLibraryReferenceShard,
  promptLibraryCardBucket,
} from "../../shared/media/library.ts";
import { originOf } from "../../shared/media/origins.ts";
import { type Answer, bytes, json } from "../gateway/answer.ts";
import { type LoopbackServer, startLoopbackServer } from "../practice/loopback-server.ts";
import { drawPortrait, LOOKS } from "./drawings/portraits.ts";
import { generateCases } from "./generated-cases.ts";
import { publishLibrary } from "./publish-library.ts";

const CHUNK_SIZE = 6;
const version = "practice-1";
const notFound: Answer = { status: 404, headers: { "content-type": "text/html" }, body: "<h1>Not found</h1>" };

/** With a count, the page is offered that many generated cases in place of the offline library's. */
export async function startStandInLibrary({ generated = 0 } = {}): Promise<LoopbackServer> {
  const shipped: PromptLibraryCase[] = JSON.parse(await readBaselineFile()).cases;
  const published = publishLibrary(generated ? generateCases(shipped, generated) : shipped);
  const documents = new Map<string, object>([...chunkedDocuments(shipped), ...referenceIndex(shipped)]);
  documents.set("/prompt-library/v2/manifest.json", published.manifest);

  function documentAt(pathname: string): object | undefined {
    const folder = `/prompt-library/v2/${published.manifest.version}/`;
    if (pathname.startsWith(folder)) return published.document(pathname.slice(folder.length));
    const [, shard] = /^\/prompt-library\/v1\/details\/([\w-]+)\.json$/.exec(pathname) ?? [];
    const prompts = shard && published.prompts(shard);
    return prompts ? { prompts } : documents.get(pathname);
  }

  return startLoopbackServer(({ url: { pathname } }) => {
    const portrait = LOOKS[Number(/^\/portrait_(\d{3,4})\.png$/.exec(pathname)?.[1])];
    if (portrait) return picture(sharp(Buffer.from(drawPortrait(portrait)), { density: 216 }));
    const [, slug] = /^\/cases\/([\w-]+)\.png$/.exec(pathname) ?? [];
    // To paint a watercolour anew, at this size, takes longer than anybody waits for it.
    if (shipped.some((item) => item.slug === slug && item.category === "image"))
      return picture(sharp(join(SHIPPED_LIBRARY_FOLDER, `cases/${slug}.webp`)).resize({ width: 1800 }));
    const document = documentAt(pathname);
    // The page of another origin reads them.
    return document ? { ...json(document), headers: { "access-control-allow-origin": "*" } } : notFound;
  });
}

/** The older form of the library, which the host reads whole. Its prompts are in the same documents of details. */
function chunkedDocuments(cases: PromptLibraryCase[]): [string, object][] {
  const parts = [...Map.groupBy(cases, (_, index) => Math.floor(index / CHUNK_SIZE)).values()];
  const chunks = parts.map(({ length }, index) => ({ file: `chunk-${index}.json`, count: length }));
  const withoutPrompt = (item: PromptLibraryCase) => ({
    ...item,
    promptFull: "",
    promptShard: promptLibraryCardBucket(item.slug),
  });
  const documents = parts.map((part, index): [string, object] => [
    `chunk-${index}.json`,
    { version, cases: part.map(withoutPrompt) },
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

/** Larger than the pictures that ship, as a service would have them. */
const picture = async (image: Sharp): Promise<Answer> => bytes(await image.png().toBuffer(), "image/png");
