/*
 * Draws the card that asks the user to allow or deny an operation. `cardStanding` works out from
 * the approval and the flags which actions are open, and `cardView` turns that into the header,
 * the body with what would happen, and the footer with its buttons. The buttons have no listeners
 * of their own; they carry a `data-action` name, so whoever handles the clicks depends on those
 * names. Nothing is stored here, and the same input gives the same standing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { ApprovalRequest, Overwrite } from "../../../shared/approvals/approval-request.ts";
import { byPlace, growingRows } from "../../controls/content/growing-rows.ts";
import { icon } from "../../controls/icon.ts";
import type { EditedFile } from "./edited-files.ts";
import { longDiff, longOperation } from "./long-text.ts";
import { renderPermissionApprovalActions } from "./permission-actions.ts";
import { permissionApprovalContent, statedPurpose } from "./permission-content.ts";
import {
  permissionResourceLabel,
  renderCommandPermissionDetails,
  renderFilePermissionDetails,
} from "./permission-details.ts";
import { permissionSummary } from "./permission-summary.ts";
import { linesLabel, summaryView } from "./summary.ts";
import { t } from "./texts.ts";
import { visibleName } from "./visible-text.ts";

/** The state around the approval. */
export interface PermissionApprovalFlags {
  /** A decision is on its way to the host. */
  busy: boolean;
  /** The permissions are being read again. */
  refreshing: boolean;
  /**
   * Blocks both allowing and denying until a reload, for which it brings up the button.
   */
  refreshFailed: boolean;
  /**
   * Blocks allowing only; denying stays possible.
   */
  paused: boolean;
  /** The last decision didn't reach the host. */
  failed: boolean;
  /**
   * An extra line, drawn as the last note of the body.
   */
  stageNotice?: string | null;
}

/** What the card may do now; drawing and every click ask this anew. */
export function cardStanding(
  approval: ApprovalRequest,
  { busy, refreshing, refreshFailed, paused }: PermissionApprovalFlags,
) {
  const content = permissionApprovalContent(approval);
  // With neither an operation nor an edit to show, the user couldn't see what they agree to, so
  // `canAllow` is false.
  const missing = content.operations.length + content.edits.length === 0;
  // A failed read no longer counts as syncing, even if `refreshing` is still set; that is what
  // lets `canReload` become true again.
  const syncing = refreshing && !refreshFailed;
  const canDeny = !busy && !refreshing && !refreshFailed;
  // Allowing needs everything that denying needs, and more. With only `paused` set, deny and
  // reload are open and allow is not; with only `refreshFailed` set, reload alone is left.
  return { content, missing, syncing, canDeny, canAllow: canDeny && !paused && !missing, canReload: !busy && !syncing };
}

export function cardView(approval: ApprovalRequest, flags: PermissionApprovalFlags, menuOpen: boolean): TemplateResult {
  const { content, missing, syncing, canDeny, canAllow, canReload } = cardStanding(approval, flags);
  const { note } = renderPermissionApprovalActions(approval);
  const { overwrites = [], askedAgain } = approval;
  // An overwrite that changed meanwhile carries its own alert, so the general one about being
  // asked again is left out.
  const isExplained = overwrites.some(({ changedMeanwhile }) => changedMeanwhile);
  const summary = permissionSummary(approval, content);
  const purpose = statedPurpose(approval);
  // The command details are used only when there are no file details.
  const details = renderFilePermissionDetails(approval) ?? renderCommandPermissionDetails(approval);
  // The order of the keys is the order of precedence, as only the first true one is shown: with a
  // failed sync on a paused card, the user reads about the sync. Each key is also the name of its
  // text, so renaming one means renaming the other.
  const problems = { syncFailed: flags.refreshFailed, syncing, missing, paused: flags.paused, failed: flags.failed };
  const feedback = (Object.keys(problems) as (keyof typeof problems)[]).find((problem) => problems[problem]);
  // A decision under way outranks a sync in the status.
  const status = flags.busy ? "submitting" : syncing ? "syncing" : "pending";

  return html`<header>
      ${icon("shield-check")}
      <h2>${t("title")}</h2>
      <span role="status">${t(status)}</span>
    </header>
    ${summary && summaryView(summary)}
    <div class="permission-body">
      ${askedAgain && !isExplained ? html`<p class="permission-changed" role="alert">${t("askedAgain")}</p>` : nothing}
      ${overwrites.length > 0 ? html`<div class="permission-overwrites">${growingRows(overwrites, byPlace, overwriteView)}</div>` : nothing}
      ${content.edits.length > 0 ? html`<div class="permission-edits">${growingRows(content.edits, byPlace, editView)}</div>` : nothing}
      ${
        content.operations.length === 0
          ? nothing
          : html`<pre class="permission-operation" tabindex="0">${growingRows(content.operations, byPlace, operationView)}</pre>`
      }
      ${purpose && html`<p class="permission-note">${purpose}</p>`}
      ${content.meta && html`<p class="permission-meta">${icon("folder")}<span>${content.meta}</span></p>`}
      ${details && html`<details class="permission-details"><summary>${t("details")}</summary><div>${details}</div></details>`}
      ${[note, flags.stageNotice].map((line) => line && html`<p class="permission-note">${line}</p>`)}
    </div>
    <footer>
      <p class="permission-more">${icon("arrow-down")} ${t("more")}</p>
      <p class="permission-feedback ${syncing ? "is-syncing" : ""}" role="status">
        ${feedback && t(feedback)}
        ${
          flags.refreshFailed || (missing && !syncing)
            ? html`<button type="button" class="button small" data-action="reload" ?disabled=${!canReload}>${t("reload")}</button>`
            : nothing
        }
      </p>
      <button type="button" class="button" data-action="reject" ?disabled=${!canDeny}>${t("deny")}</button>
      ${allowControl(approval, !canAllow, menuOpen)}
    </footer>`;
}

const operationView = (operation: string) => html`<div>${longOperation(operation)}</div>`;

/** A diff may be cut or masked, so the exact operation still follows it. */
function overwriteView({ path, diff, changedMeanwhile }: Overwrite): TemplateResult {
  return html`<section class="permission-overwrite">
    <p>${t("overwrites")} <code>${visibleName(path)}</code></p>
    ${changedMeanwhile && html`<p role="alert">${t("changedMeanwhile")}</p>`}
    ${diff && html`<pre class="diff" tabindex="0">${longDiff(diff)}</pre>`}
  </section>`;
}

/** A link can give any file a harmless name, so what it leads to comes first. */
function editView({ path, leadsTo, diff, lines }: EditedFile): TemplateResult {
  // Counts the hunk headers of the diff. Content lines begin with a space, plus or minus, so an
  // `@@` inside the edited text doesn't match at the line start. Without a header `match` gives
  // null, hence the 0. The count is shown from two places on.
  const places = diff.match(/^@@/gm)?.length ?? 0;
  // With `leadsTo` holding `real.txt` and the path `link.txt`, this reads `real.txt ← link.txt`;
  // with an empty `leadsTo` it is the path alone.
  return html`<section class="permission-overwrite">
    <p>
      ${t("target.edit")} <code>${visibleName([...leadsTo, path].join(" ← "))}</code>
      ${lines ? html`<span>${linesLabel(lines)}</span>` : nothing} ${places > 1 ? html`<span>${t("places", { count: places })}</span>` : nothing}
    </p>
    <pre class="diff" tabindex="0">${longDiff(diff)}</pre>
  </section>`;
}

/**
 * Draws one of three forms: a pair of buttons when the operation can also run without programs, a
 * single button when there is no wider scope, or else a button with a menu of scopes.
 */
function allowControl(approval: ApprovalRequest, disabled: boolean, menuOpen: boolean): TemplateResult {
  const { sessionOption, commandSession, withoutPrograms } = renderPermissionApprovalActions(approval);
  // Hidden while the menu is open, because the menu has its own entry for allowing once, with the
  // same action.
  const once = html`<button type="button" class="button primary" data-action="approve" ?disabled=${disabled} ?hidden=${menuOpen}>
    ${t("allowOnce")}
  </button>`;
  // Checked first, so an approval with this choice gets no menu, even if it has a session option.
  if (withoutPrograms) {
    return html`<button type="button" class="button" data-action="without-programs" ?disabled=${disabled}>${t("commit.without")}</button>${once}`;
  }
  if (!sessionOption && !commandSession) return once;

  // The hint goes through `visibleName`, as the file paths do, because it comes from the approval
  // and not from the card's own texts.
  const item = (look: string, action: string, label: string, hint?: string) =>
    html`<button type="button" role="menuitem" class="button ${look}" data-action=${action} ?disabled=${disabled}>
      ${label}${hint && html`<small>${visibleName(hint)}</small>`}
    </button>`;
  // The wider entry has one label but two actions: `scope` when there is a session option, whose
  // resource is then named below the label, and otherwise `session` without a hint. If the
  // approval has both, the session option wins. `disabled` covers the toggle as well, so the menu
  // can't be opened while allowing is blocked.
  return html`<div class="permission-allow ${menuOpen ? "is-expanded" : ""}">
    ${once}
    <div id="permission-allow-scopes" role="menu" aria-orientation="horizontal" aria-label=${t("scopes")} ?hidden=${!menuOpen}>
      ${item("primary", "approve", t("allowOnce"))}
      ${item("is-wider", sessionOption ? "scope" : "session", t("allowSession"), sessionOption ? permissionResourceLabel(sessionOption.resource) : undefined)}
    </div>
    <button
      type="button"
      class="button primary"
      data-action="toggle"
      aria-haspopup="menu"
      aria-controls="permission-allow-scopes"
      aria-expanded=${menuOpen}
      aria-label=${t(menuOpen ? "closeScopes" : "openScopes")}
      data-tooltip=${t(menuOpen ? "closeScopes" : "openScopes")}
      ?disabled=${disabled}
    >
      <i class="ti ti-${menuOpen ? "x" : "chevron-down"}" aria-hidden="true"></i>
    </button>
  </div>`;
}
