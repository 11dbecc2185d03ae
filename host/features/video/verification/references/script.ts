/*
 * Lists what a script would load, judged from its syntax tree without running it. Imports,
 * exports, calls and constructions are matched node by node, and a second pass with a scanner adds
 * the source map comments, which are not nodes of the tree. An argument that isn't a plain text
 * becomes `UNRESOLVED`, which keeps the preview from counting as complete by its references alone.
 */
import ts from "typescript-api";
import { nodesOf } from "../../scene/source-program.ts";

/** In place of an argument whose value only the running script knows. */
export const UNRESOLVED = "\0";

const LOADING_FUNCTIONS = ["fetch", "importScripts", "WebSocket", "EventSource"];
const LOADING_CLASSES = ["URL", "Worker", "SharedWorker", "WebSocket", "EventSource"];
const SOURCE_MAP_COMMENT =
  /^\/\/[@#]\s*sourceMappingURL\s*=\s*(\S+)\s*$|^\/\*[@#]\s*sourceMappingURL\s*=\s*([^*\s]+)\s*\*\/$/i;

/**
 * Template literals without substitutions count as texts too. A missing argument is unresolved,
 * like a computed one.
 */
const textOf = (node: ts.Node | undefined) => (node && ts.isStringLiteralLike(node) ? node.text : UNRESOLVED);

export function scriptReferences(source: string): string[] {
  // The parser recovers from syntax errors instead of throwing, so a broken script still gives the
  // references it can.
  const file = ts.createSourceFile("preview.js", source, ts.ScriptTarget.Latest, false, ts.ScriptKind.JS);
  return [...[...nodesOf(file)].flatMap(referencesOf), ...sourceMapReferences(source)];
}

function referencesOf(node: ts.Node): string[] {
  if (ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) {
    // `export { a }` has no module specifier and loads nothing.
    return node.moduleSpecifier ? [textOf(node.moduleSpecifier)] : [];
  }
  if (ts.isNewExpression(node)) {
    return LOADING_CLASSES.includes(globalName(node.expression)) ? [textOf(node.arguments?.[0])] : [];
  }
  if (!ts.isCallExpression(node)) return [];
  const { expression: callee, arguments: args } = node;
  if (callee.kind === ts.SyntaxKind.ImportKeyword || LOADING_FUNCTIONS.includes(globalName(callee))) {
    return [textOf(args[0])];
  }
  // The address is the second argument of `open`, after the method. As the type of the object is
  // unknown, its name decides: `myXhr.open("GET", "e")` gives "e", and `door.open` is ignored.
  const opensRequest =
    ts.isPropertyAccessExpression(callee) &&
    callee.name.text === "open" &&
    ts.isIdentifier(callee.expression) &&
    /xhr|request/i.test(callee.expression.text);
  return opensRequest ? [textOf(args[1])] : [];
}

/** "fetch" for `fetch`, `window.fetch` and `self["fetch"]`. */
function globalName(node: ts.Expression): string {
  if (ts.isIdentifier(node)) return node.text;
  if (!ts.isPropertyAccessExpression(node) && !ts.isElementAccessExpression(node)) return "";
  const { expression: owner } = node;
  if (!ts.isIdentifier(owner) || !["window", "globalThis", "self"].includes(owner.text)) return "";
  // A computed key such as `self[name]` gives `UNRESOLVED`, which is in neither list, so the call
  // isn't taken for a loading one.
  return ts.isPropertyAccessExpression(node) ? node.name.text : textOf(node.argumentExpression);
}

function sourceMapReferences(source: string): string[] {
  const references: string[] = [];
  // The `false` stands for not skipping trivia; otherwise the scanner would pass over the comments
  // that are wanted here.
  const scanner = ts.createScanner(ts.ScriptTarget.Latest, false, ts.LanguageVariant.Standard, source);
  for (let token = scanner.scan(); token !== ts.SyntaxKind.EndOfFileToken; token = scanner.scan()) {
    if (token !== ts.SyntaxKind.SingleLineCommentTrivia && token !== ts.SyntaxKind.MultiLineCommentTrivia) continue;
    const match = SOURCE_MAP_COMMENT.exec(scanner.getTokenText());
    // The first group belongs to the line comment form and the second to the block form, so
    // exactly one is set.
    if (match) references.push((match[1] ?? match[2])!);
  }
  return references;
}
