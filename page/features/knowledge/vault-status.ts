// The strip beside the tabs: which folder is read, what it holds, and reading it again.
import { html, nothing, type TemplateResult } from "lit-html";
import type { LlmWikiSnapshot } from "../../../shared/knowledge/articles.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { progressBar } from "../../controls/content/progress.ts";
import { icon } from "../../controls/icon.ts";
import { sourcesSummary } from "./library/source-counts.ts";
import { t } from "./texts.ts";
import type { Workspace } from "./workspace.ts";

export async function refreshLlmWikiPanel(workspace: Workspace, { reindex = false } = {}): Promise<void> {
  const { ask } = workspace;
  const { answer, health } = ask;
  workspace.say("loading");
  try {
    if (reindex) await workspace.page.api.reindexLlmWiki();
    await workspace.readSnapshots();
    // What was asked or checked during the read is not outdated by it.
    if (ask.answer === answer) ask.answer = null;
    if (ask.health === health && health !== "checking") ask.health = null;
    const count = workspace.sourceSnapshot?.interruptedImport;
    if (count) workspace.succeed("importInterrupted", { count });
    else workspace.succeed("loaded");
  } catch (error) {
    workspace.fail("loadFailed", error);
  }
}

export function vaultStatus(workspace: Workspace): TemplateResult {
  const { snapshot } = workspace;
  return html`<div class="knowledge-vault" role="group" aria-label=${t("vaultStatus")}>
    ${snapshot || !workspace.isReading ? vaultFigures(workspace) : nothing}
    <button type="button" class="button quiet small" ?disabled=${!snapshot} @click=${() => snapshot && workspace.page.reveal(snapshot.vaultPath)}>
      ${icon("folder-open")} ${t("openFolder")}
    </button>
    <button type="button" class="button quiet small" @click=${() => refreshLlmWikiPanel(workspace, { reindex: true })}>
      ${icon("refresh")} ${t("refresh")}
    </button>
  </div>`;
}

function vaultFigures({ snapshot, sourceSnapshot }: Workspace): TemplateResult {
  const clues = snapshot?.searchHealth.vectorizedChunks;
  return html`<strong data-tooltip=${snapshot?.vaultPath || t("notRead")}>
      ${snapshot ? displayNameForPath(snapshot.vaultPath) || "corvanta-wiki" : t("waiting")}
    </strong>
    <span data-tooltip=${snapshot ? t(clues ? "clues" : "noClues", { count: clues ?? 0 }) : nothing}>
      ${snapshot ? readingStatus(snapshot) : t("readingUnknown")}
    </span>
    <span>${sourceSnapshot ? sourcesSummary(sourceSnapshot) : t("sourcesUnknown")}</span>`;
}

/** Stands in the place of the documents until they have been read for the first time. */
export const unreadVault = ({ isReading }: Workspace): TemplateResult =>
  html`<div class="knowledge-unread">
    ${emptyState("ti ti-books", t(isReading ? "reading" : "notRead"))} ${isReading ? progressBar(t("reading")) : nothing}
  </div>`;

/** An article can be asked about at once: a search by words needs no index, and one by meaning renews it first. */
function readingStatus({ articleCount }: LlmWikiSnapshot): string {
  if (articleCount <= 0) return t("noDocuments");
  return `${t("documents", { count: articleCount })} · ${t("askable")}`;
}
