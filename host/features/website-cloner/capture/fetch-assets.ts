// The host fetches the assets: a script of the page can't read what lies on another origin, as most pictures do.
import { readCappedBody } from "../../../core/http/read-body.ts";
import { fetchWithWebPolicy } from "../../../providers/web/native/web-target-policy.ts";
import { MOST_ASSET_BYTES } from "../evidence/evidence-files.ts";
import { extensionForWebsiteClonerAsset } from "../pack/asset-paths.ts";
import type { WebsiteClonerAssetContent } from "./capture-records.ts";
import type { CaptureTools } from "./capture-viewport.ts";

const MOST_FILES = 80;
const MOST_BYTES_IN_ALL = 40 * 1024 * 1024;
const AT_ONCE = 6;

/** What can't be fetched within the limits stays a remote reference. */
export async function fetchAssets(
  { reach, limits, signal: stop }: CaptureTools,
  sources: readonly string[],
  pageUrl: string,
): Promise<WebsiteClonerAssetContent[]> {
  // One time limit covers all downloads together, so a slow server takes time from the files after
  // it.
  const signal = AbortSignal.any([stop, AbortSignal.timeout(limits.pictureMs)]);
  const headers = { referer: `${new URL(pageUrl).origin}/` };
  const fetched = new Map<string, WebsiteClonerAssetContent>();
  let room = MOST_BYTES_IN_ALL;

  async function fetchOne(source: string): Promise<void> {
    const response = await fetchWithWebPolicy(source, { signal, headers }, undefined, reach.check);
    const mimeType = response.headers.get("content-type")?.split(";")[0] ?? "";
    // A server may answer a missing picture with a web page and status 200, so the type is checked
    // besides the status.
    const isAsset = extensionForWebsiteClonerAsset(source, mimeType) !== ".bin" && mimeType !== "text/html";
    if (!response.ok || !isAsset) return response.body?.cancel();
    const bytes = await readCappedBody(response, MOST_ASSET_BYTES);
    // No await lies between this check and the subtraction, so the six workers can't spend the
    // same room twice. A file too large for what is left is skipped, and a smaller one may still
    // fit.
    if (!bytes || bytes.length === 0 || bytes.length > room) return;
    room -= bytes.length;
    fetched.set(source, { source, mimeType, base64: Buffer.from(bytes).toString("base64") });
  }

  // The workers draw from one shared iterator, so each entry is taken once. Errors are caught
  // inside the loop, or one bad file would end its worker.
  const waiting = sources.slice(0, MOST_FILES).values();
  const workers = Array.from({ length: AT_ONCE }, async () => {
    for (const source of waiting) await fetchOne(source).catch(() => {});
  });
  await Promise.all(workers);
  // Only an abort from outside throws. When the time is up, the files fetched so far are returned.
  stop.throwIfAborted();
  return sources.flatMap((source) => fetched.get(source) ?? []);
}
