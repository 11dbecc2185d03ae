/*
 * Decides which links name a WeCom document and takes its kind and id from the path. There are two
 * readings: one also takes the published form, the other refuses it. What doesn't fit gives null,
 * false or undefined instead of an error.
 */
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { wecomHosts } from "../../../../shared/wecom/hosts.ts";
import { DOCUMENT_KINDS } from "../catalog/documents.ts";
import type { Json } from "../json.ts";

const documentHosts = [wecomHosts.document, wecomHosts.page];

export const isResourceHost = ({ hostname }: URL): boolean => [...documentHosts, wecomHosts.drive].includes(hostname);

/** An https link without a user name or password. */
export function plainLink(value: unknown): URL | null {
  const url = isText(value) ? URL.parse(value) : null;
  return url?.protocol === "https:" && !url.username && !url.password ? url : null;
}

/** The document that a link names, also in its published form with "/p/". */
export function linkedDocument(link: unknown): { kind: string; id: string } | null {
  const url = plainLink(link);
  // Both "/smartpage/a1_x" and "/smartpage/p/a1_x" give the kind "smartpage" and the id "a1_x".
  const [, kind = "", id = ""] = /^\/(\w+)\/(?:p\/)?([\w-]+)\/?$/.exec(url?.pathname ?? "") ?? [];
  // Unlike `hostname`, `host` keeps a port that isn't the default one, so a link with such a port
  // doesn't match a bare host name.
  return url && documentHosts.includes(url.host) && DOCUMENT_KINDS.includes(kind) ? { kind, id } : null;
}

export const isSmartpageId = (id: unknown): boolean => isText(id) && /^[ab]1_/.test(id);

export function smartpageIdOf(link: unknown): string | null {
  const document = linkedDocument(link);
  return document?.kind === "smartpage" && isSmartpageId(document.id) ? document.id : null;
}

/** The rule for prompts and evidence, which takes no published link. */
export function wecomDocumentIdFromOfficialUrl(url: URL): string | null {
  // "/doc/p/abc" has three parts, so "abc" ends up in `more` and the link is refused.
  const [kind = "", id = "", ...more] = url.pathname.split("/").filter(Boolean);
  const isOfficial = documentHosts.some((host) => url.origin === `https://${host}`);
  return isOfficial && more.length === 0 && DOCUMENT_KINDS.includes(kind) && /^[\w-]+$/.test(id) ? id : null;
}

/**
 * The link serves as a label only if it names a document and neither name is filled in.
 */
export const readableDocumentLabel = ({ name, doc_title, url }: Json): string | undefined =>
  [name, doc_title, linkedDocument(url) && url].find(isNonBlank);
