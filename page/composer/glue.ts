/*
 * Wires the composer to the page: it attaches the listeners, builds the add menu and the skill
 * shortcuts, and joins three named parts to the shared render. Handlers change the shared state
 * and then call render, which draws the joined parts from that state. Since startComposer adds
 * listeners without removing them, a second call would make each click act twice.
 */
import { bindModalDismiss } from "../controls/floating/modal.ts";
import { el } from "../shell/elements.ts";
import { joinRender, render } from "../shell/render.ts";
import { state } from "../shell/state.ts";
import { keepDrafts } from "../shell/threads/drafts.ts";
import { isComposerBusy } from "../shell/turns/composer-mode.ts";
import { renderSubmissionQueueCard } from "../shell/turns/queue/queue-card.ts";
import { shownSkill } from "../texts/catalog-texts.ts";
import { defineTexts } from "../texts/texts.ts";
import { createComposerAddMenu } from "./add-menu/add-menu.ts";
import { handlePickComposerAttachments, renderComposerAttachments } from "./attachments/attachment-list.ts";
import { listenToComposerInput } from "./editing/composer-input.ts";
import { getComposerText, renderComposerSkillChip, setComposerCaret } from "./editing/composer-text.ts";
import { listenToPasteAndDrop } from "./editing/paste-and-drop.ts";
import { listenToMentions, renderComposerMentionPanel } from "./mentions/mentions.ts";
import { neighbours } from "./neighbours.ts";
import { handleResumeButtonClick, handleSendButtonClick, syncComposerSendButtonState } from "./send-button.ts";
import { bindComposerSkill, conversationSkills, findConversationSkill } from "./skills/active-skill.ts";
import { createComposerSkillShortcuts } from "./skills/skill-shortcuts.ts";
import { renderWelcomeProjectPicker } from "./welcome/project-picker.ts";
import { renderThreadZone, renderWelcomeSurface } from "./welcome/welcome-surface.ts";
import { renderThreadWorkspaceOptions, setWorkspaceChooserOpen } from "./welcome/workspace-chooser.ts";

const t = defineTexts({
  prompt: { "zh-CN": "输入提示", "en-US": "Prompt" },
  placeholder: {
    "zh-CN": "今天想做些什么？@ 引用文件，/ 调用技能与命令",
    "en-US": "What can I help you with today? @ reference conversation files, / invoke skills and commands",
  },
  add: { "zh-CN": "添加文件、专家或技能", "en-US": "Add files, an expert or a skill" },
});

/** The composer with all that hangs on it, and the welcome surface: joins the page once, when it loads. */
export function startComposer(): void {
  // The composer's content is made of nodes, not a form field's value, so its role and its many
  // lines are told to assistive technology here.
  el.composer.role = "textbox";
  el.composer.ariaMultiLine = "true";
  listenToComposerInput();
  listenToPasteAndDrop();
  listenToMentions();
  el.sendButton.addEventListener("click", handleSendButtonClick);
  el.resumeButton.addEventListener("click", handleResumeButtonClick);
  // The second click of a double click presses nothing, and would leave the cursor on the button.
  for (const button of [el.sendButton, el.resumeButton]) {
    button.addEventListener("mousedown", (event) => event.preventDefault());
  }
  el.composerCard.addEventListener("mousedown", focusFromCardEdge);
  bindModalDismiss(el.threadWorkspaceModal, () => setWorkspaceChooserOpen(false));
  createComposerAddMenu({
    trigger: el.composerAttachButton,
    // The menu gets functions instead of lists, so each call reads the experts and skills of that
    // moment.
    getExperts: () => neighbours.experts(),
    getSkills: () => conversationSkills().map(shownSkill),
    onSelect: handlePickComposerAttachments,
    // The neighbour may not offer this function, and then the choice does nothing.
    onSelectExpert: (expertId, prompt) => neighbours.useCapabilityHubExpert?.(expertId, prompt),
    onSelectSkill: chooseComposerSkill,
    onOpenCatalog: (tab) => neighbours.openComposerCapabilityCatalog(tab),
  });
  // Built once and kept, because each render of the composer passes it new skills through update.
  const shortcuts = createComposerSkillShortcuts({
    root: el.composerSkillBar,
    // While the composer is busy the left side is true, so the skill is not bound.
    onSelect: ({ id }) => isComposerBusy() || chooseComposerSkill(id),
  });

  joinRender("welcomeSurface", () => {
    renderThreadZone();
    renderWelcomeSurface();
  });
  joinRender("composer", () => {
    drawLabels();
    renderWelcomeProjectPicker();
    renderThreadWorkspaceOptions();
    renderSubmissionQueueCard();
    renderComposerSkillChip();
    renderComposerAttachments();
    renderComposerMentionPanel();
    const skills = conversationSkills().map(shownSkill);
    // The bar needs a session and at least one skill, and gives way while the thread starter is
    // visible.
    el.composerSkillBar.hidden = !state.session || skills.length === 0 || neighbours.threadStarterIsVisible();
    shortcuts.update({ skills, activeSkillId: state.activeComposerSkillId, disabled: isComposerBusy() });
  });
  joinRender("sendButton", syncComposerSendButtonState);
  keepDrafts();
}

/** Makes a skill the draft's, if it still can be chosen. */
export function chooseComposerSkill(skillId: string): void {
  // An id can come from a list drawn earlier, and the skill may have gone since. The draft and its
  // caret then stay as they were.
  if (!findConversationSkill(skillId)) return;
  bindComposerSkill(skillId);
  // The chip is drawn before the caret is set, because it changes the composer's nodes and a caret
  // is a position among them.
  renderComposerSkillChip();
  setComposerCaret(getComposerText().length);
  render();
}

/**
 * Runs with each render of the composer, so the labels follow what t returns at that time.
 */
function drawLabels(): void {
  el.composer.ariaLabel = t("prompt");
  el.composer.dataset.placeholder = t("placeholder");
  el.composerAttachButton.ariaLabel = t("add");
  el.composerAttachButton.dataset.tooltip = t("add");
}

/** The whole card is the field: a press on its empty parts goes to the text. */
function focusFromCardEdge(event: MouseEvent): void {
  // Tests the pressed element itself and not its ancestors: a button inside the footer doesn't
  // match and keeps its own press.
  if (!(event.target as Element).matches(".composer, .composer-body, .composer-footer")) return;
  // Without this the press would take the focus from the composer. If the composer has it already,
  // the caret stays where it is; otherwise it goes to the end of the text.
  event.preventDefault();
  if (document.activeElement !== el.composer) setComposerCaret(getComposerText().length);
}
