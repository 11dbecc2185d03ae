import type { SourceText } from "./source-records.ts";
import { attributeOf, elementsOf, type SourceElement, type SourceTree, textOf } from "./source-tree.ts";

const mostScripts = 80;
const mostScriptBytes = 8 * 1024 * 1024;
const mostCompared = 40;
const mostLetters = 200;

/**
 * Many frameworks send a page's texts twice: as the document, and in the scripts that draw it again in the browser. Those
 * would put the old texts back over an edit. True if at least half of the longest texts also stand in the scripts.
 */
export async function drawsItself(
  tree: SourceTree,
  texts: readonly SourceText[],
  localAddress: (address: string) => string | null,
): Promise<boolean> {
  // Without punctuation, which a script may escape.
  const words = texts.flatMap(({ text }) => text.match(/[\p{L}\p{N}]+(?: [\p{L}\p{N}]+)*/gu) ?? []);
  const compared = [...new Set(words.map((run) => run.slice(0, mostLetters)))]
    .filter((run) => run.length >= 3)
    .sort((left, right) => right.length - left.length)
    .slice(0, mostCompared);
  if (compared.length === 0) return false;

  const scripts = [...elementsOf(tree)].filter(isScript).slice(0, mostScripts);
  // Not joined: together they can be longer than a text may be.
  const codes = await Promise.all(scripts.map(async (script) => unescaped(await codeOf(script, localAddress))));
  return compared.filter((run) => codes.some((code) => code.includes(run))).length >= compared.length / 2;
}

const unescaped = (code: string) =>
  code.replace(/(?<!\\)\\+u([\da-f]{4})/gi, (_, digits: string) => String.fromCharCode(Number.parseInt(digits, 16)));

function isScript(element: SourceElement): boolean {
  if (element.tagName === "script") return !/ld\+json|importmap|speculation/i.test(attributeOf(element, "type") ?? "");
  const isPreload = /\b(?:module)?preload\b/i.test(attributeOf(element, "rel") ?? "");
  return element.tagName === "link" && isPreload && /\.m?js(?:$|\?)/i.test(attributeOf(element, "href") ?? "");
}

async function codeOf(script: SourceElement, localAddress: (address: string) => string | null): Promise<string> {
  const address = attributeOf(script, script.tagName === "link" ? "href" : "src");
  if (address === undefined) return textOf(script);
  const local = localAddress(address);
  if (!local) return "";
  try {
    const response = await fetch(local);
    const isTooLarge = Number(response.headers.get("content-length")) > mostScriptBytes;
    if (response.ok && !isTooLarge) return await response.text();
    await response.body?.cancel();
  } catch {
    // The preview can't load such a script either.
  }
  return "";
}
