import gateway from "../../resources/gateway.json" with { type: "json" };

export interface FeishuDocumentLink {
  kind: "docx" | "wiki";
  /** Scheme, host, kind and token, without query or fragment. */
  canonicalUrl: string;
  inputToken: string;
}

/** The URL parser would mend backslashes, blanks and "..", after which the link is not the one that was written. */
const asWritten = /^https:\/\/[^/?#\\\s]+\/\w+\/[\w-]+(?:[?#][^\\\s]*)?$/i;

/** Each company has a subdomain of its own. */
const isOfficialDocumentHost = (hostname: string) =>
  gateway.feishu.documentHosts.some((host) => `.${hostname}`.endsWith(`.${host}`));

/** Throws for anything but an HTTPS link to a Feishu document or wiki page. */
export function parseFeishuDocumentUrl(text: string): FeishuDocumentLink {
  const link = feishuDocumentLink(text);
  if (!link) throw new Error("Invalid Feishu document URL");
  return link;
}

export function feishuDocumentLink(text: string): FeishuDocumentLink | null {
  const url = asWritten.test(text.trim()) ? URL.parse(text.trim()) : null;
  if (url?.protocol !== "https:" || url.username || url.password || url.port) return null;
  const [, kind, inputToken] = /^\/(docx|wiki)\/([\w-]+)$/.exec(url.pathname) ?? [];
  if (!isOfficialDocumentHost(url.hostname) || !inputToken) return null;
  return { kind: kind as FeishuDocumentLink["kind"], canonicalUrl: url.origin + url.pathname, inputToken };
}

export function promptContainsFeishuDocumentUrl(prompt: string, canonicalUrl: string): boolean {
  const links = prompt.match(/https:\/\/[\w.-]+\/[\w/-]+/gi) ?? [];
  return links.some((link) => feishuDocumentLink(link)?.canonicalUrl === canonicalUrl);
}
