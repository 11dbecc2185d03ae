/*
 * Collects what a stylesheet refers to, using one parser for its rules and another for the values
 * inside them. Imports become `stylesheet` references and other addresses `file` references, while
 * those that can't be determined are kept as `unresolved` with a reason.
 */
import { parse } from "postcss";
import parseValue, { type Node } from "postcss-value-parser";
import type { Reference } from "./references.ts";

/** The imports of a stylesheet, then the files of its declarations. Throws for CSS that doesn't parse. */
export function cssReferences(css: string): Reference[] {
  // Without `map: false` the parser reads the source map that a comment in the text names.
  const sheet = parse(css, { map: false });
  const references: Reference[] = [];
  sheet.walkAtRules(/^import$/i, ({ params }) => {
    references.push(...importedSheets(params));
  });
  sheet.walkDecls(({ value }) => {
    references.push(...urlsIn(parseValue(value).nodes, "file"));
  });
  return references;
}

function importedSheets(parameters: string): Reference[] {
  const { nodes } = parseValue(parameters);
  const urls = urlsIn(nodes, "stylesheet");
  if (urls.length > 0) return urls;
  const first = nodes.find(({ type }) => type !== "space" && type !== "comment");
  return first?.type === "string" || first?.type === "word"
    ? [{ kind: "stylesheet", text: first.value }]
    : [{ kind: "unresolved", text: parameters, reason: "unresolved CSS import" }];
}

function urlsIn(nodes: readonly Node[], kind: "file" | "stylesheet"): Reference[] {
  return nodes.flatMap((node): Reference[] => {
    if (node.type !== "function") return [];
    if (/^url$/i.test(node.value)) {
      const text = parseValue
        .stringify(node.nodes)
        .trim()
        .replace(/^(["'])(.*)\1$/s, "$2");
      // A `data:` address may hold text such as `var(` in an embedded image, which doesn't make it
      // dynamic.
      const isDynamic = /\b(?:var|attr)\(/i.test(text) && !/^data:/i.test(text);
      return [isDynamic ? { kind: "unresolved", text, reason: "dynamic CSS reference" } : { kind, text }];
    }
    // Only `image-set` takes bare strings as addresses. In other functions, such as
    // `format("woff2")`, a string is no file.
    const images = /^(?:-webkit-)?image-set$/i.test(node.value)
      ? node.nodes.filter(({ type }) => type === "string")
      : [];
    return [...images.map(({ value }) => ({ kind, text: value })), ...urlsIn(node.nodes, kind)];
  });
}
