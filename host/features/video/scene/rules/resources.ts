/*
 * Keeps a module from naming resources outside its declared assets. validateLiteral looks at
 * string and template text wherever it stands, while validateJsxAttribute holds the resource
 * attributes to a stricter rule: a declared asset's name or a valid `staticFile` call. Both go
 * through validateLiteralResource for plain text, which takes the message for the external case
 * from its caller.
 */
import ts from "typescript-api";
import { containsAbsolutePath, containsExternalResource } from "../../../../../shared/video/outside-references.ts";
import { refuse } from "../contract-error.ts";
import { identifierName } from "../source-program.ts";
import { isStaticAssetCall } from "./calls.ts";
import type { ModuleContext } from "./module-context.ts";

const RESOURCE_ATTRIBUTES = ["src", "href", "srcSet", "poster"];
const EXTERNAL_RESOURCE = "Video Corvanta source contains an external resource";

function validateLiteralResource(literal: string, externalRefusal = EXTERNAL_RESOURCE): void {
  const text = literal.trim();
  if (containsExternalResource(text)) refuse(externalRefusal);
  if (containsAbsolutePath(text)) refuse("Video Corvanta source contains an absolute path");
}

/** A word stands in for each substitution, so that `${a}/${b}` is no path, but `https://${host}` is an address. */
function literalText(template: ts.TemplateLiteral, textOf: (part: ts.TemplateLiteralLikeNode) => string): string {
  if (!ts.isTemplateExpression(template)) return textOf(template);
  return [template.head, ...template.templateSpans.map(({ literal }) => literal)].map(textOf).join("x");
}

export function validateLiteral(node: ts.Node): void {
  if (ts.isStringLiteralLike(node)) validateLiteralResource(node.text);
  else if (ts.isTaggedTemplateExpression(node) && identifierName(node.tag) === "String.raw") {
    // String.raw yields the text with its backslashes unprocessed, so the raw form is what has to
    // be judged.
    validateLiteralResource(literalText(node.template, ({ rawText, text }) => rawText ?? text));
  } else if (ts.isTemplateExpression(node) && containsExternalResource(literalText(node, ({ text }) => text).trim())) {
    refuse(EXTERNAL_RESOURCE);
  }
}

export function validateJsxElement(node: ts.Node): void {
  // Opening and self-closing tags both count, and lower case makes `<IFRAME>` match too.
  if (ts.isJsxOpeningLikeElement(node) && node.tagName.getText().toLowerCase() === "iframe") {
    refuse("Video Corvanta unsafe JSX is not allowed");
  }
}

export function validateJsxAttribute(node: ts.Node, context: ModuleContext): void {
  if (!ts.isJsxAttribute(node)) return;
  const name = node.name.getText();
  if (name === "dangerouslySetInnerHTML") refuse("Video Corvanta unsafe JSX is not allowed");
  if (!RESOURCE_ATTRIBUTES.includes(name) || !node.initializer) return;

  // Unwraps the braces, so `src="a.png"` and `src={"a.png"}` are judged alike. Empty braces leave
  // no value and are refused below.
  const value = ts.isJsxExpression(node.initializer) ? node.initializer.expression : node.initializer;
  if (value && ts.isStringLiteralLike(value)) validateResourceName(value.text.trim(), context);
  else if (!value || !isStaticAssetCall(value, context)) {
    refuse("Video Corvanta resource attributes must use a static local asset");
  }
}

function validateResourceName(text: string, { assets }: ModuleContext): void {
  // The attribute is visited before the string inside it, so this message is reported rather than
  // the general one from validateLiteral.
  validateLiteralResource(text, "Video Corvanta external resource is not allowed");
  // "./Logo.PNG" is looked up as "logo.png". A value such as "#mask" points into the page itself
  // and needs no asset.
  if (text === "" || text.startsWith("#") || assets.has(text.replace(/^\.\//, "").toLowerCase())) return;
  refuse("Video Corvanta source references an unknown asset");
}
