import type { Root } from "postcss";
import parseValue, { type Node, type StringNode, type WordNode } from "postcss-value-parser";

type Reference = StringNode | WordNode;

/** Null for a text that is neither a style sheet nor a declaration list. */
export async function parseStyle(text: string): Promise<Root | null> {
  const { CssSyntaxError, parse } = await import("postcss");
  try {
    return parse(text);
  } catch (error) {
    if (error instanceof CssSyntaxError) return null;
    throw error;
  }
}

/** Replaces each address of a style, in the order in which they are written. */
export async function rewriteStyle(sheet: Root, replace: (reference: string) => Promise<string>): Promise<string> {
  const values: { isImport: boolean; text: string; set(value: string): void }[] = [];
  sheet.walkAtRules(/^import$/i, (rule) => {
    values.push({ isImport: true, text: rule.params, set: (value) => Object.assign(rule, { params: value }) });
  });
  sheet.walkDecls((declaration) => {
    const value = /^src$/i.test(declaration.prop) ? withoutLegacyFonts(declaration.value) : declaration.value;
    declaration.value = value;
    values.push({ isImport: false, text: value, set: (changed) => Object.assign(declaration, { value: changed }) });
  });

  for (const value of values) {
    const parsed = parseValue(value.text);
    const references = referencesIn(parsed.nodes);
    const first = parsed.nodes.find(({ type }) => type !== "space" && type !== "comment");
    if (value.isImport && references.length === 0 && first && isReference(first)) references.push(first);
    for (const reference of references) reference.value = (await replace(reference.value)) || reference.value;
    if (references.length > 0) value.set(parsed.toString());
  }
  return sheet.toString();
}

function referencesIn(nodes: readonly Node[]): Reference[] {
  return nodes.flatMap((node) => {
    if (node.type !== "function") return [];
    if (/^url$/i.test(node.value)) return node.nodes.filter(isReference);
    const isImageSet = /^(?:-webkit-)?image-set$/i.test(node.value);
    return node.nodes.flatMap((child) => (isImageSet && child.type === "string" ? child : referencesIn([child])));
  });
}

const isReference = (node: Node): node is Reference => node.type === "string" || node.type === "word";

/** No browser of today reads these formats, and their files can't be packed: a page with icons would never be complete. */
function withoutLegacyFonts(value: string): string {
  const sources = value.split(/,(?=\s*(?:url|local)\()/i);
  const modern = sources.filter((source) => !/format\(\s*["']?(?:svg|embedded-opentype)["']?\s*\)\s*$/i.test(source));
  return modern.length > 0 ? modern.join(",").trim() : value;
}
