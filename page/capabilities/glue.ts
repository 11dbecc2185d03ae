import { canStartExpert, type ExpertCatalogEntry } from "../../shared/skills/expert-catalog.ts";
import type { SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import { joinComposer } from "../composer/neighbours.ts";
import { handleFeedInteraction } from "../conversation/frame/feed-clicks.ts";
import { joinChrome } from "../shell/chrome/neighbours.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { setActiveView } from "../shell/chrome/views.ts";
import { el } from "../shell/elements.ts";
import { projectSkillRegistries, takeSkillRegistry } from "../shell/registry-writes.ts";
import { joinRender, render } from "../shell/render.ts";
import { surfaceShown } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { shownExpert } from "../texts/catalog-texts.ts";
import { currentLanguage } from "../texts/texts.ts";
import { renderComposerExpert } from "./catalog/composer-expert.ts";
import { rememberComposerPlace, restoreComposerCapabilityReturn } from "./catalog/composer-return.ts";
import {
  useCapabilityHubExpert,
  useCapabilityHubFeishuDocument,
  useCapabilityHubSkill,
  useCapabilityHubWecomDocument,
} from "./catalog/hand-off.ts";
import { appCatalog, appComesLater, openCapabilityHubPlugin, showHubSurface } from "./catalog/open-plugin.ts";
import { CLOUDFLARE_AUTH_PLUGIN_ID } from "./catalog/plugin-presentation.ts";
import { socialSourcePluginCatalog } from "./catalog/social-source-entry.ts";
import { mountCapabilityConnectors } from "./connectors/connectors-tab.ts";
import { mountCapabilityHub } from "./hub/hub.ts";
import { mountCapabilityHubShell } from "./hub/hub-shell.ts";
import type { HubCallbacks } from "./hub/hub-state.ts";
import { startManagement } from "./management/glue.ts";
import { createSkillManagementUi, type SkillManagementUi } from "./skills/install-dialog.ts";
import {
  findSkill,
  removeCapabilityHubSkill,
  skillInvocation,
  toggleCapabilityHubSkill,
  toggleSkillInvocation,
} from "./skills/registry-actions.ts";

const noSkills: readonly SkillRegistryEntry[] = [];
const noExperts: readonly ExpertCatalogEntry[] = [];
const experts = () => state.bootstrap?.expertCatalog ?? noExperts;

/** The skills surface with its hub and dialogs: joins the page once, when it loads. */
export function startCapabilities(): void {
  const installer = createSkillManagementUi(el.skillInstallDialog, corvantaApi, (registry, skillId) => {
    takeSkillRegistry(registry);
    state.selectedSkillId = skillId;
    render();
    el.skillManagementDialog.querySelector(".active")?.scrollIntoView({ block: "nearest" });
  });
  const hub = mountCapabilityHub(el.capabilityHub, hubCallbacks(installer));
  const shell = mountCapabilityHubShell(
    { surface: el.skillsSurface, background: el.layout, approvalModal: el.approvalModal },
    hub.setVisible,
  );
  const drawManagement = startManagement(installer);

  function renderSecondaryCatalogs(): void {
    const skills = state.skillRegistry?.skills ?? noSkills;
    if (state.activeSecondarySurface === "skills")
      hub.update({ plugins: appCatalog(), skills, experts: experts(), language: currentLanguage() });
    shell.sync();
    drawManagement();
  }

  joinRender("composerExpert", renderComposerExpert);
  joinRender("capabilityHub", renderSecondaryCatalogs);
  projectSkillRegistries(skillInvocation.project);
  surfaceShown.on(({ surface, previous }) => {
    // The hub steps aside for an approval that arrives, but not for one that the user is leaving.
    if (surface === "skills" && previous !== "skills") state.approvalModalOpen = false;
    if (previous === "skills" && surface === "none") restoreComposerCapabilityReturn();
  });
  joinChrome({ socialSourcePluginCatalog });
  joinComposer({
    experts: () => experts().map((expert) => ({ ...shownExpert(expert), canStart: canStartExpert(expert) })),
    useCapabilityHubExpert,
    openComposerCapabilityCatalog(tab) {
      rememberComposerPlace();
      setActiveView("workbench");
      hub.setTab(tab);
      showHubSurface();
    },
  });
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
        state.mcpRegistry = registry;
        render();
      },
    }),
  onSelectExpert: useCapabilityHubExpert,
  appComesLater,
  onOpenPlugin: openCapabilityHubPlugin,
  onUseSkill: useCapabilityHubSkill,
  onToggleSkill: toggleCapabilityHubSkill,
  onToggleSkillImplicit: toggleSkillInvocation,
  onUpdateSkill(skillId, kind) {
    const skill = findSkill(skillId);
    return skill && installer.update(skill, kind);
  },
  onRemoveSkill: removeCapabilityHubSkill,
  onManageSkills() {
    state.skillManagementOpen = true;
    render();
  },
  onClose() {
    setSecondarySurface("none");
    render();
  },
  onMarkdownInteraction: handleFeedInteraction,
});
