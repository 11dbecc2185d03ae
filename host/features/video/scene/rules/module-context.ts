import type ts from "typescript-api";

/** What the rules know about the module that they judge. Paths and asset names are in lower case. */
export interface ModuleContext {
  file: ts.SourceFile;
  checker: ts.TypeChecker;
  modulePaths: ReadonlySet<string>;
  assets: ReadonlySet<string>;
  /** The module imports `staticFile` from the framework under that name. */
  importsStaticFile: boolean;
}

/** Throws if the node breaks the rule, and ignores nodes of other kinds. */
export type Rule = (node: ts.Node, context: ModuleContext) => void;
