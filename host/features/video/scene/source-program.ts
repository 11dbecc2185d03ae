import ts from "typescript-api";
import type { SceneModule } from "./scene-records.ts";

export const COMPILER_OPTIONS: ts.CompilerOptions = {
  jsx: ts.JsxEmit.ReactJSX,
  target: ts.ScriptTarget.ES2022,
  module: ts.ModuleKind.ESNext,
};

export function parseModule(path: string, source: string): ts.SourceFile {
  const kind = path.endsWith(".tsx") ? ts.ScriptKind.TSX : ts.ScriptKind.TS;
  return ts.createSourceFile(path, source, ts.ScriptTarget.ES2022, true, kind);
}

/** A program that is only used to look up symbols. It has no library, so a global that the scene doesn't declare has none. */
export function createSourceProgram(modules: readonly SceneModule[]): ts.Program {
  const files = new Map(
    modules.map(({ relativePath, source }) => [relativePath.toLowerCase(), parseModule(relativePath, source)]),
  );
  const find = (name: string) => files.get(name.toLowerCase());
  return ts.createProgram({
    rootNames: modules.map(({ relativePath }) => relativePath),
    options: { ...COMPILER_OPTIONS, noLib: true, noResolve: true, skipLibCheck: true },
    host: {
      getSourceFile: find,
      fileExists: (name) => find(name) !== undefined,
      readFile: (name) => find(name)?.text,
      writeFile() {},
      getCanonicalFileName: (name) => name.toLowerCase(),
      useCaseSensitiveFileNames: () => false,
      getCurrentDirectory: () => "",
      getDefaultLibFileName: () => "",
      getNewLine: () => "\n",
    },
  });
}

/** A node before its children, and those in source order. It doesn't recurse, since a tree can be very deep. */
export function* nodesOf(root: ts.Node): Generator<ts.Node> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    const children: ts.Node[] = [];
    node.forEachChild((child) => void children.push(child));
    for (const child of children.reverse()) waiting.push(child);
  }
}

/** "Math.random" for a chain of property accesses on an identifier, and "" for any other expression. */
export function identifierName(expression: ts.Expression): string {
  if (ts.isParenthesizedExpression(expression)) return identifierName(expression.expression);
  if (ts.isIdentifier(expression)) return expression.text;
  if (!ts.isPropertyAccessExpression(expression)) return "";
  const owner = identifierName(expression.expression);
  return owner && `${owner}.${expression.name.text}`;
}

/** The symbol that an identifier refers to. In `{ name }` that is the value's, not the new property's. */
export function symbolOf(identifier: ts.Identifier, checker: ts.TypeChecker): ts.Symbol | undefined {
  const { parent } = identifier;
  return ts.isShorthandPropertyAssignment(parent) && parent.name === identifier
    ? checker.getShorthandAssignmentValueSymbol(parent)
    : checker.getSymbolAtLocation(identifier);
}

export function hasModifier(node: ts.Node, kind: ts.SyntaxKind): boolean {
  return ts.canHaveModifiers(node) && (ts.getModifiers(node)?.some((modifier) => modifier.kind === kind) ?? false);
}
