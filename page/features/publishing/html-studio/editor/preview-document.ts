import { escapeAttribute } from "entities";
import { t } from "../texts.ts";
import { createTextEditor } from "./edit-texts.ts";
import { holdInput } from "./hold-input.ts";
import { numberSource } from "./number-source.ts";
import { type EditorFunctions, type EditorSetup, runEditor } from "./run-editor.ts";
import { applySplices, splicesFor } from "./serialize.ts";
import type { Splice } from "./source-records.ts";
import {
  attributeOf,
  elementsOf,
  parseSource,
  removeStartTag,
  replaceAttribute,
  type SourceElement,
  withoutByteOrderMark,
} from "./source-tree.ts";
import { standInStorage } from "./stand-in-storage.ts";

const functions: EditorFunctions = { applySplices, splicesFor, createTextEditor, holdInput };

// The frame has none of the window's tokens, and this colour shows on light and dark pages.
const editingStyle = `
html-studio-text, img[data-html-studio-image] { pointer-events: auto !important; outline: 1px dashed #1aa3bd80 !important; }
html-studio-text { user-select: text !important; cursor: text !important; outline-offset: 2px; }
html-studio-text:empty { display: inline-block; min-width: 1em; }
img[data-html-studio-image] { cursor: pointer !important; outline-offset: -3px !important; }
:is(html-studio-text, img[data-html-studio-image]):is(:hover, :focus) { outline: 3px solid #1aa3bd !important; }`;

/** The page as the preview shows it: with the editor, and with its relative files at `baseAddress`. */
export function htmlStudioEditablePreviewDocument(source: string, token: string, baseAddress: string): string {
  const tree = parseSource(source);
  const elements = [...elementsOf(tree)];
  const { numbered, marks } = numberSource(source, tree);
  const messages = { pictureGone: t("pictureGone") };
  const ownBase = elements.map((element) => element.tagName === "base" && attributeOf(element, "href")).find(Boolean);
  const base = URL.parse(fromFolder(ownBase || ""), baseAddress)?.href ?? baseAddress;
  // Anything before the doctype would put the page into quirks mode.
  const start =
    tree.childNodes.find(({ nodeName }) => nodeName === "#documentType")?.sourceCodeLocation?.endOffset ?? 0;
  const text = `<base href="${escapeAttribute(base)}">${editorScript({ token, numbered, style: editingStyle, messages })}`;
  return applySplices(withoutByteOrderMark(source), [
    { start, end: start, text },
    ...marks,
    ...elements.flatMap(adapt),
  ]);
}

function editorScript(setup: EditorSetup): string {
  const data = JSON.stringify(setup).replaceAll("<", "\\u003c");
  const members = Object.entries(functions).map(([name, code]) => `${name}: ${code}`);
  return `<script>(${standInStorage})(); (${runEditor})(${data}, { ${members.join(", ")} });</script>`;
}

/** A built site names its files from the site's root, which is the page's folder. */
const fromFolder = (address: string) => (/^\/(?!\/)/.test(address) ? `.${address}` : address);

/** Changes for the preview alone; none of them is saved. */
function adapt(element: SourceElement): Splice[] {
  if (element.tagName === "meta") {
    return /^(refresh|content-security-policy)$/i.test(attributeOf(element, "http-equiv") ?? "")
      ? removeStartTag(element)
      : [];
  }
  const local = element.attrs.filter(
    ({ name, value }) => ["src", "href", "poster"].includes(name) && !/^([a-z][a-z\d+.-]*:|\/\/)/i.test(value),
  );
  const moved = local
    .filter(({ value }) => value.startsWith("/"))
    .flatMap(({ name, value }) => replaceAttribute(element, name, `${name}="${escapeAttribute(fromFolder(value))}"`));
  // The folder's styles and pictures may be shown but not read, and these attributes ask to read them.
  const asksToRead = local.length > 0 && element.tagName !== "script" ? ["crossorigin", "integrity"] : [];
  return [...moved, ...asksToRead.flatMap((name) => replaceAttribute(element, name))];
}
