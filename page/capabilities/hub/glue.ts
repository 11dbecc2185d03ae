/*
 * Builds the hub with its callbacks and dialogs and ties them to the page's state and render pass.
 * A callback changes the shared state, here or in the module it leads to, and the render step
 * hands the current registries back to the hub. Each run of joinHub mounts and joins anew, so it
 * belongs to a single first use.
 */
import type { ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { handleFeedInteraction } from "../../conversation/frame/feed-clicks.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { el } from "../../shell/elements.ts";
import { takeSkillRegistry } from "../../shell/registry-writes.ts";
import { joinRender, render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { currentLanguage } from "../../texts/texts.ts";
import {
  useCapabilityHubExpert,
  useCapabilityHubFeishuDocument,
  useCapabilityHubSkill,
  useCapabilityHubWecomDocument,
} from "../catalog/hand-off.ts";
import { appCatalog, openCapabilityHubPlugin } from "../catalog/open-plugin.ts";
import { CLOUDFLARE_AUTH_PLUGIN_ID } from "../catalog/plugin-presentation.ts";
import { mountCapabilityConnectors } from "../connectors/connectors-tab.ts";
import { startManagement } from "../management/glue.ts";
import { createSkillManagementUi, type SkillManagementUi } from "../skills/install-dialog.ts";
import {
  findSkill,
  removeCapabilityHubSkill,
  toggleCapabilityHubSkill,
  toggleSkillInvocation,
} from "../skills/registry-actions.ts";
import { type CapabilityHub, mountCapabilityHub } from "./hub.ts";
import { mountCapabilityHubShell } from "./hub-shell.ts";
import type { HubCallbacks } from "./hub-state.ts";

const noSkills: readonly SkillRegistryEntry[] = [];

/** Mounts the hub and the dialogs of the skills surface, and joins them to the render pass. */
export function joinHub(experts: () => readonly ExpertCatalogEntry[]): CapabilityHub {
  const installer = createSkillManagementUi(el.skillInstallDialog, corvantaApi, (registry, skillId) => {
    // The registry goes in before the id is selected, so the selection names a skill that the
    // state already holds.
    takeSkillRegistry(registry);
    state.selectedSkillId = skillId;
    render();
    // Has to follow the render, which moves the active mark to the new skill. The list may lack
    // such a row, hence the optional call.
    el.skillManagementDialog.querySelector(".active")?.scrollIntoView({ block: "nearest" });
  });
  // The order follows from the needs: the hub's callbacks take the installer, and the shell
  // reports to the hub.
  const hub = mountCapabilityHub(el.capabilityHub, hubCallbacks(installer));
  const shell = mountCapabilityHubShell(
    { surface: el.skillsSurface, background: el.layout, approvalModal: el.approvalModal },
    hub.setVisible,
  );
  const drawManagement = startManagement(installer);

  joinRender("capabilityHub", () => {
    const skills = state.skillRegistry?.skills ?? noSkills;
    // A hub that isn't showing keeps its old catalog and gets the current one in the first render
    // after it opens.
    if (state.activeSecondarySurface === "skills")
      hub.update({ plugins: appCatalog(), skills, experts: experts(), language: currentLanguage() });
    // Runs even when the surface is closed, since that is how the hub learns that it is hidden.
    // After the update, it can't report a hub visible that still lacks its data.
    shell.sync();
    drawManagement();
  });
  return hub;
}

const hubCallbacks = (installer: SkillManagementUi): HubCallbacks => ({
  mountConnectors: (root) =>
    mountCapabilityConnectors(root, {
      api: corvantaApi,
      onOpenCloudflare: () => openCapabilityHubPlugin(CLOUDFLARE_AUTH_PLUGIN_ID),
      onOpenMeeting: () => openCapabilityHubPlugin("plugin-meeting-assistant"),
      onOpenAgenda: () => openCapabilityHubPlugin("plugin-field-sales"),
      onUseFeishuDocs: useCapabilityHubFeishuDocument,
      onUseWecomDocs: useCapabilityHubWecomDocument,
      onRegistryChange(registry) {
        // Goes into the shared state, so the rest of the page sees the change too.
        state.mcpRegistry = registry;
        render();
      },
    }),
  onSelectExpert: useCapabilityHubExpert,
  onOpenPlugin: openCapabilityHubPlugin,
  onUseSkill: useCapabilityHubSkill,
  onToggleSkill: toggleCapabilityHubSkill,
  onToggleSkillImplicit: toggleSkillInvocation,
  onUpdateSkill(skillId, kind) {
    // Looked up at the click, so the installer gets the current entry; if the skill has gone,
    // nothing runs. The result is returned for the hub to await.
    const skill = findSkill(skillId);
    return skill && installer.update(skill, kind);
  },
  onRemoveSkill: removeCapabilityHubSkill,
  onManageSkills() {
    // Sets the flag alone; the render that follows draws the dialog.
    state.skillManagementOpen = true;
    render();
  },
  onClose() {
    setSecondarySurface("none");
    render();
  },
  onMarkdownInteraction: handleFeedInteraction,
});
