// ripgrep opens what it finds by name. A name that was a link for that moment leads it to a file that nobody allowed.
import { parseJsonSearchOutput, type SearchOutput } from "../../context/evidence/search-output.ts";
import { decodeText } from "../../core/decode-text.ts";
import { realPathOf } from "../../core/path-identity.ts";
import { openRealFile } from "../../core/storage/real-file.ts";

interface Found {
  path: string;
  text?: string;
}

/** Of a larger file the model is told only the place. */
const mostBytes = 16 * 1024 * 1024;

/** The output of a search with only what is still there, each text in the very file that it is said to come from. */
export async function withSettledMatches(stdout: string): Promise<string> {
  if (!parseJsonSearchOutput(stdout)) return stdout;
  const output = JSON.parse(stdout) as SearchOutput<Found>;
  return JSON.stringify({ ...output, items: await settledMatches(output.items) });
}

async function settledMatches(items: readonly Found[]): Promise<Found[]> {
  const settled: Found[] = [];
  for (const item of items) {
    // A name that is no valid text can't be found again.
    const isNamed = !item.path.includes("\ufffd");
    if (isNamed && realPathOf(item.path) !== item.path) continue;
    if (item.text === undefined) settled.push(item);
    else {
      const content = isNamed ? await contentOf(item.path) : null;
      if (content === null) settled.push({ ...item, text: "" });
      else if (holds(content, item.text)) settled.push(item);
    }
  }
  return settled;
}

/** Null for a file that is too large. */
async function contentOf(path: string): Promise<Buffer | null> {
  try {
    await using file = await openRealFile(path);
    return (await file.stat()).size > mostBytes ? null : await file.readFile();
  } catch {
    // It was replaced, so nothing of it counts.
    return Buffer.alloc(0);
  }
}

/** The text is cut at its end, and has marks for bytes that fit no encoding. */
function holds(content: Buffer, text: string): boolean {
  const pieces = text.replace(/(?:\.\.\.|…)$/, "").split("\ufffd");
  const hasAll = (whole: { includes(piece: string): boolean }) => pieces.every((piece) => whole.includes(piece));
  return (
    hasAll(content) || hasAll(decodeText(content)?.text ?? "") || hasAll(new TextDecoder("gb18030").decode(content))
  );
}
