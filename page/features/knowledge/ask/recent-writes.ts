/*
 * Lists the articles that recent commits wrote, each with a button that reveals its file. A commit
 * is tied to an article only through the id in its subject line, so the list depends on that
 * wording. The rows come from the snapshot, and a missing snapshot looks the same as an empty
 * list.
 */
import { html, type TemplateResult } from "lit-html";
import type { LlmWikiSnapshot } from "../../../../shared/knowledge/articles.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { icon } from "../../../controls/icon.ts";
import { articleTitle } from "../article-title.ts";
import { formatLlmWikiRecentWriteTime } from "../dates.ts";
import { rememberLast } from "../remember-last.ts";
import type { Workspace } from "../workspace.ts";
import { t } from "./texts.ts";

export interface LlmWikiRecentWrite {
  sha: string;
  title: string;
  fileName: string;
  path: string;
  timeLabel: string;
}

/** The commits that wrote an article which still exists, newest first. */
export const deriveLlmWikiRecentWrites = rememberLast(
  ({ articles, recentCommits }: LlmWikiSnapshot): LlmWikiRecentWrite[] =>
    recentCommits.flatMap(({ sha, subject, isoDate }) => {
      // "[wiki] update notes" yields "notes", in upper or lower case alike; a subject such as "Fix
      // typo" yields undefined, which matches no article.
      const written = /^\[wiki\]\s+(?:create|update)\s+(.+)$/i.exec(subject)?.[1]?.trim();
      const article = articles.find(({ articleId }) => articleId === written);
      // An empty array makes flatMap drop the commit. An article written by two commits appears
      // twice, with its present title both times.
      if (!article) return [];
      const { title, path, articleId } = article;
      // The id stands in when the path yields no display name.
      const fileName = displayNameForPath(path) || `${articleId}.md`;
      return { sha, title, path, fileName, timeLabel: formatLlmWikiRecentWriteTime(isoDate) };
    }),
);

export function recentWrites({ snapshot, page }: Workspace): TemplateResult {
  const writes = snapshot ? deriveLlmWikiRecentWrites(snapshot) : [];
  const entry = ({ title, fileName, path, timeLabel }: LlmWikiRecentWrite) =>
    html`<li class="knowledge-row">
      <span>${articleTitle({ title })}</span>
      <button type="button" class="button quiet small" data-tooltip=${t("openMarkdown")} @click=${() => page.reveal(path)}>
        ${icon("markdown")} <span>${fileName}</span>
      </button>
      <time class="knowledge-note">${timeLabel}</time>
    </li>`;
  return html`<details class="disclosure knowledge-recent">
    <summary>${icon("chevron-right")} ${t("recent")}</summary>
    ${writes.length > 0 ? html`<ul>${writes.map(entry)}</ul>` : html`<p class="knowledge-note">${t("noRecent")}</p>`}
  </details>`;
}
