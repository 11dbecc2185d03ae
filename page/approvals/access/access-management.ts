// The list of grants and saved rules in the settings.
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { PermissionGrant, SavedPermissionRule } from "../../../shared/approvals/permission-access.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { AccessContexts, AccessIntent } from "./access-contexts.ts";
import { t } from "./texts.ts";

type Widening = Extract<AccessIntent, { action: "expand" | "save_rule" }>;

/**
 * A save_rule goes by its scope, so the names are expand, workspace and global. They form text
 * keys such as widen.global.question as well as focus names, so both depend on the same three
 * words.
 */
const nameOf = (widening: Widening) => (widening.action === "expand" ? "expand" : widening.scope);

/**
 * Creating the list draws nothing; the caller paints it, and has to paint again whenever the
 * management context changes.
 */
export function createAccessManagement(root: HTMLElement, contexts: AccessContexts): { paint(): void } {
  const context = contexts.management;
  /** The action that gets the focus back once it is enabled again. */
  let returnTo: string | null = null;
  // Lets scripts focus the section without making it a tab stop. The paint falls back on it when
  // the wanted button is gone or disabled.
  root.tabIndex = -1;

  // The name and id together form the key by which a later paint finds the button again, so a pair
  // must not occur twice in the list.
  function action(name: string, id: string, label: string, run: () => unknown, style = "quiet"): TemplateResult {
    return html`<button
      type="button"
      class="button small ${style}"
      data-permission-focus="${name}:${id}"
      ?disabled=${context.busy}
      @click=${run}
    >
      ${label}
    </button>`;
  }

  // Opens the question for a widening, or closes it with null. The focus key names a button of the
  // coming render: opening lands on cancel, and cancelling goes back to the button that asked,
  // such as global:g1 for grant g1.
  function preview(widening: Widening | null, focus: string): void {
    context.preview = widening;
    returnTo = focus;
    paint();
  }

  // The context holds a single preview, so at most one grant shows its question while the others
  // keep their usual buttons.
  function grantActions({ id: grantId, scope }: PermissionGrant): TemplateResult {
    const chosen = context.preview as Widening | null;
    if (chosen?.grantId === grantId) {
      return html`<p role="alert">${t(`widen.${nameOf(chosen)}.question`)}</p>
        ${action("cancel", grantId, t("cancel"), () => preview(null, `${nameOf(chosen)}:${grantId}`))}
        ${action("confirm", grantId, t("confirm"), () => contexts.change(context, { ...chosen, confirm: true }), "primary")}`;
    }
    // These go into the preview with confirm false; a widening is sent only from the confirm
    // button, which sets it to true.
    const widenings: Widening[] = [
      { action: "expand", grantId, confirm: false },
      { action: "save_rule", grantId, scope: "workspace", confirm: false },
      { action: "save_rule", grantId, scope: "global", confirm: false },
    ];
    // A grant that already covers the workspace has nothing to expand to, but can still be saved
    // as a rule. Revoking takes access away and is sent without a question.
    return html`${widenings
      .filter(({ action }) => action !== "expand" || scope !== "workspace")
      .map((widening) =>
        action(nameOf(widening), grantId, t(`widen.${nameOf(widening)}`), () => preview(widening, `cancel:${grantId}`)),
      )}
    ${action("revoke", grantId, t("revoke"), () => contexts.change(context, { action: "revoke", grantId }))}`;
  }

  function ruleActions({ id: ruleId }: SavedPermissionRule): TemplateResult {
    return action("remove", ruleId, t("remove"), () => contexts.change(context, { action: "remove_rule", ruleId }));
  }

  // Repeats the failed change only if the last read worked. With both failures set it reads first,
  // as the change would otherwise build on a list that could not be refreshed.
  function retry(): unknown {
    return context.failed && !context.readFailed ? contexts.change(context, context.failed) : contexts.read(context);
  }

  function paint(): void {
    const { snapshot, status, busy, failed, readFailed } = context;
    const { grants = [], savedRules = [] } = snapshot ?? {};
    // Has to be read before rendering, which may remove or disable the focused button and so lose
    // the focus.
    const focused = root.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
    // A target that a preview asked for, or one still waiting from a busy paint, wins over the
    // button that has the focus now.
    returnTo ??= focused?.dataset.permissionFocus ?? null;
    render(
      html`<h3>${t("management.title")}</h3>
        ${snapshot && grants.length + savedRules.length === 0 ? html`<p class="hint">${t("management.empty")}</p>` : nothing}
        <ul>
          ${repeat(
            grants,
            ({ id }) => id,
            (grant) => row(grant, t(`grant.${grant.scope}`), grantActions(grant)),
          )}
          ${repeat(
            savedRules,
            ({ id }) => id,
            (rule) => row(rule, t(`rule.${rule.scope}`), ruleActions(rule)),
          )}
        </ul>
        <footer>
          <p class="hint" role="status">${status ? t(`status.${status}`) : ""}</p>
          ${!busy && (failed || readFailed) ? action("retry", "", t("retry"), retry) : nothing}
        </footer>`,
      root,
    );
    if (returnTo === null) return;
    // A disabled button can't take the focus, hence the enabled filter. While a change runs this
    // finds nothing and the section itself holds the focus.
    const target = root.querySelector<HTMLElement>(`[data-permission-focus="${CSS.escape(returnTo)}"]:enabled`);
    // The focus moves only if it was inside the list before, so a repaint never takes it from
    // elsewhere on the page.
    if (focused) (target ?? root).focus({ preventScroll: true });
    // Kept while busy: after a failed revoke of g1 the idle paint finds revoke:g1 enabled again
    // and focuses it.
    if (!busy) returnTo = null;
  }

  return { paint };
}

function row(
  { resource, workspacePath }: PermissionGrant | SavedPermissionRule,
  scope: string,
  actions: TemplateResult,
) {
  const isCommand = resource.kind === "command";
  const kind = t(`resource.${isCommand ? "command" : resource.access}`);
  // A command is placed by its working directory, a file by its workspace. Without a folder the
  // title attribute is left out, and the filter below drops the empty part with its separator.
  const folder = isCommand ? resource.workingDirectory : workspacePath;
  return html`<li>
    <code>${isCommand ? resource.command : resource.path}</code>
    <span class="hint" title=${folder ?? nothing}>
      ${[kind, scope, folder && displayNameForPath(folder)].filter(Boolean).join(" · ")}
    </span>
    <div class="actions">${actions}</div>
  </li>`;
}
