/*
 * Closes the ways to reach a refused member without calling it by name: a dotted access, a
 * bracketed access and a destructuring pattern. Each has its own kind of node and its own
 * validator, and they share the name lists and messages.
 */
import ts from "typescript-api";
import { refuse } from "../contract-error.ts";
import { identifierName } from "../source-program.ts";
import { DANGEROUS_PROPERTIES, NETWORK_CONSTRUCTORS, NONDETERMINISTIC_MEMBERS } from "./names.ts";

const CONSTRUCTOR_ACCESS = "Video Corvanta constructor access is not allowed";
const COMPUTED_ACCESS = "Video Corvanta computed property access is not allowed";
const WEB_ASSEMBLY = "Video Corvanta WebAssembly is not allowed";

export function validatePropertyAccess(node: ts.Node): void {
  if (!ts.isPropertyAccessExpression(node)) return;
  const name = identifierName(node);
  if (name === "module.exports") refuse("Video Corvanta module.exports is not allowed");
  // Tests the last name alone, since identifierName gives no chain for an owner such as the call
  // in `make().constructor`.
  if (DANGEROUS_PROPERTIES.includes(node.name.text)) refuse(CONSTRUCTOR_ACCESS);
  if (name.startsWith("WebAssembly.")) refuse(WEB_ASSEMBLY);
  // Reading the member is enough, so `const roll = Math.random` is refused although nothing is
  // called.
  if (NONDETERMINISTIC_MEMBERS.includes(name)) refuse("Video Corvanta source is nondeterministic");
}

export function validateElementAccess(node: ts.Node): void {
  if (!ts.isElementAccessExpression(node)) return;
  const { expression: owner, argumentExpression: index } = node;
  if (ts.isIdentifier(owner) && owner.text === "globalThis" && ts.isStringLiteralLike(index)) {
    if (index.text === "WebAssembly") refuse(WEB_ASSEMBLY);
    if (["fetch", "eval", "Function", ...NETWORK_CONSTRUCTORS].includes(index.text)) {
      refuse("Video Corvanta network access is not allowed");
    }
  }
  // `list[0]` passes, but `list[i]` and `item["name"]` don't: a computed key could spell a
  // dangerous property at run time.
  if (!ts.isNumericLiteral(index)) refuse(COMPUTED_ACCESS);
}

export function validateBindingElement(node: ts.Node): void {
  if (!ts.isBindingElement(node)) return;
  const key = node.propertyName ?? node.name;
  if (ts.isIdentifier(key) || ts.isStringLiteral(key)) {
    // Without a propertyName, a key that is a nested pattern, as in `[[a]]`, passes here, and the
    // walk brings its own elements later.
    if (DANGEROUS_PROPERTIES.includes(key.text)) refuse(CONSTRUCTOR_ACCESS);
  } else if (node.propertyName) refuse(COMPUTED_ACCESS);
}
