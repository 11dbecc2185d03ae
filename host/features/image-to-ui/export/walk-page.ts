import { type DefaultTreeAdapterTypes, defaultTreeAdapter } from "parse5";
import type { ExportState } from "./export-state.ts";

type Element = DefaultTreeAdapterTypes.Element;
type Attribute = Element["attrs"][number];

const page = "index.html";
const embedding = /^(?:base|iframe|frame|object|embed)$/;
const mediaElement = /^(?:img|source|video|audio|track)$/;

/** Rewrites an element of the page before what it contains, and the contents of templates too. */
export async function walk(state: ExportState, node: DefaultTreeAdapterTypes.Node): Promise<void> {
  if ("tagName" in node) {
    await rewriteElement(state, node);
    if ("content" in node) await walk(state, node.content);
  }
  if ("childNodes" in node) for (const child of node.childNodes) await walk(state, child);
}

async function rewriteElement(state: ExportState, element: Element): Promise<void> {
  const { tagName } = element;
  if (embedding.test(tagName)) {
    state.miss(`<${tagName}>`, page, "unsupported_reference");
    removeAttributes(element, "href", "src", "data");
  }
  if (tagName === "meta" && attributeOf(element, "http-equiv")?.toLowerCase() === "refresh") {
    state.miss("<meta refresh>", page, "unsupported_reference");
    removeAttributes(element, "content");
  }
  if (tagName === "style")
    for (const child of element.childNodes) if ("value" in child) child.value = await state.css(child.value, page);
  if (tagName === "script" && attributeOf(element, "src") === undefined) await rewriteInlineScript(state, element);
  for (const attribute of element.attrs) await rewriteAttribute(state, element, attribute);
}

async function rewriteInlineScript(state: ExportState, element: Element): Promise<void> {
  const code = element.childNodes.map((child) => ("value" in child ? child.value : "")).join("");
  const type = attributeOf(element, "type")?.toLowerCase();
  if (!code.trim() || type === "application/json") return;
  const rewritten = await state.script(code, "<inline script>", type === "text/babel");
  element.childNodes = [];
  defaultTreeAdapter.insertText(element, rewritten);
}

async function rewriteAttribute(state: ExportState, element: Element, attribute: Attribute): Promise<void> {
  const { tagName } = element;
  const { value } = attribute;
  const name = attribute.prefix ? `${attribute.prefix}:${attribute.name}` : attribute.name;
  if (/^(?::|v-bind:|\[)/.test(name)) {
    state.miss(`<${tagName} ${name}>`, page, "dynamic_reference");
  } else if (/^(?:xlink:)?href$/.test(name) && /^(?:svg|use|image)$/.test(tagName)) {
    attribute.value = await state.asset(value, page, "html");
  } else if (/^on/.test(name)) {
    attribute.value = await state.script(value, `<${name}>`, false);
  } else if (name === "style") {
    attribute.value = await state.css(value, page);
  } else if (name === "srcset") {
    attribute.value = await rewriteCandidates(state, value);
  } else {
    const kind = kindOf(element, name);
    if (!kind) return;
    attribute.value = await state.asset(value, page, kind);
    // A file opened from disk passes no check of its origin, and a rewritten style sheet none of its digest.
    removeAttributes(element, "integrity", "crossorigin");
  }
}

function kindOf(element: Element, name: string): "script" | "css" | "html" | undefined {
  const { tagName } = element;
  if (tagName === "script" && name === "src") return "script";
  if (tagName === "link" && name === "href") {
    return /stylesheet|icon/i.test(attributeOf(element, "rel") ?? "") ? "css" : undefined;
  }
  return mediaElement.test(tagName) && (name === "src" || name === "poster") ? "html" : undefined;
}

/** A data address runs to the next white space, any other address also to a comma. */
async function rewriteCandidates(state: ExportState, srcset: string): Promise<string> {
  const candidates = srcset.match(/(?:data:\S+|[^\s,]+)(?:\s+\d+(?:\.\d+)?[wx])?/gi) ?? [];
  const rewritten: string[] = [];
  for (const candidate of candidates) {
    const [address = "", ...descriptor] = candidate.replace(/,$/, "").split(/\s+/);
    rewritten.push([await state.asset(address, page, "html"), ...descriptor].join(" "));
  }
  return rewritten.join(", ");
}

const attributeOf = ({ attrs }: Element, name: string) => attrs.find((attribute) => attribute.name === name)?.value;

function removeAttributes(element: Element, ...names: string[]): void {
  element.attrs = element.attrs.filter(({ name }) => !names.includes(name));
}
