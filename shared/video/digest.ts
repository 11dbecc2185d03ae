// Page and host compare these digests, so both must compute them with this code.
import { canonicalJson } from "../canonical-json.ts";
import { sha256 } from "../sha256.ts";

const versionPrefix = "v1-";

export const stableVideoCorvantaSerialize = canonicalJson;

export const stableVideoCorvantaHash = (value: unknown): string =>
  versionPrefix + sha256(stableVideoCorvantaSerialize(value));

export const isVersionedHash = (value: unknown): value is string =>
  typeof value === "string" && /^v1-[0-9a-f]{64}$/.test(value);

/** An id such as "decision-3fa9…": the word, and the value's digest without its version. */
export const digestId = (word: string, value: unknown): string =>
  `${word}-${stableVideoCorvantaHash(value).slice(versionPrefix.length)}`;
