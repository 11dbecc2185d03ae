import { readCappedBody } from "../../../core/http/read-body.ts";
import { isSelfContainedScript, offlineResourceType, pinnedAddress } from "../preview/allowed-addresses.ts";

/** A file that an exported page needs. */
export interface OfflineResourceRequest {
  url: string;
  /** The file that refers to it: "index.html" or the address of a style sheet. */
  source: string;
  kind: "html" | "css" | "script";
}

export interface OfflineResource {
  bytes: Uint8Array;
  mimeType?: string;
  license?: string;
  /** The script loads nothing more. */
  selfContainedScript?: boolean;
}

export type OfflineResourceLoader = (request: OfflineResourceRequest) => Promise<OfflineResource | undefined>;

/** Of one file. */
export const mostResourceBytes = 10 * 1024 * 1024;
const requestLimitMs = 20_000;
const pictureTypes = ["png", "jpeg", "webp", "avif", "gif", "svg+xml"].map((name) => `image/${name}`);

/** Loads the public files that a generated page may use, and nothing else. */
export function createImageToUiOfflineResourceLoader(fetchImpl: typeof fetch = fetch): OfflineResourceLoader {
  return async (request) => {
    const address = pinnedAddress(request.url);
    const type = URL.canParse(address) ? offlineResourceType(address) : undefined;
    const selfContainedScript = isSelfContainedScript(address);
    if (!type || (request.kind === "script" && !selfContainedScript)) return undefined;

    const signal = AbortSignal.timeout(requestLimitMs);
    const response = await fetchImpl(address, { redirect: "error", credentials: "omit", signal });
    const mimeType = (response.headers.get("content-type") ?? "").split(";")[0]!.trim().toLowerCase();
    const isAccepted = type === "image" ? pictureTypes.includes(mimeType) : mimeType !== "text/html";
    if (!response.ok || !response.body || !isAccepted) {
      await response.body?.cancel();
      return undefined;
    }
    const bytes = await readCappedBody(response, mostResourceBytes, signal);
    return bytes ? { bytes, mimeType, selfContainedScript } : undefined;
  };
}
