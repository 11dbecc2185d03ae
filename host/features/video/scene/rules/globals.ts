/*
 * Refuses an identifier that has a forbidden global's name, unless it only names a property or
 * refers to a runtime value that the same file declares. The checker's symbol decides the second
 * case, so a local `const location = 1` may be read freely while an undeclared `location` is
 * refused.
 */
import ts from "typescript-api";
import { VideoCorvantaSourceContractError } from "../contract-error.ts";
import { hasModifier, symbolOf } from "../source-program.ts";
import type { ModuleContext } from "./module-context.ts";
import { forbiddenGlobalNames } from "./names.ts";

export function validateIdentifier(node: ts.Node, { file, checker }: ModuleContext): void {
  if (!ts.isIdentifier(node) || !forbiddenGlobalNames.has(node.text) || isPropertyName(node)) return;
  if (isRuntimeBindingInSourceFile(symbolOf(node, checker), file)) return;
  // The compiler counts lines and columns from 0, and the error reports them from 1.
  const { line, character } = file.getLineAndCharacterOfPosition(node.getStart());
  throw new VideoCorvantaSourceContractError(
    "Video Corvanta forbidden global access is not allowed",
    "forbidden_global",
    { identifier: node.text, line: line + 1, column: character + 1 },
  );
}

function isPropertyName(identifier: ts.Identifier): boolean {
  const { parent } = identifier;
  // In `{ location: place }` the first name is a mere key. In `{ location }` it is a new local
  // variable, so it goes on to the symbol check.
  if (ts.isBindingElement(parent)) return parent.propertyName === identifier;
  const isMember =
    ts.isPropertyAccessExpression(parent) ||
    ts.isPropertyAssignment(parent) ||
    ts.isMethodDeclaration(parent) ||
    ts.isPropertyDeclaration(parent) ||
    ts.isPropertySignature(parent);
  // `place.location` is exempt, but in `location.href` the identifier is the owner, not the member
  // name, and is judged.
  return isMember && parent.name === identifier;
}

/** Types and ambient declarations vanish when the module is compiled, and the name is the global again. */
function isRuntimeBindingInSourceFile(symbol: ts.Symbol | undefined, file: ts.SourceFile): boolean {
  // Declarations are matched by the identity of their file, so `file` must be the object that the
  // checker's program holds. A second parse of the same text would match none, and local names
  // would be refused.
  if (!symbol) return false;
  const declarations = symbol.declarations?.filter((declaration) => declaration.getSourceFile() === file) ?? [];
  // An import is an alias whose target may be unresolved, so the form of the import decides
  // instead of the symbol's value flag.
  if (symbol.flags & ts.SymbolFlags.Alias) return declarations.some(isValueImportDeclaration);
  return (symbol.flags & ts.SymbolFlags.Value) !== 0 && declarations.some(isEmitted);
}

function isValueImportDeclaration(declaration: ts.Declaration): boolean {
  const isImport =
    ts.isImportSpecifier(declaration) || ts.isImportClause(declaration) || ts.isNamespaceImport(declaration);
  // Covers both `import type { fetch }` and `import { type fetch }`, which leave no binding at run
  // time.
  return isImport && !ts.isTypeOnlyImportDeclaration(declaration);
}

/** A type of the same name merges with an ambient value into one symbol, and must not vouch for it. */
function isEmitted(declaration: ts.Declaration): boolean {
  const isType = ts.isInterfaceDeclaration(declaration) || ts.isTypeAliasDeclaration(declaration);
  return !isType && !isAmbientDeclaration(declaration);
}

function isAmbientDeclaration(declaration: ts.Declaration): boolean {
  if (declaration.getSourceFile().isDeclarationFile) return true;
  // In `declare const fetch: unknown` the modifier sits on the statement, above the declaration,
  // hence the search through the ancestors.
  return ts.findAncestor(declaration, (node) => hasModifier(node, ts.SyntaxKind.DeclareKeyword)) !== undefined;
}
