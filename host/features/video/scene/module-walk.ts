/*
 * Judges one parsed module and returns nothing: it passes when no check throws. Two checks look at
 * the file as a whole, then each node from nodesOf goes to every rule with one shared context. The
 * first refusal ends the walk.
 */
import ts from "typescript-api";
import { refuse } from "./contract-error.ts";
import { validateCall, validateNew } from "./rules/calls.ts";
import { validateIdentifier } from "./rules/globals.ts";
import { hasCanonicalStaticFileImport, validateImport, validateStaticFileDeclaration } from "./rules/imports.ts";
import type { ModuleContext, Rule } from "./rules/module-context.ts";
import { validateBindingElement, validateElementAccess, validatePropertyAccess } from "./rules/properties.ts";
import { validateJsxAttribute, validateJsxElement, validateLiteral } from "./rules/resources.ts";
import { COMPILER_OPTIONS, nodesOf } from "./source-program.ts";

/**
 * For `fetch(url)`, validateCall refuses the call before validateIdentifier meets the name inside
 * it, so the network message is the one reported.
 */
const RULES: Rule[] = [
  validateImport,
  validateCall,
  validateNew,
  validateJsxAttribute,
  validateJsxElement,
  validateLiteral,
  validateIdentifier,
  validatePropertyAccess,
  validateElementAccess,
  validateBindingElement,
  validateStaticFileDeclaration,
];

/** A node is judged before its children, so the outermost violation names the reason. */
export function validateModule(module: Omit<ModuleContext, "importsStaticFile">): void {
  const { file } = module;
  const { fileName } = file;
  const { diagnostics = [] } = ts.transpileModule(file.text, {
    fileName,
    compilerOptions: COMPILER_OPTIONS,
    reportDiagnostics: true,
  });
  if (diagnostics.some(({ category }) => category === ts.DiagnosticCategory.Error)) {
    refuse(`Video Corvanta source parse failed: ${fileName}`);
  }
  // Triple-slash directives are comments to the parser, so no node stands for them and the rules
  // below can't see them.
  if ([file.referencedFiles, file.typeReferenceDirectives, file.libReferenceDirectives].flat().length > 0) {
    refuse("Video Corvanta source reference directive is not allowed");
  }

  // Settled before the walk, since a call to `staticFile` can stand above the import that makes it
  // valid.
  const context = { ...module, importsStaticFile: hasCanonicalStaticFileImport(file) };
  for (const node of nodesOf(file)) for (const rule of RULES) rule(node, context);
}
