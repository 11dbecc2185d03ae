// What is read out of a document's text. Anybody in the company may have written it.
import { decodeXML } from "entities";
import { textStart } from "../../../core/cut-text.ts";

const MAX_CONTENT_LENGTH = 120_000;

export interface EmbeddedResource {
  kind: "sheet" | "base";
  token: string;
}

/** In Markdown Feishu gives the title of some documents as a heading, and of others as a tag. */
export function splitTitle(content: string): { title: string; body: string } | null {
  const [line, tagged, heading = ""] = /^\s*(?:<title>(.*?)<\/title>|#[ \t]+(\S.*))/.exec(content) ?? [];
  if (line === undefined) return null;
  return { title: (tagged === undefined ? heading : decodeXML(tagged)).trim(), body: content.slice(line.length) };
}

export function titleFrom(content: string): string {
  return splitTitle(content)?.title || /^#[ \t]+(\S.*)/m.exec(content)?.[1]?.trim() || "Feishu document";
}

export function findEmbeddedResources(content: string): EmbeddedResource[] {
  const found = new Map<string, EmbeddedResource>();
  for (const [, tag = "", attributes = ""] of content.matchAll(/<(sheet|bitable|cite)(\s[^<>]*)>/gi)) {
    const token = /\stoken="([\w-]+)"/i.exec(attributes)?.[1];
    const type = /^cite$/i.test(tag) ? /\sfile-type="(sheets|bitable)"/i.exec(attributes)?.[1] : tag;
    if (!token || !type) continue;
    const kind = /^sheet/i.test(type) ? "sheet" : "base";
    found.set(`${kind} ${token}`, { kind, token });
  }
  return [...found.values()];
}

export function redact(text: string, tokens: readonly string[]): string {
  // The longest first, or one that contains another would be left half visible.
  const sorted = tokens.filter(Boolean).sort((one, other) => other.length - one.length);
  return text.replace(new RegExp(sorted.map((token) => RegExp.escape(token)).join("|"), "g"), "[redacted]");
}

export function capContent(content: string): { content: string; contentTruncated: boolean } {
  return { content: textStart(content, MAX_CONTENT_LENGTH), contentTruncated: content.length > MAX_CONTENT_LENGTH };
}
