// A preview must be viewable offline from its own folder, so all that it refers to is followed before a browser opens it.
import { lstat, realpath } from "node:fs/promises";
import { dirname, extname, relative, resolve } from "node:path";
import { isWithin } from "../../files/link-free-path.ts";
import { PreviewSourceError, previewTextReader } from "../preview-sources.ts";
import { cssReferences } from "./css.ts";
import { htmlReferences } from "./html.ts";
import { scriptReferences, UNRESOLVED } from "./script.ts";

export interface ReferenceInspection {
  /** Every reference leads to a file of the preview. */
  complete: boolean;
  hasNetworkReference: boolean;
  hasAbsolutePath: boolean;
}

type Flaw = "unresolved" | "network" | "outside";

const MAX_PREVIEW_REFERENCE_FILES = 64;

const SCANNERS = new Map([
  [".html", htmlReferences],
  [".htm", htmlReferences],
  [".css", cssReferences],
  [".js", scriptReferences],
  [".mjs", scriptReferences],
  [".cjs", scriptReferences],
]);
const scannerOf = (file: string) => SCANNERS.get(extname(file).toLowerCase());

/** The first match decides. */
const FLAWED_FORMS: [RegExp, Flaw][] = [
  [/^(https?:)?\/\//i, "network"],
  [/^(data|blob):/i, "unresolved"],
  [/^[a-z][a-z0-9+.-]*:|^\/|\\/i, "outside"],
];

export async function inspectPreviewReferences(root: string): Promise<ReferenceInspection> {
  const actualRoot = await realpath(root);
  const read = previewTextReader(root);
  const flaws = new Set<Flaw>();
  // A set is iterated in the order of insertion, also while it grows.
  const scheduled = new Set(["index.html"]);
  for (const file of scheduled) {
    const source = await read(file).catch((error) => {
      if (error instanceof PreviewSourceError) throw error;
      flaws.add("unresolved");
      return "";
    });
    for (const reference of scannerOf(file)!(source)) {
      const { flaw, target } = await follow(reference, resolve(root, dirname(file)), actualRoot);
      if (flaw) flaws.add(flaw);
      if (target && scannerOf(target)) scheduled.add(relative(root, target));
      if (scheduled.size > MAX_PREVIEW_REFERENCE_FILES) throw new Error("Preview reference file limit exceeded");
    }
  }
  return {
    complete: flaws.size === 0,
    hasNetworkReference: flaws.has("network"),
    hasAbsolutePath: flaws.has("outside"),
  };
}

async function follow(written: string, folder: string, actualRoot: string): Promise<{ flaw?: Flaw; target?: string }> {
  const reference = decodeReference(written);
  if (reference.includes(UNRESOLVED)) return { flaw: "unresolved" };
  if (reference.startsWith("#")) return {};
  const flaw = FLAWED_FORMS.find(([form]) => form.test(reference))?.[1];
  if (flaw) return { flaw };
  const [path] = reference.split(/[?#]/);
  if (!path) return {};

  const target = resolve(folder, path);
  if (!isWithin(actualRoot, target)) return { flaw: "outside" };
  if (!(await lstat(target).catch(() => null))?.isFile()) return { flaw: "unresolved" };
  const real = await realpath(target).catch(() => null);
  return real && isWithin(actualRoot, real) ? { target } : { flaw: "outside" };
}

/** Browsers load an address with a stray "%" all the same, so it is judged as it is written. */
function decodeReference(written: string): string {
  try {
    return decodeURIComponent(written).trim();
  } catch {
    return FLAWED_FORMS.some(([form]) => form.test(written.trim())) ? written.trim() : UNRESOLVED;
  }
}
