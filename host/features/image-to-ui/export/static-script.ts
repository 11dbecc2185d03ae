import type { Identifier, Node, SourceFile } from "typescript-api";

const reachingNames = new Set(
  `fetch XMLHttpRequest WebSocket EventSource Worker SharedWorker importScripts eval Function require location navigator
  globalThis self top parent frames constructor __proto__ prototype defaultView contentWindow contentDocument write
  writeln`.split(/\s+/),
);
const windowMembers = new Set(
  `addEventListener removeEventListener setTimeout clearTimeout setInterval clearInterval requestAnimationFrame
  cancelAnimationFrame innerWidth innerHeight scrollX scrollY scrollTo`.split(/\s+/),
);
const loadingMembers = new Set(["src", "href", "srcset", "poster", "cssText"]);
const harmlessAttribute = /^(?:(?:aria|data)-[a-z-]+|class|id|title|role|tabindex|disabled|hidden)$/;
const loadingElement = /^(?:script|iframe|frame|object|embed|link|base|meta)$/i;
const address = /https?:|\/\/|url\s*\(/i;
/** Loads nothing, though its Base64 may well hold two slashes. */
const embeddedPicture = /data:image\/[a-z]+;base64,[A-Za-z\d+/=]*/gi;
const namesAddress = (text: string) => address.test(text.replace(embeddedPicture, ""));
const wholeAddress = /^https:\/\/[^\s<>"'`]+$/;

/** Returns the parsed script if it can neither reach out nor add markup that does, else undefined. */
export async function staticScript(code: string, jsx: boolean): Promise<SourceFile | undefined> {
  // The compiler is large, and few users export.
  const { default: ts } = await import("typescript-api");
  const source = ts.createSourceFile("page.tsx", code, ts.ScriptTarget.Latest, true, ts.ScriptKind.TSX);
  const { parseDiagnostics } = source as SourceFile & { parseDiagnostics: readonly unknown[] };
  return parseDiagnostics.length === 0 && isStatic(source) ? source : undefined;

  function isStatic(node: Node): boolean {
    return isAllowed(node) && ts.forEachChild(node, (child) => !isStatic(child) || undefined) === undefined;
  }

  function isAllowed(node: Node): boolean {
    if (ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) return false;
    if (!jsx && (ts.isJsxElement(node) || ts.isJsxSelfClosingElement(node) || ts.isJsxFragment(node))) return false;
    if (ts.isIdentifier(node)) return isAllowedName(node);
    if (ts.isStringLiteral(node))
      return !reachingNames.has(node.text) && (wholeAddress.test(node.text) || !namesAddress(node.text));
    if (ts.isTemplateLiteralToken(node)) return !reachingNames.has(node.text) && !namesAddress(node.text);
    if (ts.isPropertyAccessExpression(node)) return !loadingMembers.has(node.name.text);
    if (ts.isElementAccessExpression(node)) {
      const key = node.argumentExpression;
      return ts.isIdentifier(key) || ts.isNumericLiteral(key) || ts.isStringLiteral(key);
    }
    return !ts.isCallExpression(node) || isAllowedCall(node);
  }

  function isAllowedName(name: Identifier): boolean {
    const access = ts.isPropertyAccessExpression(name.parent) && name.parent.expression === name ? name.parent : null;
    if (name.text === "window") return access !== null && windowMembers.has(access.name.text);
    if (name.text === "document") return access !== null;
    return !reachingNames.has(name.text);
  }

  function isAllowedCall({ expression, arguments: [first] }: import("typescript-api").CallExpression): boolean {
    if (expression.kind === ts.SyntaxKind.ImportKeyword) return false;
    const called = ts.isPropertyAccessExpression(expression) ? expression.name : expression;
    const text = first && ts.isStringLiteral(first) ? first.text : null;
    switch (ts.isIdentifier(called) ? called.text : "") {
      case "setAttribute":
        return text !== null && harmlessAttribute.test(text);
      case "createElement":
        return text !== null && !loadingElement.test(text);
      case "setTimeout":
      case "setInterval":
        return text === null;
      default:
        return true;
    }
  }
}
