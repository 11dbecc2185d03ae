import { textStart } from "../../../core/cut-text.ts";
import { readBody } from "../../../core/http/read-body.ts";
import { fetchWithWebPolicy, type TargetCheck, type WebPolicy } from "./web-target-policy.ts";

export const WEB_FETCH_MAX_BYTES = 2 * 1024 * 1024;

/** As far into a page as its character set may be declared. */
const beginningLength = 1024;

const byteOrderMarks: Record<string, string> = { efbbbf: "utf-8", fffe: "utf-16le", feff: "utf-16be" };

const NATIVE_WEB_SEARCH_USER_AGENT = "Mozilla/5.0 (compatible; Corvanta)";

/** Asks for a page as a browser would; the time limit holds for all redirects and the reading of the page together. */
export function requestPage(
  address: string,
  timeoutMs: number,
  policy?: WebPolicy,
  checkTarget?: TargetCheck,
): Promise<Response> {
  const headers = {
    accept: "text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8",
    "user-agent": NATIVE_WEB_SEARCH_USER_AGENT,
  };
  return fetchWithWebPolicy(address, { headers, signal: AbortSignal.timeout(timeoutMs) }, policy, checkTarget);
}

/** The text of a page, or its first characters: what lies beyond the limit is never loaded. */
export async function readPageText({ body, headers }: Response): Promise<{ text: string; truncated: boolean }> {
  let text = "";
  let decoder: TextDecoder | undefined;
  if (body) {
    for await (const chunk of withWholeBeginning(readBody(body))) {
      decoder ??= decoderFor(headers.get("content-type"), chunk);
      text += decoder.decode(chunk, { stream: true });
      if (text.length > WEB_FETCH_MAX_BYTES) {
        return { text: textStart(text, WEB_FETCH_MAX_BYTES), truncated: true };
      }
    }
  }
  return { text: text + (decoder?.decode() ?? ""), truncated: false };
}

/** The same bytes, with the page's whole beginning in the first chunk. */
async function* withWholeBeginning(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let beginning: Buffer | null = Buffer.alloc(0);
  for await (const chunk of chunks) {
    const joined: Uint8Array = beginning ? Buffer.concat([beginning, chunk]) : chunk;
    beginning = beginning && joined.length < beginningLength ? Buffer.from(joined) : null;
    if (!beginning) yield joined;
  }
  if (beginning) yield beginning;
}

/** Many Chinese pages are written in GBK, which their header or their beginning tells. A byte order mark wins. */
function decoderFor(contentType: string | null, beginning: Uint8Array): TextDecoder {
  const firstBytes = Buffer.from(beginning.subarray(0, 3)).toString("hex");
  const marked = byteOrderMarks[firstBytes] ?? byteOrderMarks[firstBytes.slice(0, 4)];
  if (marked) return new TextDecoder(marked);
  const start = new TextDecoder("latin1").decode(beginning.subarray(0, beginningLength));
  const declared =
    /charset\s*=\s*["']?([\w-]+)/i.exec(contentType ?? "") ?? /<meta\b[^<>]*charset\s*=\s*["']?([\w-]+)/i.exec(start);
  try {
    return new TextDecoder(declared?.[1]);
  } catch {
    return new TextDecoder();
  }
}
