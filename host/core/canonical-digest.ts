// The SHA-256 of a record's canonical text. Some records hold whole files, so it can be worked out ahead, in slices.
import { createHash, hash, randomUUID } from "node:crypto";
import { canonicalJson } from "../../shared/canonical-json.ts";
import { textSlices } from "./cut-text.ts";
import { letOthersRun } from "./time-slices.ts";

const longText = 256 * 1024;
const mark = `long text ${randomUUID()} `;
const marked = new RegExp(`"${mark}(\\d+)"`);

/** Records are replaced, never changed, so a digest holds for as long as its record lives. */
const known = new WeakMap<object, string>();

export function canonicalDigest(record: object): string {
  const digest = known.get(record) ?? hash("sha256", canonicalJson(record));
  known.set(record, digest);
  return digest;
}

/** The same digest, with time for others in between. `canonicalDigest` then knows it at once. */
export async function digestInSlices(record: object): Promise<string> {
  const longTexts: string[] = [];
  const outline = canonicalJson(withoutLongTexts(record, longTexts)).split(marked);
  const digest = createHash("sha256");
  for (const [index, piece] of outline.entries()) {
    // The numbers of the texts stand between what surrounds them.
    if (index % 2 === 0) digest.update(piece);
    else await updateWithText(digest, longTexts[Number(piece)]!);
  }
  known.set(record, digest.digest("hex"));
  return canonicalDigest(record);
}

async function updateWithText(digest: ReturnType<typeof createHash>, text: string): Promise<void> {
  digest.update('"');
  for (const slice of textSlices(text, 64 * 1024)) {
    digest.update(JSON.stringify(slice).slice(1, -1));
    await letOthersRun();
  }
  digest.update('"');
}

function withoutLongTexts(value: unknown, longTexts: string[]): unknown {
  if (typeof value === "string") return value.length < longText ? value : `${mark}${longTexts.push(value) - 1}`;
  if (Array.isArray(value)) return value.map((entry) => withoutLongTexts(entry, longTexts));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, withoutLongTexts(member, longTexts)]));
}
