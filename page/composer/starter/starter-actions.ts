// What a card does to the page: it writes a prompt, opens an app, or routes the draft to the image creator.
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { findSkillByInvocationToken } from "../../../shared/skills/skill-lookup.ts";
import { openCapabilityHubPlugin, openChinaChannelPanel } from "../../capabilities/catalog/open-plugin.ts";
import { SOCIAL_SOURCE_PLUGIN_IDS } from "../../capabilities/catalog/social-source-entry.ts";
import { setRuntimeError, showToast } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy } from "../../shell/turns/composer-mode.ts";
import { removeComposerAttachment } from "../attachments/attachment-list.ts";
import { getComposerText, setComposerText } from "../editing/composer-text.ts";
import { closeComposerMentions } from "../mentions/mention-state.ts";
import { neighbours } from "../neighbours.ts";
import { conversationSkills } from "../skills/active-skill.ts";
import type { StarterPlugin, ThreadStarterAction } from "./catalog/records.ts";
import { bindStarterSkill, canWriteDraft, writeStarterDraft } from "./starter-draft.ts";
import { t } from "./texts.ts";

const appIds: Record<StarterPlugin, string> = {
  meeting: PLUGIN_IDS.meetingAssistant,
  agenda: PLUGIN_IDS.fieldSales,
  xhs: PLUGIN_IDS.xhsCorvanta,
};

/** Returns false if the action was refused, which changes nothing. */
export function applyThreadStarterAction(action: ThreadStarterAction): boolean {
  if (!canWriteDraft()) return false;
  if (action.kind === "plugin") {
    openThreadStarterPlugin(action.plugin);
    return true;
  }
  const token = action.kind === "prompt" && action.skillToken;
  const skill = token ? findSkillByInvocationToken(conversationSkills(), token) : null;
  if (token && !skill) {
    showToast(t("skillUnavailable"));
    return false;
  }
  bindStarterSkill(skill?.id ?? null);
  writeStarterDraft(action.prompt);
  if (action.kind === "poster") state.threadStarterPosterSessionId = state.session?.id ?? null;
  return true;
}

export function openThreadStarterPlugin(plugin: StarterPlugin): void {
  const pluginId = appIds[plugin];
  if (!isEnabled(pluginId)) showToast(t("appUnavailable"));
  else if (SOCIAL_SOURCE_PLUGIN_IDS.has(pluginId)) void openChinaChannelPanel();
  else void openCapabilityHubPlugin(pluginId);
}

/** The route holds only for the thread that armed it, and while no skill claims the draft for the chat. */
export function syncThreadStarterPosterRoute(): void {
  const isClaimed = state.activeComposerSkillId !== null;
  if (isClaimed || state.threadStarterPosterSessionId !== state.session?.id) state.threadStarterPosterSessionId = null;
}

/** Returns true if the draft is meant for the image creator, whether or not that took it. */
export function submitThreadStarterPoster(clearSelection: () => void): boolean {
  syncThreadStarterPosterRoute();
  if (state.threadStarterPosterSessionId === null) return false;
  if (isComposerBusy()) return true;
  if (isEnabled(PLUGIN_IDS.promptCorvanta)) void handToCreator(clearSelection);
  else showToast(t("creatorDisabled"));
  return true;
}

/** The posters of the cards are upright. */
const POSTER_RATIO = "3:4";

let isHandingOver = false;

async function handToCreator(clearSelection: () => void): Promise<void> {
  // The creator loads when it is first opened, and a second Enter must not make a second task.
  if (isHandingOver) return;
  isHandingOver = true;
  const prompt = getComposerText();
  const pictures = state.composerAttachments.filter(({ kind }) => kind === "image");
  try {
    const draft = { prompt, aspectRatio: POSTER_RATIO, pictures } as const;
    if (!(await neighbours.openPromptCorvantaDraftPrompt(draft))) return;
  } catch (error) {
    setRuntimeError("Failed to open the panel", error);
    return render();
  } finally {
    isHandingOver = false;
  }
  state.threadStarterPosterSessionId = null;
  // What the user has typed since stays with them.
  if (getComposerText() === prompt) {
    state.activeComposerExpert = null;
    clearSelection();
    setComposerText("");
    for (const { id } of pictures) removeComposerAttachment(id);
    closeComposerMentions();
  }
  void openCapabilityHubPlugin(PLUGIN_IDS.promptCorvanta);
}

const isEnabled = (pluginId: string): boolean =>
  state.pluginRegistry?.plugins.some(({ id, status }) => id === pluginId && status === "enabled") ?? false;
