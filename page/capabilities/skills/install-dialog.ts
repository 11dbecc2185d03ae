// Creating, importing and updating a skill: the host prepares a plan, the user reads it, and exactly that plan is applied.

import { render as draw, html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { installNoticeIn } from "../../../shared/skills/install-notices.ts";
import { isSuccessfulReceipt } from "../../../shared/skills/receipt-status.ts";
import type { SkillInstallPreview, SkillInstallScope, SkillSourceKind } from "../../../shared/skills/skill-install.ts";
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { bindModalDismiss, showModal } from "../../controls/floating/modal.ts";
import { errorReason } from "../../shell/notices.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { skillFailureReason } from "./failure-reason.ts";

/**
 * The keys create, import, update and review are also the form's purposes, and personal and
 * workspace its scopes. The dialog passes those values straight to t, so a key can't be renamed
 * alone.
 */
const t = defineTexts({
  create: { "zh-CN": "创建技能", "en-US": "Create a skill" },
  import: { "zh-CN": "导入技能", "en-US": "Import a skill" },
  update: { "zh-CN": "更新技能", "en-US": "Update the skill" },
  review: { "zh-CN": "本会话草稿", "en-US": "This chat's draft" },
  noDraft: { "zh-CN": "本会话还没有技能草稿。", "en-US": "This chat has no skill draft yet." },
  scope: { "zh-CN": "保存到", "en-US": "Save to" },
  personal: { "zh-CN": "个人（所有项目可用）", "en-US": "Personal (all projects)" },
  workspace: { "zh-CN": "当前工作空间", "en-US": "This workspace" },
  previewFirst: { "zh-CN": "先预览，确认无误后再保存。", "en-US": "Preview the skill first, then save it." },
  size: { "zh-CN": "{files} 个文件，{bytes} 字节", "en-US": "Files: {files}, bytes: {bytes}" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  save: { "zh-CN": "保存", "en-US": "Save" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  cancelled: { "zh-CN": "已取消保存。", "en-US": "Saving was cancelled." },
  notSaved: { "zh-CN": "技能未保存，请重试。", "en-US": "The skill was not saved. Try again." },
});

/**
 * The YAML block with a name and a description is what the host demands of a SKILL.md, so the
 * untouched draft already has the required shape.
 */
const starterDocument = `---
name: my-skill
description: Use when a repeated task needs this method.
---

# My Skill

Write the method, inputs and expected result.
`;

export interface SkillManagementUi {
  create(): void;
  import(kind: SkillSourceKind): Promise<void>;
  /** Rejects when the source can't be picked. */
  update(skill: SkillRegistryEntry, kind: SkillSourceKind): Promise<void>;
  /** Shows the plan that the agent last prepared in a thread; only the user can save it. */
  review(sessionId: string | null): Promise<void>;
}

/**
 * What the user has chosen so far. A null source means that nothing was picked, which disables
 * both the scope and the Preview button; replaceSkillId is set just for an update. The purpose
 * picks the heading and is never sent to the host.
 */
interface Form {
  purpose: keyof SkillManagementUi;
  source: { kind: "draft"; markdown: string } | { kind: "selection"; selectionId: string } | null;
  scope: SkillInstallScope;
  replaceSkillId?: string;
}

type InstallApi = Pick<
  CorvantaApi,
  "selectSkillInstallSource" | "previewSkillInstall" | "applySkillInstall" | "getSkillInstallDraft"
>;

/**
 * Searches the whole reason, because the code may be wrapped in other text. Removing a skill uses
 * the same check.
 */
export const isUserCancellation = (error: unknown): boolean => errorReason(error).includes("SKILL_USER_CANCELLED");

/**
 * All purposes share one dialog element and the four variables below. Handlers change those
 * variables and then call render, which redraws everything from them; nothing is read back from
 * the page except the value of the field that fired an event.
 */
export function createSkillManagementUi(
  dialog: HTMLDialogElement,
  api: InstallApi,
  updated: (registry: SkillRegistry, skillId: string) => void,
): SkillManagementUi {
  let form: Form = { purpose: "create", source: null, scope: "personal" };
  let plan: SkillInstallPreview | null = null;
  let busy: "preview" | "save" | null = null;
  let failure = "";

  /** A plan holds only for the form from which it was made. */
  function edit(next: Form): void {
    form = next;
    // Typing one character after a preview is enough to disable Save until the next preview.
    // Without this, the old plan would be applied although the form shows something else.
    plan = null;
    failure = "";
    render();
  }

  function open(next: Form): void {
    // Draws before opening, so that the field to be focused already exists and matches the new
    // source.
    edit(next);
    showModal(dialog);
    dialog.querySelector<HTMLElement>(next.source?.kind === "draft" ? "textarea" : "select")?.focus();
  }

  async function whileBusy(step: "preview" | "save", work: () => Promise<void>): Promise<void> {
    // A second step is dropped, not queued. Since the form can't be edited during a step either, a
    // plan that arrives still belongs to the form on show.
    if (busy) return;
    busy = step;
    failure = "";
    render();
    try {
      await work();
    } catch (error) {
      // Every failure of the work ends here as text, so callers can await a step without handling
      // a rejection. Errors that were thrown with a finished sentence pass through
      // skillFailureReason unchanged.
      failure = isUserCancellation(error) ? t("cancelled") : skillFailureReason(error);
    }
    busy = null;
    // Redraws before the focus is moved, because the selector looks for an enabled button. If the
    // plan has conflicts, Save stays disabled and the focus is left alone.
    render();
    // The pressed button was disabled meanwhile; the keyboard goes on at the next step.
    dialog.querySelector<HTMLElement>(".primary:enabled")?.focus();
  }

  const preview = () =>
    whileBusy("preview", async () => {
      // Takes the purpose out and sends the rest. An update of the skill "mine" sends its source,
      // its scope and replaceSkillId "mine"; a new skill sends no replaceSkillId.
      const { source, purpose: _, ...target } = form;
      // Cleared before the call, so a failed preview leaves no earlier plan that could still be
      // saved.
      plan = null;
      if (source) plan = await api.previewSkillInstall({ source, ...target });
    });

  const save = () =>
    whileBusy("save", async () => {
      if (!plan) return;
      // The host repeats its answer to a request id, so every attempt needs its own.
      const receipt = await api.applySkillInstall({ planId: plan.planId, requestId: crypto.randomUUID() });
      // Both conditions must hold, as a skill can be installed without being loaded. Throwing
      // skips the close and leaves the plan untouched, so the user can press Save again without
      // another preview.
      if (!isSuccessfulReceipt(receipt) || !receipt.loaded) throw new Error(receipt.error ?? t("notSaved"));
      dialog.close();
      updated(receipt.snapshot, receipt.skillId);
    });

  async function pick(kind: SkillSourceKind, target: Omit<Form, "source">): Promise<void> {
    // The source is picked before the dialog opens. Without a selection the form stays as it was
    // and no dialog appears. A rejection goes to the caller: import shows it in the dialog, update
    // passes it on.
    const selection = await api.selectSkillInstallSource(kind);
    if (!selection) return;
    open({ ...target, source: { kind: "selection", selectionId: selection.selectionId } });
    await preview();
  }

  function render(): void {
    const { purpose, source, scope } = form;
    const typed = ({ target }: Event) => (target as HTMLInputElement).value;
    // The live directive compares with what the field holds now, not with what was drawn last, so
    // a field the user has typed in still ends up showing the form's text.
    const editor = (markdown: string) =>
      html`<label class="field">
        <span class="label">SKILL.md</span>
        <textarea
          name="markdown"
          class="input"
          rows="12"
          spellcheck="false"
          ?readonly=${busy !== null}
          .value=${live(markdown)}
          @input=${(event: Event) => edit({ ...form, source: { kind: "draft", markdown: typed(event) } })}
        ></textarea>
      </label>`;
    dialog.ariaLabel = t(purpose);
    // Save is enabled for a plan with an empty list of conflicts and nothing else: no plan gives
    // undefined and one conflict gives 1, and both differ from 0. A review has no source, so its
    // scope and Preview stay disabled and the draft can be saved only as planned.
    draw(
      html`<h2>${t(purpose)}</h2>
        <label class="field">
          <span class="label">${t("scope")}</span>
          <select
            name="scope"
            class="input"
            ?disabled=${busy !== null || !source}
            @change=${(event: Event) => edit({ ...form, scope: typed(event) as SkillInstallScope })}
          >
            ${(["personal", "workspace"] as const).map((value) => html`<option value=${value} .selected=${live(value === scope)}>${t(value)}</option>`)}
          </select>
        </label>
        ${source?.kind === "draft" ? editor(source.markdown) : nothing}
        <div class="install-summary" role="status">
          ${plan ? planSummary(plan) : nothing} ${failure ? html`<p class="notice-line" role="alert">${failure}</p>` : nothing}
          ${plan || failure ? nothing : t("previewFirst")}
        </div>
        <div class="actions">
          <button type="button" class="button quiet" data-dismiss ?disabled=${busy !== null}>${t("cancel")}</button>
          <button type="button" class="button" aria-busy=${busy === "preview"} ?disabled=${busy !== null || !source} @click=${preview}>
            ${t("preview")}
          </button>
          <button
            type="button"
            class="button primary"
            aria-busy=${busy === "save"}
            ?disabled=${busy !== null || plan?.conflicts.length !== 0}
            @click=${save}
          >
            ${t("save")}
          </button>
        </div>`,
      dialog,
    );
  }

  // Dismissing does nothing during a step, so the outcome of a running save is still shown to the
  // user.
  bindModalDismiss(dialog, () => busy || dialog.close());

  return {
    create: () => open({ purpose: "create", source: { kind: "draft", markdown: starterDocument }, scope: "personal" }),
    async import(kind) {
      const target = { purpose: "import", scope: "personal" } as const;
      try {
        await pick(kind, target);
      } catch (error) {
        // Opens the dialog without a source, as a place for the message. Opening clears the
        // failure, so the text must be set afterwards and drawn once more.
        open({ ...target, source: null });
        failure = skillFailureReason(error);
        render();
      }
    },
    async update({ id, scope, management }, kind) {
      // Skills that are not managed are ignored without a message, before any picker opens.
      if (management !== "managed") return;
      // The form knows two scopes; anything other than workspace becomes personal.
      await pick(kind, { purpose: "update", scope: scope === "workspace" ? scope : "personal", replaceSkillId: id });
    },
    async review(sessionId) {
      // Opens first, so the dialog is already visible while the draft is being fetched.
      open({ purpose: "review", source: null, scope: "personal" });
      await whileBusy("preview", async () => {
        plan = sessionId ? await api.getSkillInstallDraft(sessionId) : null;
        // No thread and a thread without a draft take the same way out, and whileBusy shows the
        // sentence.
        if (!plan) throw new Error(t("noDraft"));
        // Set directly, because edit would drop the plan that has just arrived. The redraw at the
        // end of whileBusy shows the new scope.
        form.scope = plan.scope;
      });
    },
  };
}

function planSummary({
  name,
  description,
  targetPath,
  fileCount,
  totalBytes,
  warnings,
  conflicts,
}: SkillInstallPreview) {
  // Warnings and conflicts look alike except for the alert role, which makes screen readers
  // announce a conflict. Both are put into the window's language at drawing time, so "该名称属于系统技能。"
  // appears as "A built-in skill has this name." in English. lit-html inserts the package's own
  // words as text, not as markup.
  return html`<strong>${name}</strong>
    <p>${description}</p>
    <code>${targetPath}</code>
    <p>${t("size", { files: fileCount, bytes: totalBytes })}</p>
    ${warnings.map((text) => html`<p class="notice-line">${installNoticeIn(currentLanguage(), text)}</p>`)}
    ${conflicts.map((text) => html`<p class="notice-line" role="alert">${installNoticeIn(currentLanguage(), text)}</p>`)}`;
}
