/*
 * Turns the bytes of a signed catalog file into checked component definitions for one platform and
 * architecture. The signature comes first, then JSON, then the canonical form, and at last the
 * members. A failed step throws, so a caller gets the whole catalog or none of it.
 */
import { type KeyObject, verify } from "node:crypto";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { type ComponentResourceDefinition, hasMembers, parseDefinition } from "./definition.ts";

/** The programs that are too large to ship, for one kind of machine, each pinned by size and digest. */
export interface ComponentResourceCatalog {
  schemaVersion: 1;
  platform: string;
  arch: string;
  components: ComponentResourceDefinition[];
}

/** Nothing of a file is parsed before its signature has been verified. */
export function verifySignedComponentResourceCatalog(
  bytes: Buffer,
  signature: Buffer,
  { publicKey }: { publicKey: KeyObject },
  platform: string,
  arch: string,
): ComponentResourceCatalog {
  // No digest algorithm is named, so the type of the key decides it, as Ed25519 needs.
  if (signature.length === 0 || !verify(null, bytes, publicKey, signature)) {
    throw new Error("Component resource catalog signature is invalid.");
  }
  let document: unknown;
  try {
    document = JSON.parse(bytes.toString("utf8"));
  } catch (cause) {
    throw new Error("Component resource catalog is not valid JSON.", { cause });
  }
  // Other spacing, or a member given twice, of which the parser keeps only the last, would make
  // the bytes differ.
  if (!bytes.equals(Buffer.from(canonicalJson(document)))) {
    throw new Error("Component resource catalog is not canonical.");
  }
  return parseComponentResourceCatalog(document, platform, arch);
}

/**
 * Checks no signature; that is the task of the function above.
 */
export function parseComponentResourceCatalog(
  document: unknown,
  platform: string,
  arch: string,
): ComponentResourceCatalog {
  if (!hasMembers(document)) throw new Error("Invalid component resource catalog.");
  if (document.schemaVersion !== 1) throw new Error("Unsupported component resource catalog schema.");
  if (document.platform !== platform || document.arch !== arch) {
    throw new Error(`Component resource catalog target mismatch: expected ${platform}-${arch}.`);
  }
  if (!Array.isArray(document.components)) throw new Error("Invalid component resource catalog components.");
  const components = document.components.map(parseDefinition);
  const ids = components.map(({ id }) => id);
  // For the ids a, b, a the third has index 2 but is first found at 0, so "a" is reported.
  const repeated = ids.find((id, index) => ids.indexOf(id) < index);
  if (repeated) throw new Error(`Duplicate component resource id: ${repeated}`);
  return { schemaVersion: 1, platform, arch, components };
}
