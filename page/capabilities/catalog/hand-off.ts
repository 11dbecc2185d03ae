// Handing an expert or a skill from the hub to the composer.
import { canStartExpert, expertSelectionOf } from "../../../shared/skills/expert-catalog.ts";
import { addToComposerText, getComposerText, setComposerCaret } from "../../composer/editing/composer-text.ts";
import { bindComposerSkill, findConversationSkill } from "../../composer/skills/active-skill.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { setActiveView } from "../../shell/chrome/views.ts";
import { generations } from "../../shell/guards.ts";
import { showToast } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The keys are the skill ids themselves, so useDocumentSkill can pass its skillId straight to t.
 */
const t = defineTexts({
  "feishu-doc": { "zh-CN": "请先在技能页启用飞书文档。", "en-US": "Enable Feishu documents in Skills first." },
  "wecom-doc": { "zh-CN": "请先在技能页启用企业微信。", "en-US": "Enable WeCom in Skills first." },
});

export function useCapabilityHubExpert(expertId: string, prompt?: string): void {
  const expert = state.bootstrap?.expertCatalog?.find(({ id }) => id === expertId);
  // An expert that is unknown, has no profile digest or can't be started is ignored without a
  // notice, and the draft and the current view stay as they are.
  if (!expert?.profileDigest || !canStartExpert(expert)) return;
  generations.composerDraftRevision++;
  state.activeComposerExpert = expertSelectionOf(expert);
  // The prompt is added only if the draft doesn't contain it yet, so picking the same starter
  // prompt twice leaves one copy. Any text already in the draft is kept.
  if (prompt && !getComposerText().includes(prompt)) addToComposerText(prompt);
  showComposer();
}

export function useCapabilityHubSkill(skillId: string): void {
  bindComposerSkill(skillId);
  showComposer();
}

export const useCapabilityHubFeishuDocument = (prompt?: string): void => useDocumentSkill("feishu-doc", prompt);

export const useCapabilityHubWecomDocument = (prompt?: string): void => useDocumentSkill("wecom-doc", prompt);

function useDocumentSkill(skillId: "feishu-doc" | "wecom-doc", prompt: string | undefined): void {
  // This check comes before any change: without the skill the user gets the warning, and the draft
  // and the view are left untouched.
  if (!findConversationSkill(skillId)) {
    showToast(t(skillId), "warning");
    return;
  }
  // Unlike useCapabilityHubExpert, this doesn't look for the prompt in the draft first, so a
  // repeated call adds it again.
  if (prompt) addToComposerText(prompt);
  useCapabilityHubSkill(skillId);
}

/** Adds a text to the draft and shows the composer. */
export function handToComposer(text: string, skillId?: string): void {
  addToComposerText(text);
  if (skillId) bindComposerSkill(skillId);
  showComposer();
}

/**
 * The shared last step of every hand-off. Callers finish their changes to the draft and the
 * selection first, so that the one render here shows them all.
 */
function showComposer(): void {
  setActiveView("workbench");
  setSecondarySurface("none");
  render();
  // Comes last, so that the length includes the text just added and the caret lands behind it,
  // ready for typing.
  setComposerCaret(getComposerText().length);
}
