// Views of a project that is collected but not yet written.

import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { isWebsiteClonerComponentSpecEvidenceFile } from "../evidence/evidence-files.ts";
import { FONT_SHEET } from "../project/font-sheet.ts";
import { isTextFile, LAYOUT, PAGE, pathOfFile, projectPathKey, STYLE_SHEET } from "../project/path-key.ts";

type Files = readonly GeneratedFile[];

const keyOf = (file: GeneratedFile) => projectPathKey(pathOfFile(file));
const isAppSource = (key: string) => key.endsWith(PAGE) || key.includes("src\\components\\");

function joinedTexts(files: Files, matches: (key: string) => boolean): string {
  return files.flatMap((file) => (isTextFile(file) && matches(keyOf(file)) ? file.content : [])).join("\n");
}

export function websiteClonerFileText(files: Files, relativeName: string): string {
  return files.find((file) => isTextFile(file) && keyOf(file).endsWith(projectPathKey(relativeName)))?.content ?? "";
}

export function websiteClonerFilePathEndsWith(files: Files, relativePath: string): boolean {
  return files.some((file) => keyOf(file).endsWith(projectPathKey(relativePath)));
}

export function websiteClonerComponentSpecCount(files: Files): number {
  return files.filter(isWebsiteClonerComponentSpecEvidenceFile).length;
}

/** In lower case. Style sheets count: a background shows a picture too. */
export function websiteClonerGeneratedRenderCodeText(files: Files): string {
  const others = [STYLE_SHEET, projectPathKey(FONT_SHEET), "src\\styles.css", "src\\app.jsx", "index.html"];
  return joinedTexts(files, (key) => isAppSource(key) || others.some((name) => key.endsWith(name))).toLowerCase();
}

export const appSourceOf = (files: Files): string => joinedTexts(files, isAppSource);

export function styleTextOf(files: Files): string {
  return [STYLE_SHEET, "src/styles.css"]
    .map((name) => websiteClonerFileText(files, name))
    .filter(Boolean)
    .join("\n");
}

/** In lower case. The layout counts, since its metadata names the site's icons. */
export function dataTextOf(files: Files): string {
  return joinedTexts(files, (key) => /src\\(?:lib|data)\\[^\\]+$/.test(key) || key.endsWith(LAYOUT)).toLowerCase();
}

/** The class names that are written out; what an expression computes is unknown. */
export function jsxClassNames(appSource: string): string[] {
  const values = [...appSource.matchAll(/\bclassName\s*=\s*\{?\s*(["'`])(.*?)\1/gs)].map(([, , value]) => value!);
  const names = values.flatMap((value) => value.replace(/\$\{[^}]*\}/g, "$").split(/\s+/));
  return [...new Set(names.filter((name) => name !== "" && !name.includes("$")))];
}

/** Also reads a sheet that doesn't parse, as a model's may. */
export function cssClassSelectors(styleText: string): string[] {
  const blocks = styleText
    .replace(/\/\*.*?(?:\*\/|$)/gs, "")
    .split("{")
    .slice(0, -1);
  const selectors = blocks.map((block) => block.split(/[;}]/).at(-1)!).join(" ");
  return [...new Set(selectors.match(/(?<=\.)-?[a-z_](?:[\w-]|\\.)*/gi)?.map((name) => name.replaceAll("\\", "")))];
}
