// The trust boundary of the skill screens: the page never names a path, and never confirms in the user's place.

import type { skillManagementMembers } from "../../../bridge/channels/skills.ts";
import type { MemberHandlers } from "../../../bridge/members.ts";
import { hasExactKeys, isRecord, isText } from "../../../shared/rules.ts";
import { installNoticeIn } from "../../../shared/skills/install-notices.ts";
import type { SkillInstallPreview, SkillSourceKind } from "../../../shared/skills/skill-install.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { shorten } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { readManifest } from "../library/manifest.ts";
import { findSkill, packageFolderOf } from "../registry/skill-entries.ts";
import { ExpiringMap } from "./expiring-map.ts";
import {
  applySkillInstall,
  authorizeSkillUiPreview,
  authorizeSkillUiRemoval,
  getSkillInstallDraft,
  isSkillSourceKind,
  previewSkillInstall,
  registerSkillSelection,
  removeSkill,
} from "./skill-sources.ts";

/** Dialogs of the host process, which a page can't answer. */
export interface SkillDialogs {
  /** Returns the picked path; null when the user cancels. */
  select(kind: SkillSourceKind): Promise<string | null>;
  /**
   * A false answer becomes SKILL_USER_CANCELLED, so a removal or an install goes ahead only once
   * this resolves to true.
   */
  confirm(title: string, lines: string[]): Promise<boolean>;
}

const texts = {
  install: { "zh-CN": "保存技能", "en-US": "Save the skill" },
  update: { "zh-CN": "更新技能", "en-US": "Update the skill" },
  size: { "zh-CN": "{fileCount} 个文件，{totalBytes} 字节", "en-US": "Files: {fileCount}, bytes: {totalBytes}" },
  remove: { "zh-CN": "卸载技能", "en-US": "Uninstall the skill" },
  sourceStays: {
    "zh-CN": "仅移除Corvanta受管副本；原始导入源保留。",
    "en-US": "Only Corvanta's copy is removed. The folder or ZIP that you imported stays.",
  },
  onlyCopy: {
    "zh-CN": "这个技能是在这里编写或修改的，没有其他副本。",
    "en-US": "This skill was written or changed here, so there is no other copy of it.",
  },
};

/**
 * A kind that is not listed here yields undefined, which assertShape refuses. A source `{ kind:
 * "directory", path: "/etc" }` therefore ends in SKILL_IPC_ARGUMENT_INVALID before anything reads
 * it.
 */
const sourceKeys = new Map([
  ["draft", ["kind", "markdown"]],
  ["selection", ["kind", "selectionId"]],
]);

/**
 * Installs and removals pass the same gates in order: shape of the request, request id, question
 * to the user, and only then the authority for the actual work. The maps live in this closure, so
 * a new controller knows no earlier plan, and the page has to fetch a draft again before it can
 * apply it.
 */
export function createSkillManagementController(
  host: CorvantaBackendHost,
  dialogs: SkillDialogs,
): MemberHandlers<typeof skillManagementMembers> {
  // The language is handed over as a function, because the preferences can be replaced while the
  // controller lives.
  const t = textReader(texts, () => host.preferences.language);
  /** Only a plan that the page was shown can be applied by it. */
  const plans = new ExpiringMap<SkillInstallPreview>();
  // The promise is kept, not its result, so a repeat that arrives while the dialog is still open
  // waits for the same answer.
  const flights = new ExpiringMap<{ fingerprint: string; work: Promise<unknown> }>();

  // Each preview that goes to the page has to pass through here; applySkillInstall refuses a plan
  // that was returned without it.
  function handOut(preview: SkillInstallPreview): SkillInstallPreview {
    plans.set(preview.planId, preview, Date.parse(preview.expiresAt));
    return preview;
  }

  /** A repeat of a request gets the first answer, also when that was a refusal. */
  function once<Answer>(requestId: string, subject: object, start: () => Promise<Answer>): Promise<Answer> {
    // The subjects are built in this file with a fixed order of keys, so equal subjects give equal
    // strings. An apply and a removal under one id differ in `kind` and conflict.
    const fingerprint = JSON.stringify(subject);
    const known = flights.get(requestId);
    if (known && known.fingerprint !== fingerprint) throw new Error("SKILL_REQUEST_ID_CONFLICT");
    if (known) return known.work as Promise<Answer>;
    // Nothing is awaited between the lookup and the entry below, so two simultaneous requests
    // can't both start and open two dialogs.
    const work = start();
    flights.set(requestId, { fingerprint, work });
    return work;
  }

  // Called inside the work that `once` keeps, so a refusal is remembered under its request id and
  // the user isn't asked again.
  async function requireConfirmation(title: string, lines: string[]): Promise<void> {
    if (!(await dialogs.confirm(title, lines))) throw new Error("SKILL_USER_CANCELLED");
  }

  return {
    async selectSkillInstallSource(kind) {
      if (!isSkillSourceKind(kind)) throw new Error("SKILL_SOURCE_INVALID");
      const path = await dialogs.select(kind);
      // A preview later refers to the pick by `selectionId`; the allowed keys leave the page no
      // way to send a path.
      return path ? registerSkillSelection(host, { kind, path }) : null;
    },

    async previewSkillInstall(request) {
      assertShape(request, ["source", "scope", "replaceSkillId"]);
      // The `?.` covers a request without a source: the lookup then gives undefined and the
      // request is refused as malformed.
      assertShape(request.source, sourceKeys.get(request.source?.kind));
      return handOut(await previewSkillInstall(host, request));
    },

    async getSkillInstallDraft(sessionId) {
      if (!isText(sessionId)) throw new Error("SKILL_SESSION_INVALID");
      const draft = await getSkillInstallDraft(host, sessionId);
      // Without a draft the empty answer is passed on, and no plan is recorded.
      return draft && handOut(draft);
    },

    async applySkillInstall(request) {
      assertShape(request, ["planId", "requestId"]);
      const { planId, requestId } = request;
      // An expired plan and one that was never handed out look alike here and share an error.
      // Conflicts also end the request at this point, before a dialog opens.
      const preview = plans.get(planId);
      if (!preview || preview.conflicts.length > 0) throw new Error("SKILL_PLAN_EXPIRED_OR_CONFLICTED");
      return once(requestId, { kind: "apply", planId }, async () => {
        const { operation, name, description, targetPath, fileCount, totalBytes, warnings } = preview;
        const notices = warnings.map((warning) => installNoticeIn(host.preferences.language, warning));
        // Its own line breaks would pass for what the application says.
        const told = shorten(oneLine(description), 300);
        // All notices share the last entry, which is an empty string when there are no warnings.
        const lines = [name, told, targetPath, t("size", { fileCount, totalBytes }), notices.join("\n")];
        await requireConfirmation(t(operation === "update" ? "update" : "install"), lines);
        return applySkillInstall(host, request, authorizeSkillUiPreview(host, preview));
      });
    },

    async removeSkill(request) {
      assertShape(request, ["skillId", "requestId"]);
      const { skillId, requestId } = request;
      return once(requestId, { kind: "remove", skillId }, async () => {
        const skill = findSkill(host.getSkillRegistry(), skillId);
        // An unknown skill, one managed elsewhere and one without a package folder all leave this
        // falsy and are refused before the user is asked.
        const folder = skill?.management === "managed" && packageFolderOf(skill);
        if (!folder) throw new Error("SKILL_NOT_MANAGED");
        // One that was edited can't be proven to be what was imported.
        const isImported = await readManifest(folder).then(
          ({ sourceKind }) => sourceKind !== "draft",
          () => false,
        );
        // A draft and a manifest that can't be read both lead to the warning about the only copy,
        // so doubt never promises a surviving source.
        await requireConfirmation(t("remove"), [skill.name, t(isImported ? "sourceStays" : "onlyCopy")]);
        return removeSkill(host, request, await authorizeSkillUiRemoval(host, skillId));
      });
    },
  };
}

/**
 * The types say nothing about what a page really sends, so the shape is tested at run time.
 * Allowed keys may be absent, as `replaceSkillId` is for a new skill, but an additional key is
 * refused.
 */
function assertShape(value: unknown, allowedKeys: readonly string[] | undefined): void {
  if (!allowedKeys || !isRecord(value) || !hasExactKeys(value, [], allowedKeys)) {
    throw new Error("SKILL_IPC_ARGUMENT_INVALID");
  }
}
