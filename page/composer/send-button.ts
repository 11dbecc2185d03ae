// The composer's one accent: it sends, and in the same place stops and resumes.
import { currentVelmoraLlmUnavailableReason } from "../settings/login/glue.ts";
import { el } from "../shell/elements.ts";
import { state } from "../shell/state.ts";
import { isComposerResumeMode, isComposerStopMode, isTurnHalted } from "../shell/turns/composer-mode.ts";
import { handleSessionExecutionControl } from "../shell/turns/requests/control-commands.ts";
import { handleSubmit } from "../shell/turns/send/submit.ts";
import { defineTexts } from "../texts/texts.ts";
import { isComposerEmpty } from "./editing/composer-text.ts";

const t = defineTexts({
  send: { "zh-CN": "发送", "en-US": "Send" },
  pause: { "zh-CN": "暂停任务", "en-US": "Pause task" },
  resume: { "zh-CN": "继续执行", "en-US": "Resume task" },
});

function sendButtonMode(): "send" | "pause" | "resume" {
  // Stop mode is asked first, so it wins should both modes hold at once.
  if (isComposerStopMode()) return "pause";
  return isComposerResumeMode() ? "resume" : "send";
}

export function syncComposerSendButtonState(): void {
  const button = el.sendButton;
  const mode = sendButtonMode();
  // A running task can be paused even while the model is unavailable. Sending and resuming are
  // blocked then, and the reason takes the place of the tooltip.
  const unavailableReason = mode === "pause" ? null : currentVelmoraLlmUnavailableReason();
  // Only a cancellation of the session on display locks the button; one under way in another
  // session leaves it usable.
  const isChanging = state.cancelingSessionId !== null && state.cancelingSessionId === state.session?.id;
  button.classList.toggle("stop-mode", mode === "pause");
  button.classList.toggle("resume-mode", mode === "resume");
  // An empty composer only changes the look here: the button stays enabled, so a click still
  // reaches `handleSubmit`.
  button.classList.toggle("is-idle", mode === "send" && isComposerEmpty());
  button.disabled = isChanging || unavailableReason !== null;
  button.ariaBusy = String(isChanging);
  button.ariaLabel = t(mode);
  button.dataset.tooltip = unavailableReason ?? t(mode);
  // The second button appears only while this one sends. In resume mode this one resumes by
  // itself, so the two never offer the same thing.
  syncResumeButton(mode === "send" && isTurnHalted(), button.disabled);
}

/** Beside a draft, which has the send button to itself: messages tell the user to press this one. */
function syncResumeButton(isOffered: boolean, isDisabled: boolean): void {
  const { resumeButton } = el;
  resumeButton.hidden = !isOffered;
  resumeButton.disabled = isDisabled;
  resumeButton.textContent = t("resume");
}

export function handleResumeButtonClick(): void {
  el.composer.focus();
  void handleSessionExecutionControl("resume");
}

export function handleSendButtonClick(): void {
  // The mode is worked out anew at the click instead of being read from the button, so the action
  // fits the current state even if the button was last drawn before a change. "pause" and "resume"
  // double as the names of the control commands.
  const mode = sendButtonMode();
  el.composer.focus();
  void (mode === "send" ? handleSubmit() : handleSessionExecutionControl(mode));
}
