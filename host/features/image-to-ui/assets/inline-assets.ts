/*
 * Turns a page that refers to picture files into one that carries them. The files are first
 * checked against their evidence and made into data addresses, and one replace function looks them
 * up by path. It is passed down the parsed page into image sources, styles and scripts, and notes
 * which paths were used. That note is complete only after the whole walk, so the check for unused
 * pictures comes after it.
 */
import { createHash } from "node:crypto";
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { type DefaultTreeAdapterTypes, parse, serialize } from "parse5";
import parseValue from "postcss-value-parser";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_ASSET_BUDGET, IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import { ImageToUiError } from "../failure.ts";
import { parseAssetPath } from "../ids.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import { isPng, isWebp } from "../uploads/media-signatures.ts";

const mostAssetBytes = 1024 * 1024;

export type InliningFailure =
  | "asset_count_exceeded"
  | "asset_path_invalid"
  | "asset_digest_invalid"
  | "asset_duplicate"
  | "asset_file_invalid"
  | "asset_hash_mismatch"
  | "asset_mime_mismatch"
  | "unknown_asset_reference"
  | "asset_not_used";

/**
 * The message is the bare code, so assetId is what tells which picture failed. It is absent where
 * no single recorded picture is at fault.
 */
export class AssetInliningError extends Error {
  readonly code: InliningFailure;
  readonly assetId: string | undefined;

  constructor(code: InliningFailure, assetId?: string) {
    super(code);
    this.name = "AssetInliningError";
    this.code = code;
    this.assetId = assetId;
  }
}

/**
 * Gives a reference outside "assets/" back unchanged, which is how callers see that there is
 * nothing to edit. It throws for a path under "assets/" that has no recorded picture.
 */
type Replace = (reference: string) => string;

/**
 * Replaces every reference to a picture under "assets/" by a data address with its bytes, after checking that each file in
 * the workspace is the recorded one. Unless `requireAll` is false, the page has to use all of them.
 */
export async function inlineImageToUiAssets(
  html: string,
  workspace: string,
  assets: readonly ImageToUiAssetEvidence[],
  requireAll = true,
): Promise<string> {
  if (assets.length > IMAGE_TO_UI_ASSET_BUDGET) throw new AssetInliningError("asset_count_exceeded");
  const addresses = new Map<string, string>();
  for (const asset of assets) {
    if (addresses.has(asset.relativePath)) throw new AssetInliningError("asset_duplicate", asset.assetId);
    addresses.set(asset.relativePath, await readDataAddress(workspace, asset));
  }

  const used = new Set<string>();
  const replace: Replace = (reference) => {
    // Takes off one leading "/" or "./", so "./assets/a.webp" and "/assets/a.webp" both find
    // "assets/a.webp".
    const path = reference.replace(/^\.?\//, "");
    if (!path.startsWith("assets/")) return reference;
    const address = addresses.get(path);
    if (!address) throw new AssetInliningError("unknown_asset_reference");
    used.add(path);
    return address;
  };
  const tree = parse(html);
  await rewriteNode(tree, replace);
  const unused = requireAll && assets.find(({ relativePath }) => !used.has(relativePath));
  if (unused) throw new AssetInliningError("asset_not_used", unused.assetId);

  // Serializing can change the markup even where nothing was replaced, so a page without pictures
  // is returned as it came. It was still walked, and an unknown reference in it has thrown.
  const page = assets.length > 0 ? serialize(tree) : html;
  // Measured after inlining, since Base64 adds a third: 900,000 bytes of picture become 1,200,000
  // characters.
  if (Buffer.byteLength(page) <= IMAGE_TO_UI_LIMITS.htmlBytes) return page;
  throw new ImageToUiError("limit_exceeded", "UI assets exceed the project size limit");
}

/**
 * The order matters: the path is checked before it is used, and the size before the file is read,
 * so a huge file never gets into memory. The digest is taken from the same bytes that go into the
 * page.
 */
async function readDataAddress(workspace: string, asset: ImageToUiAssetEvidence): Promise<string> {
  const require = (isValid: boolean, code: InliningFailure) => {
    if (!isValid) throw new AssetInliningError(code, asset.assetId);
  };
  require(parseAssetPath(asset.relativePath) !== null, "asset_path_invalid");
  require(/^[0-9a-f]{64}$/.test(asset.sha256), "asset_digest_invalid");
  const path = join(workspace, asset.relativePath);
  checkImageToUiPath(workspace, path);
  // A symbolic link is not followed and counts as no file. A missing file gives null and so ends
  // as "asset_file_invalid".
  const found = await lstat(path).catch(() => null);
  const isRecorded = found?.isFile() && found.size === asset.sizeBytes && found.size <= mostAssetBytes;
  require(isRecorded === true, "asset_file_invalid");
  const bytes = await readFile(path);
  require(createHash("sha256").update(bytes).digest("hex") === asset.sha256, "asset_hash_mismatch");
  require((asset.mimeType === "image/png" ? isPng : isWebp)(bytes), "asset_mime_mismatch");
  return `data:${asset.mimeType};base64,${bytes.toString("base64")}`;
}

async function rewriteNode(node: DefaultTreeAdapterTypes.Node, replace: Replace): Promise<void> {
  if ("tagName" in node) {
    for (const attribute of node.attrs) {
      if (attribute.name === "style") attribute.value = rewriteStyle(attribute.value, replace);
      else if (attribute.name === "src" && node.tagName === "img") attribute.value = replace(attribute.value);
    }
    // The parser keeps the children of a template in its content and not in childNodes, so they
    // need a walk of their own.
    if ("content" in node) await rewriteNode(node.content, replace);
  }
  if (!("childNodes" in node)) return;
  for (const child of node.childNodes) {
    // Text nodes have a value. Their text is rewritten only directly inside a style or script
    // element; visible text that mentions a path stays.
    if (!("value" in child)) await rewriteNode(child, replace);
    else if (node.nodeName === "style") child.value = rewriteStyle(child.value, replace);
    else if (node.nodeName === "script") child.value = await rewriteScript(child.value, replace);
  }
}

/**
 * Serves both style attributes and whole style sheets. Comments are nodes of another type, so a
 * url() inside one is not looked up.
 */
function rewriteStyle(style: string, replace: Replace): string {
  const parsed = parseValue(style);
  let isChanged = false;
  parsed.walk((node) => {
    const reference = node.type === "function" && node.value.toLowerCase() === "url" ? node.nodes[0] : undefined;
    if (reference?.type !== "word" && reference?.type !== "string") return;
    const replaced = replace(reference.value);
    isChanged ||= replaced !== reference.value;
    reference.value = replaced;
  });
  // Without a replacement the text is returned exactly as written.
  return isChanged ? parsed.toString() : style;
}

async function rewriteScript(script: string, replace: Replace): Promise<string> {
  // The compiler is large, and most scripts name no picture.
  if (!script.includes("assets/") && !script.includes("\\")) return script;
  const { default: ts } = await import("typescript-api");
  // The fourth argument sets the parents of the nodes, which visit needs to recognize a tagged
  // template.
  const source = ts.createSourceFile("page.tsx", script, ts.ScriptTarget.Latest, true, ts.ScriptKind.TSX);
  const edits: { start: number; end: number; text: string }[] = [];
  const visit = (node: import("typescript-api").Node): void => {
    // Covers quoted strings, JSX attributes and templates without placeholders. A tagged template
    // is left out because a quoted string can't stand after its tag.
    if (ts.isStringLiteralLike(node) && !ts.isTaggedTemplateExpression(node.parent)) {
      const replaced = replace(node.text);
      // getStart leaves out the spaces and comments before the literal, so these survive. A data
      // address has no quotes or backslashes and needs no escaping.
      if (replaced !== node.text) edits.push({ start: node.getStart(source), end: node.end, text: `"${replaced}"` });
    }
    ts.forEachChild(node, visit);
  };
  visit(source);
  // The edits were collected in source order and are applied from the last to the first. With
  // literals at 10 and 50, replacing the one at 50 first leaves position 10 valid, though the new
  // text is far longer.
  return edits.reduceRight(
    (text, { start, end, text: literal }) => text.slice(0, start) + literal + text.slice(end),
    script,
  );
}
