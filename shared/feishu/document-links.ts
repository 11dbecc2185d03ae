export interface FeishuDocumentLink {
  kind: "docx" | "wiki";
  /** Scheme, host, kind and token, without query or fragment. */
  canonicalUrl: string;
  inputToken: string;
}

const feishuHost = /(?:^|\.)(?:feishu\.cn|larksuite\.com|larkoffice\.com)$/;

/** Throws for anything but an HTTPS link to a Feishu document or wiki page. */
export function parseFeishuDocumentUrl(text: string): FeishuDocumentLink {
  const link = feishuDocumentLink(text);
  if (!link) throw new Error("Invalid Feishu document URL");
  return link;
}

export function feishuDocumentLink(text: string): FeishuDocumentLink | null {
  const url = URL.parse(text.trim());
  if (url?.protocol !== "https:" || url.username || url.password || url.port) return null;
  const [, kind, inputToken] = /^\/(docx|wiki)\/([\w-]+)$/.exec(url.pathname) ?? [];
  if (!feishuHost.test(url.hostname) || !inputToken) return null;
  return { kind: kind as FeishuDocumentLink["kind"], canonicalUrl: url.origin + url.pathname, inputToken };
}

export function promptContainsFeishuDocumentUrl(prompt: string, canonicalUrl: string): boolean {
  const links = prompt.match(/https:\/\/[\w.-]+\/[\w/-]+/gi) ?? [];
  return links.some((link) => feishuDocumentLink(link)?.canonicalUrl === canonicalUrl);
}
