/*
 * Parses a page and turns its markup into a flat list of typed references, together with the
 * address that a base element supplies. The tree is flattened first; then each element's
 * attributes are sorted into kinds, and the text of style and script elements goes ahead of their
 * attributes. Nothing is resolved or read here: Verification follows the files and stylesheets,
 * and only notes links and programs.
 */
import { type DefaultTreeAdapterTypes, parse } from "parse5";
import type { Reference } from "./references.ts";

type Element = DefaultTreeAdapterTypes.Element;

export interface PageReferences {
  /** The address of the first base element that has one. */
  base: string | undefined;
  references: Reference[];
}

const resourceAttributes = new Map([
  ["src", ["script", "img", "source", "video", "audio", "track", "iframe", "embed", "input"]],
  ["poster", ["video"]],
  ["data", ["object"]],
  ["href", ["use", "image"]],
]);
const resourceRelations = ["stylesheet", "icon", "preload", "modulepreload"];
const linkAttribute = /^(?:href|background|content|data-.+)$/;
/**
 * Matches names such as `:src`, `v-bind:href` and `[src]`. The lookahead keeps out `:data-id`,
 * which the word boundary after "data" would let through.
 */
const boundAttribute = /^(?::|v-bind:|\[)(?:src|srcset|href|poster|data)\b(?!-)/i;
/**
 * A data address may hold commas, so it runs to the next white space, while other addresses end at
 * a comma. The descriptor is consumed too: "a.png 1x, b.png 2x" gives a.png and b.png, not 1x and
 * 2x.
 */
const sourceCandidate = /(data:\S+|[^\s,]+)(?:\s+[\d.]+[wx])?/gi;

export function htmlReferences(html: string): PageReferences {
  const elements = elementsOf(parse(html));
  const bases = elements.filter(({ tagName }) => tagName === "base").map((element) => attributeOf(element, "href"));
  // A base without href is passed over, but an empty href counts as found and ends the search.
  return { base: bases.find((href) => href !== undefined), references: elements.flatMap(referencesOf) };
}

/** In the order of the page. Tags that nobody closed can lie thousands deep in each other. */
function elementsOf(page: DefaultTreeAdapterTypes.ParentNode): Element[] {
  const elements: Element[] = [];
  const waiting = page.childNodes.toReversed();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (!("tagName" in node)) continue;
    elements.push(node);
    // A template keeps its children in `content`, not in its own child list. Children are pushed
    // in reverse so that the first is popped next, which keeps page order without recursion.
    for (const child of ("content" in node ? node.content : node).childNodes.toReversed()) waiting.push(child);
  }
  return elements;
}

function referencesOf(element: Element): Reference[] {
  const ofAttributes = element.attrs.flatMap(({ name, value }) => attributeReferences(element, name, value));
  if (element.tagName !== "style" && element.tagName !== "script") return ofAttributes;
  const text = element.childNodes.map((node) => ("value" in node ? node.value : "")).join("");
  return [{ kind: element.tagName === "style" ? "inline-css" : "program", text }, ...ofAttributes];
}

function attributeReferences(element: Element, name: string, text: string): Reference[] {
  const { tagName } = element;
  if (boundAttribute.test(name)) {
    return [{ kind: "unresolved", text: `${tagName} ${name}=${text}`, reason: "dynamic resource attribute" }];
  }
  // Bare declarations are no stylesheet, so a dummy rule around them lets the CSS parser read
  // them.
  if (name === "style") return [{ kind: "inline-css", text: `element { ${text} }` }];
  if (name === "srcset" && (tagName === "img" || tagName === "source")) {
    return [...text.matchAll(sourceCandidate)].map(([, address = ""]) => ({ kind: "file", text: address }));
  }
  if (name === "href" && tagName === "link") return linkReferences(element, text);
  if (resourceAttributes.get(name)?.includes(tagName)) return [{ kind: "file", text }];
  if (name.startsWith("on")) return [{ kind: "program", text }];
  return linkAttribute.test(name) ? [{ kind: "link", text }] : [];
}

function linkReferences(link: Element, text: string): Reference[] {
  const relations = (attributeOf(link, "rel") ?? "").toLowerCase().split(/\s+/);
  if (!relations.some((relation) => resourceRelations.includes(relation))) return [{ kind: "link", text }];
  // A preload with `as="style"` counts as a stylesheet, so the references inside it are followed
  // as well.
  const isStylesheet = relations.includes("stylesheet") || attributeOf(link, "as") === "style";
  return [{ kind: isStylesheet ? "stylesheet" : "file", text }];
}

function attributeOf(element: Element, name: string): string | undefined {
  return element.attrs.find((attribute) => attribute.name === name)?.value;
}
