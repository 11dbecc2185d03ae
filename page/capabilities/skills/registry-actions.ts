// What the user changes in the registries of skills and plugins.

import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { bindComposerSkill, registeredSkills } from "../../composer/skills/active-skill.ts";
import { clearRuntimeError, setRuntimeError, showToast } from "../../shell/notices.ts";
import { takeSkillRegistry, writePlugins, writeSkills } from "../../shell/registry-writes.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { refreshAfterChange } from "../../shell/threads/bootstrap-refresh.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { skillFailureReason } from "./failure-reason.ts";
import { isUserCancellation } from "./install-dialog.ts";
import { createSkillInvocationController, invocationMode } from "./invocation-modes.ts";

const t = defineTexts({
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  notRemoved: { "zh-CN": "技能未卸载", "en-US": "The skill was not uninstalled" },
  notRemovedReason: { "zh-CN": "技能未卸载。", "en-US": "The skill was not uninstalled." },
});

export const findSkill = (skillId: string | null): SkillRegistryEntry | undefined =>
  registeredSkills().find(({ id }) => id === skillId);

/**
 * Ties the controller to the window's state. It reads the registry from there and puts each new
 * version back, so the rest of the page sees a choice before it is saved.
 */
export const skillInvocation = createSkillInvocationController({
  // Until a registry has arrived, an empty one is read. A choice then finds no skill and changes
  // nothing.
  read: () => state.skillRegistry ?? { skills: [], lastUpdatedAt: "" },
  // The state carries the unsaved modes, and by the write's turn also what earlier writes changed.
  save: () => writeSkills((skills) => skills),
  update(registry) {
    state.skillRegistry = registry;
    render();
  },
  failed(error) {
    reportFailure("Failed to update skills library", error);
    render();
  },
});

export async function toggleSkillInvocation(skillId: string): Promise<void> {
  const skill = findSkill(skillId);
  // The mode comes from the state, which already holds unsaved choices, so two quick presses go
  // there and back again.
  if (skill) await skillInvocation.setMode(skillId, invocationMode(skill) === "implicit" ? "explicit" : "implicit");
}

/** The hub's switch leaves a draft alone, and tells of a failure itself. */
export async function toggleCapabilityHubSkill(skillId: string): Promise<void> {
  const status = findSkill(skillId)?.status;
  // Any other status, and an unknown id, ends here; switched would turn a draft into "disabled".
  if (status !== "enabled" && status !== "disabled") return;
  await writeSkills(switched(skillId));
  render();
}

/** The skill dialog's switch also disables a draft. */
export function persistSkillSwitch(skillId: string): Promise<void> {
  return saveRegistry(
    () => writeSkills(switched(skillId)),
    "Skills library updated.",
    "Failed to update skills library",
  );
}

export async function togglePluginStatus(pluginId: string): Promise<void> {
  const plugin = state.pluginRegistry?.plugins.find(({ id }) => id === pluginId);
  // Stopped here because switched would turn "coming_soon" into "disabled".
  if (!plugin || plugin.status === "coming_soon") return;
  await saveRegistry(
    () => writePlugins(switched(pluginId)),
    "Plugin registry updated.",
    "Failed to update plugin registry",
  );
}

/**
 * Returns a function, not a finished list, so the status is flipped in the entries that the writer
 * passes in and not in those seen at the click. "disabled" becomes "enabled" and every other
 * status becomes "disabled"; an id that matches nothing leaves all entries as they are.
 */
function switched(id: string) {
  return <Entry extends { id: string; status: string }>(entries: Entry[]): Entry[] =>
    entries.map((entry) =>
      entry.id === id ? { ...entry, status: entry.status === "disabled" ? "enabled" : "disabled" } : entry,
    );
}

/**
 * Shared by the switches that report through the settings status. The success text is set and the
 * old error cleared only after the write has resolved. The catch covers the refresh too, so this
 * never rejects for either, and the page is redrawn in both cases.
 */
async function saveRegistry(write: () => Promise<unknown>, saved: string, failed: string): Promise<void> {
  try {
    await write();
    state.settingsSaveStatus = saved;
    clearRuntimeError();
    await refreshAfterChange();
  } catch (error) {
    reportFailure(failed, error);
  }
  render();
}

/** The host asks the user first. Never rejects. */
export async function removeCapabilityHubSkill(skillId: string): Promise<void> {
  // Unknown and fixed skills are left alone without a message.
  if (!findSkill(skillId)?.removable) return;
  try {
    const receipt = await corvantaApi.removeSkill({ skillId, requestId: crypto.randomUUID() });
    // The host can also refuse by answering with another status. Throwing sends that down the same
    // path as a rejected call.
    if (receipt.status !== "removed") throw new Error(receipt.error ?? t("notRemovedReason"));
    takeSkillRegistry(receipt.snapshot);
    // The composer and the detail view each hold a skill id of their own. Both are released here,
    // or they would go on pointing at an entry that is gone.
    if (state.activeComposerSkillId === skillId) bindComposerSkill(null);
    if (state.selectedSkillId === skillId) Object.assign(state, { selectedSkillId: null, skillDetailOpen: false });
  } catch (error) {
    // Declining the host's question is the user's own choice, so it gets a plain toast and no
    // error notice.
    if (isUserCancellation(error)) showToast(t("cancelled"));
    else reportFailure(t("notRemoved"), error);
  }
  render();
}

/** The skills surface covers the window's error notice, so the failure is also said above it. */
export function reportFailure(lead: string, error: unknown): void {
  setRuntimeError(lead, error);
  // The lead is passed to the notice as it is and translated for the toast, where the explained
  // refusal follows it.
  showToast(`${translated(lead)}: ${skillFailureReason(error)}`, "danger");
}
