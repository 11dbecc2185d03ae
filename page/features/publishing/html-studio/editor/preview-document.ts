import { escapeAttribute } from "entities";
import { drawsItself } from "./draws-itself.ts";
import { createTextEditor } from "./edit-texts.ts";
import { holdInput } from "./hold-input.ts";
import { numberSource } from "./number-source.ts";
import { parseSource, withoutByteOrderMark } from "./parse-source.ts";
import { type EditorFunctions, type EditorSetup, runEditor } from "./run-editor.ts";
import { applySplices } from "./serialize.ts";
import type { NumberedSource, Splice } from "./source-records.ts";
import {
  attributeOf,
  elementsOf,
  removeStartTag,
  replaceAttribute,
  type SourceElement,
  textOf,
} from "./source-tree.ts";
import { standInStorage } from "./stand-in-storage.ts";

const functions: EditorFunctions = { createTextEditor, holdInput };

// The frame has none of the window's tokens, and this colour shows on light and dark pages.
const editingStyle = `
html-studio-text, img[data-html-studio-image] { pointer-events: auto !important; outline: 1px dashed #1aa3bd80 !important; }
html-studio-text { user-select: text !important; cursor: text !important; outline-offset: 2px; }
html-studio-text:empty { display: inline-block; min-width: 1em; }
img[data-html-studio-image] { cursor: pointer !important; outline-offset: -3px !important; }
:is(html-studio-text, img[data-html-studio-image]):is(:hover, :focus) { outline: 3px solid #1aa3bd !important; }`;

/** A page of a site, read for the editor. */
export interface StudioPage {
  source: string;
  numbered: NumberedSource;
  title: string;
  drawsItself(): Promise<boolean>;
  /** The page as the preview shows it: with the editor, and with its site's files. */
  htmlStudioEditablePreviewDocument(token: string): string;
}

/** `site` is the address under which the site's folder is served, and `folder` the path to the page's own. */
export function readStudioPage(source: string, site: string, folder: string): StudioPage {
  const tree = parseSource(source);
  const elements = [...elementsOf(tree)];
  const { numbered, marks } = numberSource(source, tree);
  const title = elements.find(({ tagName }) => tagName === "title");
  const ownBase = elements.map((element) => element.tagName === "base" && attributeOf(element, "href")).find(Boolean);
  const ownFolder = folder ? `${site}${folder.split("/").map(encodeURIComponent).join("/")}/` : site;
  const base = URL.parse(inSite(ownBase || "", site), ownFolder)?.href ?? ownFolder;

  function htmlStudioEditablePreviewDocument(token: string): string {
    // Anything before the doctype would put the page into quirks mode.
    const start =
      tree.childNodes.find(({ nodeName }) => nodeName === "#documentType")?.sourceCodeLocation?.endOffset ?? 0;
    const text = `<base href="${escapeAttribute(base)}">${editorScript({ token, sourceTexts: numbered.texts, style: editingStyle })}`;
    return applySplices(withoutByteOrderMark(source), [
      { start, end: start, text },
      ...marks,
      ...elements.flatMap((element) => adapt(element, site)),
    ]);
  }

  return {
    source,
    numbered,
    title: title ? textOf(title) : "",
    drawsItself: () =>
      drawsItself(tree, numbered.texts, (address) => {
        const local = URL.parse(inSite(address, site), base)?.href;
        // The page may not choose what the application asks for.
        return local?.startsWith(site) ? local : null;
      }),
    htmlStudioEditablePreviewDocument,
  };
}

function editorScript(setup: EditorSetup): string {
  const data = JSON.stringify(setup).replaceAll("<", "\\u003c");
  const members = Object.entries(functions).map(([name, code]) => `${name}: ${code}`);
  return `<script>(${standInStorage})(); (${runEditor})(${data}, { ${members.join(", ")} });</script>`;
}

const isElsewhere = (address: string) => /^([a-z][a-z\d+.-]*:|\/\/)/i.test(address);

/** The site is served from a folder, so an address from the site's root needs that folder in front. */
const inSite = (address: string, site: string) => address.replace(/^\/(?!\/)/, () => site);

const stylesInSite = (styles: string, site: string) =>
  styles.replace(/((?:url\(|@import)\s*["']?)\/(?![/*])/gi, (_, start: string) => start + site);

const listInSite = (value: string, site: string) =>
  value.replace(/(^|,\s*)\/(?!\/)/g, (_, start: string) => start + site);

/**
 * Attributes that hold addresses, with what moves those from the site's root. Scripts that load pictures lazily take them
 * from the ones that begin with "data-".
 */
const addressAttributes: Record<string, (value: string, site: string) => string> = {
  src: inSite,
  href: inSite,
  poster: inSite,
  data: inSite,
  background: inSite,
  srcset: listInSite,
  imagesrcset: listInSite,
  "data-src": inSite,
  "data-srcset": listInSite,
  "data-original": inSite,
  "data-bg": inSite,
  style: stylesInSite,
};

/** Changes for the preview alone; none of them is saved. */
function adapt(element: SourceElement, site: string): Splice[] {
  if (element.tagName === "meta") {
    return /^(refresh|content-security-policy)$/i.test(attributeOf(element, "http-equiv") ?? "")
      ? removeStartTag(element)
      : [];
  }
  if (element.tagName === "style") {
    return element.childNodes.flatMap((node) => {
      const place = node.sourceCodeLocation;
      if (!("value" in node) || !place) return [];
      return { start: place.startOffset, end: place.endOffset, text: stylesInSite(node.value, site) };
    });
  }
  const moved = element.attrs.flatMap(({ name, prefix, value }) => {
    const written = prefix ? `${prefix}:${name}` : name;
    const text = Object.hasOwn(addressAttributes, name) ? addressAttributes[name]!(value, site) : value;
    return text === value ? [] : replaceAttribute(element, written, `${written}="${escapeAttribute(text)}"`);
  });
  const isLocal = element.attrs.some(
    ({ name, value }) => ["src", "href", "poster"].includes(name) && !isElsewhere(value),
  );
  // The folder's styles and pictures may be shown but not read, and these attributes ask to read them.
  const asksToRead = isLocal && element.tagName !== "script" ? ["crossorigin", "integrity"] : [];
  return [...moved, ...asksToRead.flatMap((name) => replaceAttribute(element, name))];
}
