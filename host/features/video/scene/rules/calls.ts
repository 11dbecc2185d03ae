/*
 * Refuses calls and constructions by the written name of what is called, which identifierName
 * reduces to a dotted chain. A call to `staticFile` gets a further test: the module must import
 * it, and the argument must name a declared asset. The resource rules share that test through
 * isStaticAssetCall, so both agree on what a valid asset call is.
 */
import ts from "typescript-api";
import { refuse } from "../contract-error.ts";
import { identifierName } from "../source-program.ts";
import type { ModuleContext } from "./module-context.ts";
import { CODE_CONSTRUCTORS, NETWORK_CONSTRUCTORS, NONDETERMINISTIC_MEMBERS, TIMERS } from "./names.ts";

/**
 * `names` match the whole chain and `ending` matches its tail: `window.fetch` is caught by
 * ".fetch", bare `fetch` by its name. The first matching row supplies the message.
 */
const REFUSED_CALLS: { names: string[]; ending?: string; message: string }[] = [
  { names: ["React.createElement", "createElement"], message: "Video Corvanta React createElement is not allowed" },
  { names: ["require"], message: "Video Corvanta require is not allowed" },
  { names: ["registerRoot"], message: "Video Corvanta registerRoot is not allowed" },
  { names: ["eval", ...CODE_CONSTRUCTORS], message: "Video Corvanta dynamic code is not allowed" },
  { names: ["fetch", "XMLHttpRequest"], ending: ".fetch", message: "Video Corvanta network access is not allowed" },
  { names: TIMERS, message: "Video Corvanta timer is not allowed" },
  { names: NONDETERMINISTIC_MEMBERS, ending: ".getRandomValues", message: "Video Corvanta source is nondeterministic" },
];

export function validateCall(node: ts.Node, context: ModuleContext): void {
  if (!ts.isCallExpression(node)) return;
  if (node.expression.kind === ts.SyntaxKind.ImportKeyword) refuse("Video Corvanta dynamic import is not allowed");

  const name = identifierName(node.expression);
  // A callee that is no plain chain, such as `(0, eval)`, matches no row here. validateIdentifier
  // judges the names inside it.
  const refused = REFUSED_CALLS.find(({ names, ending }) => names.includes(name) || (ending && name.endsWith(ending)));
  if (refused) refuse(refused.message);
  if (name !== "staticFile") return;
  if (!context.importsStaticFile) refuse("Video Corvanta staticFile must be imported from remotion");
  if (!isStaticAssetCall(node, context)) refuse("Video Corvanta source references an unknown asset");
}

/** True for `staticFile("name")` with the literal name of a declared asset. */
export function isStaticAssetCall(node: ts.Node, { importsStaticFile, assets }: ModuleContext): boolean {
  if (!importsStaticFile || !ts.isCallExpression(node) || identifierName(node.expression) !== "staticFile")
    return false;
  const [name] = node.arguments;
  // Assets are kept in lower case, so `staticFile("Logo.PNG")` finds "logo.png". A variable as the
  // argument fails, because its value can't be read from the source.
  return name !== undefined && ts.isStringLiteralLike(name) && assets.has(name.text.toLowerCase());
}

/**
 * `new` makes its own kind of node, which validateCall passes over.
 */
export function validateNew(node: ts.Node): void {
  if (!ts.isNewExpression(node)) return;
  const name = identifierName(node.expression);
  if (CODE_CONSTRUCTORS.includes(name)) refuse("Video Corvanta dynamic code is not allowed");
  if (NETWORK_CONSTRUCTORS.includes(name)) refuse("Video Corvanta network access is not allowed");
}
