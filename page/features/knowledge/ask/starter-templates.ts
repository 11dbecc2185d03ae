/*
 * Offers starter documents while the vault is empty and has them created on request. After
 * creation the snapshot is fetched again, and since the guide shows only for an article count of
 * 0, the new count is what makes it go away.
 */
import { html, nothing } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import type { Workspace } from "../workspace.ts";
import { t } from "./texts.ts";

/**
 * Each key names two texts, such as "profile" and "profileText". The file names are only for
 * display: the call that creates the files is given no list, so an edit here doesn't change what
 * it writes.
 */
const LLM_WIKI_TEMPLATE_GUIDES = [
  { key: "profile", glyph: "user", fileName: "01-about-me.md" },
  { key: "projects", glyph: "briefcase", fileName: "02-current-projects.md" },
  { key: "decisions", glyph: "gavel", fileName: "03-recent-decisions.md" },
] as const;

/**
 * Each step likewise needs a second text, as "read" needs "readStatus".
 */
const flowSteps = ["prepare", "read", "approve", "reuse"] as const;

async function createLlmWikiStarterTemplates(workspace: Workspace): Promise<void> {
  const { ask, page } = workspace;
  ask.isAddingTemplates = true;
  workspace.say("addingTemplates");
  try {
    // Zero is no failure: it is reported as the templates being there already.
    const count = (await page.api.createLlmWikiStarterTemplates()).created.length;
    workspace.snapshot = await page.api.getLlmWikiSnapshot();
    workspace.succeed(count > 0 ? "templatesAdded" : "templatesExist", { count });
    workspace.focus("#knowledge-question");
  } catch (error) {
    workspace.fail("templatesFailed", error);
  } finally {
    // In finally, so the button works again after a failure too. The redraw is needed because the
    // flag changes after the outcome was reported.
    ask.isAddingTemplates = false;
    workspace.draw();
  }
}

/** Stands in an empty vault only. */
export function templateGuide(workspace: Workspace) {
  // With no snapshot yet the left side is undefined, which is not 0 either, so the guide doesn't
  // appear before the count is known.
  if (workspace.snapshot?.articleCount !== 0) return nothing;
  return html`<section class="knowledge-card knowledge-guide">
    <div class="knowledge-row">
      <div>
        <p class="knowledge-eyebrow">${t("guideEyebrow")}</p>
        <h3>${t("guideTitle")}</h3>
      </div>
      <button type="button" class="button" ?disabled=${workspace.ask.isAddingTemplates} @click=${() => createLlmWikiStarterTemplates(workspace)}>
        ${icon("template")} ${t("addTemplates")}
      </button>
    </div>
    <p>${t("guideText")}</p>
    <ul>
      ${LLM_WIKI_TEMPLATE_GUIDES.map(
        ({ key, glyph, fileName }) =>
          html`<li>
            ${icon(glyph)}
            <div class="knowledge-row"><strong>${t(key)}</strong><span class="knowledge-note">${fileName}</span></div>
            <p class="knowledge-note">${t(`${key}Text`)}</p>
          </li>`,
      )}
    </ul>
    <ol aria-label=${t("flow")}>
      ${flowSteps.map((step) => html`<li>${t(step)}<p class="knowledge-note">${t(`${step}Status`)}</p></li>`)}
    </ol>
  </section>`;
}
