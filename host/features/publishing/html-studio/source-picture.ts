// Where a new picture of a built page goes in the page's project.
import { existsSync } from "node:fs";
import { join, posix } from "node:path";
import type { SourceChange } from "../../../../shared/publishing/source-changes.ts";
import { firstFreeName } from "../../knowledge/vault/article-id.ts";
import { enumerateRepairProjectSourceFiles } from "../../website-cloner/project/project-listing.ts";
import type { PlacedChange, SourceFiles } from "./source-text.ts";

interface PictureProject {
  path: string;
  /** False for a folder with what tools have made. */
  isOwn(folder: string): boolean;
  files: SourceFiles;
}

const withoutEnding = (address: string) => address.replace(/[?#].*/s, "").replace(/\.\w+$/, "");

/**
 * The new picture lies beside the old one, which other pages may show, and is added to `pictures`. Returns the change of
 * its address in the source.
 */
export function placePicture(
  project: PictureProject,
  change: SourceChange,
  pictures: Map<string, Buffer>,
): PlacedChange {
  const [, type = "png", base64 = ""] = /^data:image\/(png|jpeg|webp|gif|bmp);base64,(.*)$/s.exec(change.to) ?? [];
  const imported = importOf(project, change.from);
  // An embedded picture has no place of its own, and one of another site has none here.
  const isElsewhere = /^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(change.from);
  const from = imported?.specifier ?? change.from;
  const address = withoutEnding(isElsewhere ? "/images/picture" : from);
  const stem = imported ? address : address.replace(/[^\w./-]+/g, "-");
  const folder = imported ? posix.dirname(imported.file) : posix.join("public", posix.dirname(posix.join("/", stem)));
  const fileOf = (name: string) => `${posix.join(folder, posix.basename(name))}.${type}`;
  const isTaken = (name: string) => pictures.has(fileOf(name)) || existsSync(join(project.path, fileOf(name)));
  const name = firstFreeName(`${stem}-edited`, isTaken);
  pictures.set(fileOf(name), Buffer.from(base64, "base64"));
  return { ...change, from, to: `${name}.${type}`, isAddress: true };
}

/** "hill.Dk3x9_aB.png" for a picture that the source imports as "~/assets/hill.png": the build adds a code to its name. */
function importOf({ path, isOwn, files }: PictureProject, address: string) {
  const sources = [...files.values()];
  const built = posix.basename(withoutEnding(address.slice(0, 2_000)));
  const [, stem] = /^(.+?)[.-](?:[\w-]{8}(?:_\w+)?|[\da-f]{16,})$/.exec(built) ?? [];
  if (!stem || sources.some((source) => source.includes(address))) return null;
  const name = String.raw`/${RegExp.escape(stem)}\.(?:png|jpe?g|webp|gif|avif|svg)`;
  const inString = new RegExp(`(?<=["'\`])[^"'\`\\s]*${name}(?=["'\`])`, "g");
  const specifiers = [...new Set(sources.flatMap((source) => source.match(inString) ?? []))];
  const isPicture = new RegExp(`${name}$`);
  const isWanted = (file: string) => (file.endsWith("/") ? isOwn(file) : isPicture.test(`/${file}`));
  const found = enumerateRepairProjectSourceFiles(path, isWanted).files;
  return specifiers.length === 1 && found.length === 1 ? { specifier: specifiers[0]!, file: found[0]! } : null;
}
