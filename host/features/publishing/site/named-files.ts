// What a page names without pointing at it in its markup: the goal of a link, and the files that its scripts load.
import { readdirSync } from "node:fs";
import { extname, join, resolve } from "node:path";
import { foldersAround } from "../../../agent/html-delivery/folders-around.ts";
import type { NamedByPage } from "../../../agent/html-delivery/verification.ts";
import { webTypes } from "../../../core/http/web-types.ts";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import { mapInSlices } from "../../../core/time-slices.ts";

/** Between two quotation marks. */
const wholeName = /["'`]([^"'`\n<>:]{1,300}\.[a-z][a-z\d]{1,11}(?:[?#][^"'`\n<>]{0,300})?)(?=["'`])/gi;
/** The program puts the rest together, as of "img/frame-". The beginning "./" would mean all that lies around. */
const beginning = /["'`]((?:\.{0,2}\/)*[^"'`\n<>:./][^"'`\n<>:]{0,300}\/[^"'`\n<>:/]*)(?=["']\s*\+|\$\{)/g;
/** Behind such a beginning: what answers at "/api/" + id is the server's own program, and isn't loaded as one. */
const endsAsScript = /^(?:["']\s*\+[^;,"'`\n]{0,80}["'`]|\$\{[^}`\n]{0,80}\})\.m?js\b/;
const hasEnding = /[^/]\.[a-z][a-z\d]{1,11}$/i;

const isFile = (path: string) => statsOf(path)?.isFile() ?? false;

/** Those under `root` that are there. */
export async function filesNamed({ kind, text, folders }: NamedByPage, root: string): Promise<string[]> {
  const find = kind === "link" ? linkedFiles : loadedFiles;
  return (await find(text, folders, root)).filter((path) => isInside(path, root));
}

/** Some attributes hold a list. A server also finds a page without its ending, and that of a folder. */
async function linkedFiles(text: string, folders: readonly string[], root: string): Promise<string[]> {
  const names = new Set([text.trim(), ...text.split(/[\s,]+/)].map(withoutQuery));
  return [...names].filter(Boolean).flatMap((name) => {
    const places = placesOf(name, folders, root);
    const pages = places.flatMap((path) => [`${path}.html`, join(path, "index.html")]);
    return [...(hasEnding.test(name) ? places : []), ...pages].find(isFile) ?? [];
  });
}

async function loadedFiles(text: string, folders: readonly string[], root: string): Promise<string[]> {
  const found = await mapInSlices(text.matchAll(wholeName), ([, name = ""]) =>
    placesOf(withoutQuery(name), folders, root).find(isFile),
  );
  const begun = await mapInSlices(text.matchAll(beginning), ({ 0: start, 1: name = "", index }) => {
    const files = filesBeginningWith(name, folders, root);
    const isScript = endsAsScript.test(text.slice(index + start.length, index + start.length + 200));
    return isScript ? files : files.filter((file) => !/\.m?js$/i.test(file));
  });
  return [...found.filter((path) => path !== undefined), ...begun.flat()];
}

/** Of the web alone, since the rest of the name isn't known. */
function filesBeginningWith(name: string, folders: readonly string[], root: string): string[] {
  const start = name.lastIndexOf("/") + 1;
  const folder = placesOf(name.slice(0, start), folders, root).find((path) => statsOf(path)?.isDirectory());
  if (!folder) return [];
  const isWanted = (file: string) => file.startsWith(name.slice(start)) && extname(file).toLowerCase() in webTypes;
  return readdirSync(folder)
    .filter(isWanted)
    .map((file) => join(folder, file));
}

/** A site's own folder can be any around its page. */
const placesOf = (name: string, folders: readonly string[], root: string): string[] =>
  name.startsWith("/")
    ? folders.flatMap((folder) => foldersAround(folder, root)).map((folder) => join(folder, name))
    : folders.map((folder) => resolve(folder, name));

function withoutQuery(address: string): string {
  const path = address.replace(/[?#].*/s, "");
  try {
    return decodeURIComponent(path);
  } catch {
    // A stray percent sign stands for itself in a file's name.
    return path;
  }
}
