// The page's preflights, which the features ask before they need an outside service.
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { getComposerCaret, getComposerText, setComposerCaret } from "../../composer/editing/composer-text.ts";
import { joinComposer } from "../../composer/neighbours.ts";
import { setRuntimeError } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { draftChanged, placeLeft, pluginPanelsHidden, threadLeft } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy } from "../../shell/turns/composer-mode.ts";
import { openCapabilityHubPlugin } from "../catalog/open-plugin.ts";
import {
  createFeishuAccountPreflightController,
  createLlmWikiComposerOnboardingController,
} from "./feature-preflights.ts";
import type { PreflightServices } from "./preflight.ts";

/** What a feature builds its own preflight from. Set when the page loads. */
export let preflightServices: PreflightServices;
/**
 * Unset until `startPreflights` has run. Importers see the later value through the live binding,
 * so they must read it when they use it and not copy it while modules load.
 */
export let feishuAccountPreflight: ReturnType<typeof createFeishuAccountPreflightController>;
let knowledgeComposerOnboarding: ReturnType<typeof createLlmWikiComposerOnboardingController>;

/**
 * Builds the controllers before it connects signals and composer, whose callbacks use them. Call
 * it once: a second call would add the signal handlers again.
 */
export function startPreflights(gates: PreflightServices["gates"], reads: PreflightServices["reads"]): void {
  preflightServices = { gates, reads };
  feishuAccountPreflight = createFeishuAccountPreflightController(preflightServices);
  knowledgeComposerOnboarding = createLlmWikiComposerOnboardingController(preflightServices);

  for (const signal of [draftChanged, placeLeft, threadLeft, pluginPanelsHidden]) {
    signal.on(() => {
      feishuAccountPreflight.invalidate();
      knowledgeComposerOnboarding.invalidate();
    });
  }
  // What was to be published is out of sight then.
  for (const signal of [placeLeft, threadLeft, pluginPanelsHidden]) {
    // Changing the draft is left out here, as a publishing gate doesn't depend on it. The gate is
    // recognized by the end of its source, and without an open gate `getSource()` is null and
    // nothing is cancelled.
    signal.on(() => {
      if (gates.getSource()?.endsWith(".publish")) gates.cancel();
    });
  }
  // A skill without an entry in the table gives undefined, just like a busy composer, so there is
  // no promise to wait for.
  joinComposer({
    // A prompt that only joins the queue isn't held.
    skillPreflight: (skillId) => (isComposerBusy() ? undefined : composerPreflights[skillId]?.()),
  });
}

/**
 * Keyed by skill id. `Partial` makes a lookup possibly undefined, which forces the `?.` at the
 * call.
 */
const composerPreflights: Partial<Record<string, () => Promise<boolean>>> = {
  "doz-ariz": requestLlmWikiComposerSetup,
  "feishu-doc": requestFeishuComposerAccount,
};

/**
 * The draft is captured at the moment of the request. The fallback opens the plugin's page, and
 * the preflight runs it only while that draft is unchanged.
 */
function requestLlmWikiComposerSetup(): Promise<boolean> {
  const fallback = () => openCapabilityHubPlugin(PLUGIN_IDS.llmWiki);
  return knowledgeComposerOnboarding
    .request({ ...heldDraft(), fallback })
    .catch((error) => report("Failed to check Workers AI connection", error));
}

/**
 * This gate is a hard one and has no fallback, so only `restore` and `isActive` are handed on.
 */
function requestFeishuComposerAccount(): Promise<boolean> {
  const { restore, isActive } = heldDraft();
  return feishuAccountPreflight
    .request("feishu-doc.composer", restore, isActive)
    .catch((error) => report("Failed to check Feishu connection", error));
}

/** The draft as it is now: a gate opened for it holds only while nothing of it changes. */
function heldDraft(): { isActive(): boolean; restore(): void } {
  // A function, so that the same list can be built again later and compared place by place. Parts
  // are compared by identity: a new attachments array counts as a change even with equal contents.
  const draftParts = () => [
    state.session?.id,
    getComposerText(),
    state.activeComposerSkillId,
    state.activeComposerExpert,
    state.composerAttachments,
  ];
  const held = draftParts();
  const { start, end } = getComposerCaret();
  return {
    // Besides the draft, the place must still fit: the workbench in view, no secondary surface
    // open and no turn that keeps the composer busy.
    isActive: () =>
      draftParts().every((part, at) => part === held[at]) &&
      state.activeView === "workbench" &&
      state.activeSecondarySurface === "none" &&
      !isComposerBusy(),
    // Only the caret is put back. The text needs no restoring, because a changed text would have
    // ended the hold.
    restore: () => setComposerCaret(start, end),
  };
}

/**
 * The literal `false` becomes the result of the failed request, which tells the composer not to go
 * on.
 */
function report(lead: string, error: unknown): false {
  setRuntimeError(lead, error);
  render();
  return false;
}
