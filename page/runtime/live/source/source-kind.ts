/*
 * Sorts the path of a written file into a kind of source by its extension. The extension lists are
 * turned into one lookup map when the module loads. HTML is decided apart from that map, because
 * the same extension can mean a plain page or a presentation.
 */
import type { WorkProfile } from "../progress/work-profile.ts";

/** What kind of file a tool call writes. */
export type SourceKind = "html-deck" | "html" | "markdown" | "json" | "code" | "text";

/** Files of any other kind, pictures and archives among them, have no text to show. */
const extensions = {
  markdown: "md markdown mdx",
  json: "json jsonc json5 jsonl ndjson geojson ipynb webmanifest",
  code:
    "js mjs cjs jsx ts mts cts tsx vue svelte astro css scss sass less xml svg yaml yml toml sql graphql proto py rb " +
    "php java kt kts scala groovy swift m mm c h cc cpp hxx hpp cs fs go rs zig dart lua r jl pl ex exs erl hs clj " +
    "sh bash zsh fish ps1 bat cmd gradle cmake tf glsl wgsl",
  text: "txt text log csv tsv ini cfg conf env properties srt vtt rst adoc tex gitignore",
} satisfies Partial<Record<SourceKind, string>>;

/**
 * Should a name stand under two kinds, the later kind wins, because later pairs overwrite earlier
 * ones in a map.
 */
const kindOfExtension = new Map(
  Object.entries(extensions).flatMap(([kind, names]) => names.split(" ").map((name) => [name, kind as SourceKind])),
);

/** Work whose HTML files are presentations. */
export const isPreviewProfile = (profile: WorkProfile): boolean => profile === "deck";

export function classifySourcePath(path: string, profile: WorkProfile, deckContextSeen: boolean): SourceKind | null {
  const name = path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1).toLowerCase();
  // For ".gitignore" this yields "gitignore", which the text list holds. Without a dot the whole
  // name would pass for an extension, so a file called "md" needs the check below.
  const extension = name.slice(name.lastIndexOf(".") + 1);
  if (!name.includes(".")) return null;
  if (extension === "html" || extension === "htm") {
    // A report.html in a deck profile is a deck, and so is Slides.HTM in any profile.
    return isPreviewProfile(profile) || deckContextSeen || /deck|slides|ppt/.test(name) ? "html-deck" : "html";
  }
  return kindOfExtension.get(extension) ?? null;
}
