import { html, render } from "lit-html";

export type ToastTone = "neutral" | "positive" | "warning" | "danger";

const icons: Record<ToastTone, string> = {
  neutral: "ri-information-line",
  positive: "ri-checkbox-circle-line",
  warning: "ri-alert-line",
  danger: "ri-error-warning-line",
};

const shownFor = 5_000;

/** Shows a short notice at the top of the window; it stays while the pointer rests on it. */
export function showToast(text: string, tone: ToastTone = "neutral", action?: { label: string; run(): unknown }): void {
  const toast = document.createElement("div");
  toast.className = "toast";
  toast.dataset.tone = tone;
  render(
    html`<i class=${icons[tone]} aria-hidden="true"></i><span>${text}</span>
    ${action && html`<button type="button" class="button small" @click=${act}>${action.label}</button>`}`,
    toast,
  );
  const stack = toastStack();
  stack.append(toast);
  // Shown anew, the stack lies above dialogs that opened since.
  stack.hidePopover();
  stack.showPopover();

  let timer = setTimeout(leave, shownFor);
  toast.addEventListener("pointerenter", () => clearTimeout(timer));
  toast.addEventListener("pointerleave", () => {
    timer = setTimeout(leave, shownFor);
  });
  function act() {
    leave();
    action?.run();
  }
  function leave() {
    toast.remove();
    if (stack.childElementCount === 0) stack.hidePopover();
  }
}

function toastStack(): HTMLElement {
  const existing = document.querySelector<HTMLElement>(".toasts");
  if (existing) return existing;
  const stack = document.createElement("div");
  stack.className = "toasts";
  stack.popover = "manual";
  stack.role = "status";
  document.body.append(stack);
  stack.showPopover();
  return stack;
}
