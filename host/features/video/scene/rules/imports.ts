/*
 * Limits imports to known local modules and two packages, and keeps the name `staticFile` for the
 * framework's function. validateModule calls hasCanonicalStaticFileImport once, before the walk,
 * and its answer reaches the call and resource rules through the context. validateImport and
 * validateStaticFileDeclaration then run on each node and refuse aliases and other bindings of
 * that name.
 */
import { posix } from "node:path";
import ts from "typescript-api";
import { refuse } from "../contract-error.ts";
import { MODULE_EXTENSIONS } from "../module-paths.ts";
import type { ModuleContext } from "./module-context.ts";

const FRAMEWORK = "remotion";
const allowedPackages = new Set(["react", FRAMEWORK]);

/**
 * In `{ a as b }` the propertyName is `a` and the name is `b`. Without `as` there is no
 * propertyName, and the name serves as both.
 */
const importedName = ({ propertyName, name }: ts.ImportSpecifier) => (propertyName ?? name).text;

const isFromFramework = (node: ts.Node): node is ts.ImportDeclaration =>
  ts.isImportDeclaration(node) && ts.isStringLiteral(node.moduleSpecifier) && node.moduleSpecifier.text === FRAMEWORK;

export function validateImport(node: ts.Node, context: ModuleContext): void {
  // `import x = require("y")` and the type `import("y").T` are separate kinds of node, which the
  // test below would let through.
  if (ts.isImportEqualsDeclaration(node) || ts.isImportTypeNode(node)) {
    refuse("Video Corvanta import syntax is not allowed");
  }
  // `export ... from` loads a module just as an import does. A plain `export { x }` has no
  // specifier and is left alone.
  if (!(ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) || !node.moduleSpecifier) return;
  if (!ts.isStringLiteral(node.moduleSpecifier)) refuse("Video Corvanta import must be static");

  const specifier = node.moduleSpecifier.text;
  if (specifier.startsWith(".")) validateLocalImport(specifier, context);
  else if (!allowedPackages.has(specifier)) refuse(`Video Corvanta import is not allowed: ${specifier}`);
  if (isFromFramework(node)) validateRemotionImport(node);
}

function validateLocalImport(specifier: string, { file, modulePaths }: ModuleContext): void {
  // From "src/Scene.tsx", "./parts/Card" becomes "src/parts/card", in lower case to match
  // modulePaths. "../../x" becomes "../x" and is refused, since it leaves the project.
  const path = posix.join(posix.dirname(file.fileName), specifier).toLowerCase();
  if (path.startsWith("../") || path.startsWith("/")) refuse("Video Corvanta local import path is unsafe");
  // For "src/parts/card" these are the path itself, then "card.tsx", "card/index.tsx", "card.ts"
  // and "card/index.ts" in "src/parts". One hit is enough.
  const candidates = [
    path,
    ...MODULE_EXTENSIONS.flatMap((extension) => [path + extension, `${path}/index${extension}`]),
  ];
  if (!candidates.some((candidate) => modulePaths.has(candidate))) {
    refuse(`Video Corvanta local import is unresolved: ${specifier}`);
  }
}

function validateRemotionImport({ importClause }: ts.ImportDeclaration): void {
  const bindings = importClause?.namedBindings;
  if (!bindings) return;
  if (ts.isNamespaceImport(bindings)) refuse("Video Corvanta remotion namespace imports are not allowed");
  // The two tests differ for `{ staticFile as asset }` and for `{ Img as staticFile }`, so both
  // are refused. `{ staticFile }` passes both tests, and `{ Img }` fails both.
  if (bindings.elements.some((one) => (importedName(one) === "staticFile") !== (one.name.text === "staticFile"))) {
    refuse("Video Corvanta staticFile alias is not allowed");
  }
}

export function hasCanonicalStaticFileImport(file: ts.SourceFile): boolean {
  const imports = file.statements.filter(isFromFramework).filter(({ importClause }) => {
    const bindings = importClause?.namedBindings;
    return (
      bindings &&
      ts.isNamedImports(bindings) &&
      bindings.elements.some((one) => importedName(one) === "staticFile" && one.name.text === "staticFile")
    );
  });
  // Counts import declarations, not names, so two separate imports of `staticFile` are refused
  // before the walk begins.
  if (imports.length > 1) refuse("Video Corvanta staticFile import is duplicated");
  return imports.length === 1;
}

/** Nothing else may be called `staticFile`, or the rules for its calls would trust a stranger. */
export function validateStaticFileDeclaration(node: ts.Node): void {
  if (declaresStaticFile(node)) refuse("Video Corvanta staticFile binding is not allowed");
}

function declaresStaticFile(node: ts.Node): boolean {
  if (ts.isVariableDeclaration(node) || ts.isParameter(node)) return bindsStaticFile(node.name);
  // The plain `{ staticFile }` has to pass here, or the allowed import itself would be refused.
  if (ts.isImportSpecifier(node)) return node.name.text === "staticFile" && importedName(node) !== "staticFile";
  const isNamed =
    ts.isFunctionDeclaration(node) ||
    ts.isFunctionExpression(node) ||
    ts.isClassLike(node) ||
    ts.isImportClause(node) ||
    ts.isNamespaceImport(node);
  return isNamed && node.name?.text === "staticFile";
}

function bindsStaticFile(name: ts.BindingName): boolean {
  if (ts.isIdentifier(name)) return name.text === "staticFile";
  // Nested patterns are searched too, as in `const { a: [staticFile] } = x`. The holes of an array
  // pattern are no binding elements and are skipped.
  return name.elements.some((element) => ts.isBindingElement(element) && bindsStaticFile(element.name));
}
