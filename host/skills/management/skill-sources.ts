// What the user picks and confirms in the skill screens: both are kept in memory only, and not for long. The agent's draft
// stays as long as its thread, and gets a new plan whenever the user looks at it.
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { z } from "zod";
import { isText } from "../../../shared/rules.ts";
import {
  canonicalSkillFrozenInstall,
  freezeSkillPreview,
  type SkillApplyRequest,
  type SkillInstallPreview,
  SkillInstallScope,
  type SkillPreviewRequest,
  type SkillRemoveRequest,
  type SkillSelection,
  type SkillSourceKind,
} from "../../../shared/skills/skill-install.ts";
import type { SkillInstallReceipt, SkillRemoveReceipt } from "../../../shared/skills/skill-receipts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { readInstalledManifest } from "../library/manifest.ts";
import type { SkillPackageSource } from "../packages/read-package.ts";
import { workspaceOfSession } from "../registry/held-registry.ts";
import { findSkill, packageFolderOf } from "../registry/skill-entries.ts";
import { skillTarget } from "../registry/skill-roots.ts";
import type { SkillInstallAuthority, SkillRemovalAuthority } from "./service-options.ts";

/**
 * The name is both the schema and the type inferred from it. A draft carries its own markdown, so
 * unlike a selection it needs no lookup.
 */
export const SkillDraft = z.object({
  source: z.object({ kind: z.literal("draft"), markdown: z.string() }),
  scope: SkillInstallScope,
  replaceSkillId: z.string().optional(),
});
export type SkillDraft = z.infer<typeof SkillDraft>;

export const isSkillSourceKind = (kind: unknown): kind is SkillSourceKind => kind === "directory" || kind === "zip";

/**
 * Keeps the full path in the host and gives out only a random id and the last part of the path:
 * "/tmp/report.zip" gets the label "report.zip". sourceOf turns the id back into the path.
 */
export function registerSkillSelection(
  host: CorvantaBackendHost,
  { kind, path }: { kind: SkillSourceKind; path: string },
): SkillSelection {
  if (!isSkillSourceKind(kind)) throw new Error("SKILL_SELECTION_INVALID");
  const selectionId = randomUUID();
  host.skillSelections.set(selectionId, { kind, path });
  return { selectionId, label: basename(path) };
}

/**
 * An undefined workspacePath also falls back to the host's current workspace, as default
 * parameters do.
 */
export async function previewSkillInstall(
  host: CorvantaBackendHost,
  request: SkillPreviewRequest,
  workspacePath = host.skillRegistryWorkspace,
): Promise<SkillInstallPreview> {
  // The optional chaining lets a null request fail with this code instead of a TypeError, and
  // makes the plain property reads below possible.
  if (!SkillInstallScope.safeParse(request?.scope).success) throw new Error("SKILL_REQUEST_INVALID");
  const source = sourceOf(host, request.source);
  const target = skillTarget(host, request.scope, workspacePath);
  return host.skillManagement.prepare(source, target, request.replaceSkillId);
}

/**
 * Lets through a draft's text or the id of a registered selection. A request that names a path
 * itself, such as kind "zip" with a path, gets SKILL_SOURCE_INVALID.
 */
function sourceOf(host: CorvantaBackendHost, source: SkillPreviewRequest["source"]): SkillPackageSource {
  if (source?.kind === "draft" && isText(source.markdown)) return source;
  if (source?.kind !== "selection") throw new Error("SKILL_SOURCE_INVALID");
  // The selection stays in the map, so the same one can be previewed again. An id that was never
  // registered gets the same error as one that is gone.
  const selected = host.skillSelections.get(source.selectionId);
  if (!selected) throw new Error("SKILL_SELECTION_EXPIRED");
  return selected;
}

export async function getSkillInstallDraft(
  host: CorvantaBackendHost,
  sessionId: string,
): Promise<SkillInstallPreview | null> {
  const draft = host.skillDraftBySession.get(sessionId);
  // Uses the workspace of the session that owns the draft, which needn't be the one that the host
  // has open.
  return draft ? previewSkillInstall(host, draft, workspaceOfSession(host, sessionId)) : null;
}

/** To be called once the user has confirmed the preview. */
export function authorizeSkillUiPreview(
  host: CorvantaBackendHost,
  preview: SkillInstallPreview,
): SkillInstallAuthority {
  // The host keeps the canonical text under the id, while the authority carries the id and the
  // frozen plan.
  const confirmationId = storeConfirmation(host, canonicalSkillFrozenInstall(preview));
  return { kind: "ui-confirmation", confirmationId, previews: [freezeSkillPreview(preview)] };
}

export async function applySkillInstall(
  host: CorvantaBackendHost,
  { planId, requestId }: SkillApplyRequest,
  authority: SkillInstallAuthority,
): Promise<SkillInstallReceipt> {
  try {
    // The await matters: without it, the finally block would delete the confirmation while the
    // install is still running.
    return await host.skillManagement.apply(planId, requestId, authority);
  } finally {
    // A confirmation is good for one attempt, even a failed one. A task approval has no entry in
    // this map.
    if (authority.kind === "ui-confirmation") host.skillUiConfirmations.delete(authority.confirmationId);
  }
}

/** To be called once the user has confirmed the removal. */
export async function authorizeSkillUiRemoval(
  host: CorvantaBackendHost,
  skillId: string,
): Promise<SkillRemovalAuthority> {
  const skill = findSkill(host.skillRegistry, skillId);
  const targetPath = skill?.management === "managed" && packageFolderOf(skill);
  if (!targetPath) throw new Error("SKILL_NOT_MANAGED");
  // Binds the confirmation to the content installed now. removeOnce compares this digest and path
  // with what it finds in a fresh registry.
  const { digest } = (await readInstalledManifest(targetPath)).identity;
  const removal = { skillId, targetPath, digest };
  return { kind: "ui-removal", confirmationId: storeConfirmation(host, frozenRemoval(removal)), ...removal };
}

export async function removeSkill(
  host: CorvantaBackendHost,
  { skillId, requestId }: SkillRemoveRequest,
  authority: SkillRemovalAuthority,
): Promise<SkillRemoveReceipt> {
  try {
    const receipt = await host.skillManagement.remove(skillId, requestId, authority);
    // Only a completed removal revokes authorizations; after a failure the package may still be in
    // use.
    if (receipt.status === "removed") await host.revokeExpertSkillAuthorizations(receipt.targetPath);
    return receipt;
  } finally {
    host.skillUiConfirmations.delete(authority.confirmationId);
  }
}

/**
 * Picks the three fields in a fixed order, since JSON.stringify follows the order of insertion.
 * Equal removals thus give equal text, even when a whole authority with its kind and
 * confirmationId is passed in.
 */
export function frozenRemoval({ skillId, targetPath, digest }: Omit<SkillRemovalAuthority, "kind" | "confirmationId">) {
  return JSON.stringify({ skillId, targetPath, digest });
}

/**
 * Installs and removals share this map; applySkillInstall and removeSkill delete the entries once
 * they are used.
 */
function storeConfirmation(host: CorvantaBackendHost, frozenText: string): string {
  const confirmationId = randomUUID();
  host.skillUiConfirmations.set(confirmationId, frozenText);
  return confirmationId;
}
