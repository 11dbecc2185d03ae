// The page's preflights, which the features ask before they need an outside service.
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { getComposerCaret, getComposerText, setComposerCaret } from "../../composer/editing/composer-text.ts";
import { joinComposer } from "../../composer/neighbours.ts";
import { setRuntimeError } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { draftChanged, placeLeft, pluginPanelsHidden, threadLeft } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy } from "../../shell/turns/composer-mode.ts";
import { defineTexts } from "../../texts/texts.ts";
import { openCapabilityHubPlugin } from "../catalog/open-plugin.ts";
import {
  createFeishuAccountPreflightController,
  createLlmWikiComposerOnboardingController,
  createMeetingWorkersAiSetupRequester,
} from "./feature-preflights.ts";
import {
  createLlmWikiAnswerPreflightController,
  type KnowledgeAnswerPanel,
  type KnowledgeAnswerPreflight,
} from "./knowledge-answer.ts";
import type { PreflightServices } from "./preflight.ts";

const t = defineTexts({
  importNotChecked: {
    "zh-CN": "暂时无法检查飞书连接，请重试。",
    "en-US": "The Feishu connection can't be checked right now. Try again.",
  },
});

/** What a feature builds its own preflight from. Set when the page loads. */
export let preflightServices: PreflightServices;
export let feishuAccountPreflight: ReturnType<typeof createFeishuAccountPreflightController>;
export let meetingWorkersAiSetup: ReturnType<typeof createMeetingWorkersAiSetupRequester>;
let knowledgeComposerOnboarding: ReturnType<typeof createLlmWikiComposerOnboardingController>;

export function startPreflights(gates: PreflightServices["gates"], reads: PreflightServices["reads"]): void {
  preflightServices = { gates, reads };
  feishuAccountPreflight = createFeishuAccountPreflightController(preflightServices);
  knowledgeComposerOnboarding = createLlmWikiComposerOnboardingController(preflightServices);
  meetingWorkersAiSetup = createMeetingWorkersAiSetupRequester(preflightServices, report);

  for (const signal of [draftChanged, placeLeft, threadLeft, pluginPanelsHidden]) {
    signal.on(() => {
      feishuAccountPreflight.invalidate();
      knowledgeComposerOnboarding.invalidate();
    });
  }
  pluginPanelsHidden.on(() => {
    meetingWorkersAiSetup.invalidate();
    if (gates.getSource() === "cloudflare.publish") gates.cancel();
  });
  joinComposer({
    // A prompt that only joins the queue isn't held.
    skillPreflight: (skillId) => (isComposerBusy() ? undefined : composerPreflights[skillId]?.()),
  });
}

/** For the knowledge panel, which makes one when it is mounted. */
export function createKnowledgeAnswerPreflight(panel: KnowledgeAnswerPanel): KnowledgeAnswerPreflight {
  const preflight = createLlmWikiAnswerPreflightController(preflightServices, panel);
  pluginPanelsHidden.on(() => preflight.invalidate());
  return preflight;
}

export interface FeishuImportPanel {
  isVisible(): boolean;
  focusSource(): void;
  /** Closes the import menu and starts the document task. */
  startImport(): unknown;
  showStatus(text: string): void;
}

export async function requestLlmWikiFeishuImport(panel: FeishuImportPanel): Promise<void> {
  const isActive = () => panel.isVisible() && state.activeSecondarySurface === "skills";
  try {
    if (await feishuAccountPreflight.request("doz-ariz.feishu-import", panel.focusSource, isActive))
      await panel.startImport();
  } catch (error) {
    panel.showStatus(t("importNotChecked"));
    report("Failed to check Feishu import connection", error);
  }
}

const composerPreflights: Partial<Record<string, () => Promise<boolean>>> = {
  "doz-ariz": requestLlmWikiComposerSetup,
  "feishu-doc": requestFeishuComposerAccount,
};

function requestLlmWikiComposerSetup(): Promise<boolean> {
  const fallback = () => openCapabilityHubPlugin(PLUGIN_IDS.llmWiki);
  return knowledgeComposerOnboarding
    .request({ ...heldDraft(), fallback })
    .catch((error) => report("Failed to check Workers AI connection", error));
}

function requestFeishuComposerAccount(): Promise<boolean> {
  const { restore, isActive } = heldDraft();
  return feishuAccountPreflight
    .request("feishu-doc.composer", restore, isActive)
    .catch((error) => report("Failed to check Feishu connection", error));
}

/** The draft as it is now: a gate opened for it holds only while nothing of it changes. */
function heldDraft(): { isActive(): boolean; restore(): void } {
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
    isActive: () =>
      draftParts().every((part, at) => part === held[at]) &&
      state.activeView === "workbench" &&
      state.activeSecondarySurface === "none" &&
      !isComposerBusy(),
    restore: () => setComposerCaret(start, end),
  };
}

function report(lead: string, error: unknown): false {
  setRuntimeError(lead, error);
  render();
  return false;
}
