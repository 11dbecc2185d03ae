/*
 * Reads the listing of a smart page, fetches the markdown of its pages one after the other, and
 * stores the joined text as a source in the vault. The result carries the listing, the pages, the
 * stored snapshot and, if a query was given, excerpts from the pages. A read of blocks returns
 * early and stores nothing.
 */
import { isText } from "../../../../shared/rules.ts";
import { ensure } from "../errors.ts";
import { type Json, membersOf } from "../json.ts";
import { findWecomDocumentExcerpts, MAX_EXCERPTS } from "../sources/excerpts.ts";
import { stageWecomSource } from "../sources/stage-source.ts";
import { invoke, type WecomCall } from "./invoke.ts";
import { materialize, textContent } from "./materialize.ts";

const MAX_PAGES = 25;

/** Reads a whole smart page and keeps its text among the vault's sources. */
export async function smartpageSnapshot(call: WecomCall, { query, ...parameters }: Json, vaultDir: string) {
  const { docid, url, page_id: pageId } = parameters;
  const data = membersOf(await invoke(call, "smartpage.pages.get", parameters));
  const listed = pagesOf(data, pageId);
  const pages: Json[] = [];
  for (const entry of listed.slice(0, MAX_PAGES)) {
    const { page_id } = entry;
    ensure(isText(page_id), "WECOM_UNSAFE_RESULT");
    const fetchPage = () => invoke(call, "smartpage.pages.get", { docid, url, page_id, content_type: "markdown" });
    // If one page was asked for, the first answer already holds it and no second call is made.
    // Otherwise the page is fetched by its id.
    const [page] = pageId ? listed : pagesOf(await fetchPage(), page_id);
    // The model has no use for the path, which holds the user's name.
    const { file_path: _, ...listing } = entry;
    pages.push({ ...listing, ...membersOf(await materialize(page, call.staging)) });
  }
  // Blocks are for editing; they are no text to keep.
  if (pageId && parameters.content_type === "block") return { ...data, pages };

  // Of 30 listed pages 25 are read, and the coverage then says incomplete, with 30 available.
  const warnings = listed.length > MAX_PAGES ? ["page_limit_reached"] : [];
  const { content: _, ...snapshot } = await stageWecomSource(vaultDir, {
    account: call.account,
    resource: `${url ?? docid}${pageId ? `#${pageId}` : ""}`,
    title: isText(data.doc_title) ? data.doc_title : "WeCom document",
    content: pages.map((page) => `## ${page.page_title ?? ""}\n${textContent(page)}`).join("\n\n"),
    coverage: { complete: warnings.length === 0, pagesRead: pages.length, pagesAvailable: listed.length, warnings },
  });
  return { ...data, pages, snapshot, ...(isText(query) && { excerpts: excerptsOf(pages, query) }) };
}

function pagesOf(data: unknown, onlyId: unknown): Json[] {
  const { pages } = membersOf(data);
  ensure(Array.isArray(pages), "WECOM_UNSAFE_RESULT");
  // An answer about one page must hold just that page, or another page's text would be kept under
  // its id.
  ensure(!onlyId || (pages.length === 1 && membersOf(pages[0]).page_id === onlyId), "WECOM_UNSAFE_RESULT");
  return pages.map(membersOf);
}

/** The pages share one budget. */
function excerptsOf(pages: Json[], query: string): Json[] {
  // Earlier pages draw first; what they use up is missing for later ones.
  let budget = MAX_EXCERPTS;
  return pages.map((page) => {
    const found = findWecomDocumentExcerpts(textContent(page), query, budget);
    budget -= found.matches.length;
    return { pageId: page.page_id, pageTitle: page.page_title, ...found };
  });
}
