/*
 * Draws the tab that publishes a page or a project: the buttons that pick a source and start the
 * deploy, then the source with its files, progress and result. Everything is derived from the
 * Workbench at each call, and no state is kept here. Clicks hand the bench to runPickSource or
 * runDeployPages, and what these change on it shows at the next render.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import settings from "../../../../resources/gateway.json" with { type: "json" };
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { deployStages, type PagesDeployResult } from "../../../../shared/publishing/runs.ts";
import { tagList } from "../../../controls/content/badges.ts";
import { icon } from "../../../controls/icon.ts";
import { runDeployPages, runPickSource } from "./deploy-flow.ts";
import {
  button,
  copyButton,
  disclosure,
  externalLink,
  heading,
  noticeLine,
  practiceNote,
  withheldNote,
} from "./parts.ts";
import { runBadge, runProgress } from "./run-progress.ts";
import { t } from "./texts.ts";
import type { Workbench } from "./workbench.ts";

/**
 * Limits the list items, not the count in the label: 501 files are announced as 501 and drawn as
 * 500 names and one “…”.
 */
const SHOWN_FILES = 500;

/**
 * The order is that of the buttons. Each kind is also the ending of text keys (pick, kind, action)
 * and a key of the icons below, so a new kind needs all of these.
 */
const kinds = ["html-file", "node-project", "built-static-directory"] as const;
const icons = { "html-file": "file-type-html", "node-project": "package", "built-static-directory": "folder" };

export function pagesTab(bench: Workbench): TemplateResult {
  const { source, preview, isDeploying, deployed, busy } = bench;
  // The address from the preview is offered only while the bench has no deploy. Once there is one,
  // an old address could be taken for its outcome.
  const lastUrl = bench.deploy ? null : preview?.lastUrl;
  return html`<section class="cloudflare-stack">
      ${heading("deploy", "deploy.line")}
      <div class="cloudflare-sources" role="group" aria-label=${t("sources")}>
        ${kinds.map(
          (kind) =>
            html`<button type="button" class="cloudflare-card" ?disabled=${isDeploying} @click=${() => runPickSource(bench, kind)}>
              ${icon(icons[kind])}<b>${t(`pick.${kind}`)}</b><small>${t(`pick.${kind}.line`)}</small>
            </button>`,
        )}
      </div>
      ${button({
        id: "deploy-pages",
        label: "deploy",
        isPrimary: bench.isAuthorized,
        disabled: !source || busy.has("pick"),
        busy: isDeploying,
        run: () => runDeployPages(bench),
      })}
    </section>
    <section class="cloudflare-stack">
      ${heading("thisDeploy", "thisDeploy.line", runBadge(bench, "deploy"))} ${sourceCard(source)}
      ${preview?.files.length ? disclosure(t("files", { count: preview.files.length }), fileList(preview.files)) : nothing}
      ${runProgress(bench, "deploy", deployStages, lastUrl ? "publishedBefore" : undefined)}
      ${lastUrl ? addressLine(bench, lastUrl) : nothing} ${deployed ? deployResult(bench, deployed) : nothing}
      ${noticeLine("status", bench.notices.deploy)}
    </section>`;
}

function sourceCard(source: CloudflarePublishSource | null): TemplateResult {
  if (!source) {
    return html`<div id="cloudflare-source-card" class="cloudflare-card" data-kind="empty">
      ${icon("world-upload")}<b>${t("noSource")}</b><small>${t("noSource.line")}</small>
    </div>`;
  }
  // The defaults fill in undefined fields for display alone; the source itself stays as it is. A
  // Node project that names neither shows “npm run build” and the text for a detected folder.
  const {
    kind,
    sourcePath,
    displayName,
    buildCommand = "npm run build",
    outputDirectory = t("meta.detected"),
  } = source;
  const facts =
    kind === "node-project"
      ? [`${t("meta.build")} ${buildCommand}`, `${t("meta.output")} ${outputDirectory}`]
      : [`${t("meta.home")} index.html`];
  // With || an empty display name is replaced too, by a name made from the path, where ?? would
  // leave the card without one.
  return html`<div id="cloudflare-source-card" class="cloudflare-card" data-kind=${kind}>
    ${icon(icons[kind])}<b>${displayName || displayNameForPath(sourcePath)} · ${t(`kind.${kind}`)}</b>
    <code>${sourcePath}</code><small>${t(`action.${kind}`)}</small>${tagList(facts)}
  </div>`;
}

const fileList = (files: readonly string[]) =>
  html`<ul>${files.slice(0, SHOWN_FILES).map((name) => html`<li>${name}</li>`)}${files.length > SHOWN_FILES ? html`<li>…</li>` : nothing}</ul>`;

const addressLine = (bench: Workbench, url: string) =>
  html`<div id="cloudflare-deploy-result" class="cloudflare-address">${externalLink(bench, url)}${copyButton(url, "copyLink")}</div>
    ${practiceNote(url)}`;

/**
 * Shows the new address first, then an earlier one if the deploy reports it, then the files kept
 * back. Only the exact status “HTTP 200” promises that the page opens at once; any other value
 * gives the text that it opens soon.
 */
function deployResult(
  bench: Workbench,
  { url, earlierUrl, projectName, withheld, smokeStatus }: PagesDeployResult,
): TemplateResult {
  // The address is a template from the settings. Its placeholder is filled with the project name
  // that the deploy returned, so the link leads to that project's domains.
  const domainsPage = settings.cloudflare.customDomainsPage.replace("{project}", projectName);
  return html`${addressLine(bench, url)}
    ${earlierUrl ? html`<p class="cloudflare-warning">${t("earlierUrl")} ${externalLink(bench, earlierUrl)}</p>` : nothing}
    ${withheldNote(withheld)}
    <div>
      <p><b>${t("deployed")}</b></p>
      <p>${t(smokeStatus === "HTTP 200" ? "opensAtOnce" : "opensSoon")} ${t("customDomain")}</p>
      <p>${externalLink(bench, domainsPage, t("bindDomain"))}</p>
      <small>${t("dnsNote")}</small>
    </div>`;
}
