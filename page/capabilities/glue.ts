/*
 * Joins the skills surface to the page: the expert marker in the composer, the way from the
 * composer into the catalog, and the care for approvals and the conversation's place when the
 * surface changes. The hub is imported when the state first calls for it, so the code here has to
 * work before it exists.
 */
import { canStartExpert, type ExpertCatalogEntry } from "../../shared/skills/expert-catalog.ts";
import { cancelApprovalModalOpen } from "../approvals/modal/modal-opening.ts";
import { joinComposer } from "../composer/neighbours.ts";
import { joinChrome } from "../shell/chrome/neighbours.ts";
import { setActiveView } from "../shell/chrome/views.ts";
import { projectSkillRegistries } from "../shell/registry-writes.ts";
import { joinRender, startAtFirstUse } from "../shell/render.ts";
import { surfaceShown } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { shownExpert } from "../texts/catalog-texts.ts";
import { renderComposerExpert } from "./catalog/composer-expert.ts";
import { rememberComposerPlace, restoreComposerCapabilityReturn } from "./catalog/composer-return.ts";
import { useCapabilityHubExpert } from "./catalog/hand-off.ts";
import { showHubSurface } from "./catalog/open-plugin.ts";
import { socialSourcePluginCatalog } from "./catalog/social-source-entry.ts";
import type { OpenDialog } from "./connectors/tab-state.ts";
import type { CapabilityHub } from "./hub/hub.ts";
import type { HubTab } from "./hub/hub-state.ts";
import { skillInvocation } from "./skills/registry-actions.ts";

/**
 * One shared array, so that calls without a catalog return the same value each time.
 */
const noExperts: readonly ExpertCatalogEntry[] = [];
const experts = () => state.bootstrap?.expertCatalog ?? noExperts;

/**
 * Undefined until the first use has loaded it, hence the optional calls.
 */
let hub: CapabilityHub | undefined;

/** Leaves a panel for a connector's dialog. The hub lies under every panel, so it has been loaded. */
export function openConnectorDialog(dialog: OpenDialog): void {
  hub?.setTab("connectors");
  showHubSurface();
  hub?.openConnector(dialog);
}

/** The skills surface with its hub and dialogs: joins the page once, when it loads. */
export function startCapabilities(): void {
  let firstTab: HubTab | undefined;
  // Either dialog can open without the surface, so all three flags count as a first use.
  startAtFirstUse(
    () => state.activeSecondarySurface === "skills" || state.skillDetailOpen || state.skillManagementOpen,
    async () => {
      hub = (await import("./hub/glue.ts")).joinHub(experts);
      if (firstTab) hub.setTab(firstTab);
    },
  );
  joinRender("composerExpert", renderComposerExpert);
  projectSkillRegistries(skillInvocation.project);
  surfaceShown.on(({ surface, previous }) => {
    // The hub steps aside for an approval that arrives, but not for one that the user is leaving.
    if (surface === "skills" && previous !== "skills") {
      cancelApprovalModalOpen();
      state.approvalModalOpen = false;
    }
    // A change to another surface keeps the remembered place, as the user isn't back in the
    // conversation yet.
    if (previous === "skills" && surface === "none") restoreComposerCapabilityReturn();
  });
  joinChrome({ socialSourcePluginCatalog });
  joinComposer({
    experts: () => experts().map((expert) => ({ ...shownExpert(expert), canStart: canStartExpert(expert) })),
    useCapabilityHubExpert,
    openComposerCapabilityCatalog(tab) {
      // Must come before the view and the surface change, while the conversation is still as the
      // user left it.
      rememberComposerPlace();
      setActiveView("workbench");
      // Serves a hub that is still to load; the next line serves one that is there.
      firstTab = tab;
      hub?.setTab(tab);
      showHubSurface();
    },
  });
}
