/*
 * Picks the extractor by the manifest's `archiveKind`, not by looking at the bytes; whatever is
 * not `zip` is read as tar.gz.
 */
import type { RuntimeArtifact } from "../manifest.ts";
import type { Extraction } from "./archive-paths.ts";
import { extractTarGzip } from "./extract-tar.ts";
import { extractZip } from "./extract-zip.ts";

export function extractVideoCorvantaRuntimeArchive(
  archive: Uint8Array,
  root: string,
  { archiveKind }: Pick<RuntimeArtifact, "archiveKind">,
  maxBytes: number,
): Promise<Extraction> {
  return (archiveKind === "zip" ? extractZip : extractTarGzip)(archive, root, maxBytes);
}
