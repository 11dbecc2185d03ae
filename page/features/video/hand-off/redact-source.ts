export const REDACTED_SOURCE_REFERENCE = "[redacted-reference]";

const rest = String.raw`[^\s"'\x60<>]`;
const outsideReferences = [
  new RegExp(String.raw`\b(?:https?|wss?|ftp|file)://${rest}+`, "gi"),
  new RegExp(String.raw`\\\\${rest}+`, "g"),
  new RegExp(String.raw`\b[a-z]:[\\/]${rest}+`, "gi"),
  new RegExp(String.raw`(?<=^|[\s(])/(?:Users|home|Volumes|tmp|var|private|opt|mnt)/${rest}*`, "gm"),
  new RegExp(String.raw`(?<=["'\x60])/(?:[\w.-]+/)+${rest}*`, "g"),
];

/** Replaces web addresses and local paths, which a model would otherwise copy into its scene. */
export const sanitizeVideoReelmarkImplementationSource = (source: string): string =>
  outsideReferences.reduce((text, reference) => text.replace(reference, REDACTED_SOURCE_REFERENCE), source);
