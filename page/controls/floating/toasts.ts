import { html, render } from "lit-html";

export type ToastTone = "neutral" | "positive" | "warning" | "danger";

const icons: Record<ToastTone, string> = {
  neutral: "ri-information-line",
  positive: "ri-checkbox-circle-line",
  warning: "ri-alert-line",
  danger: "ri-error-warning-line",
};

const shownFor = 5_000;

interface ToastAction {
  label: string;
  run(): unknown;
}

/** Shows a short notice at the top of the window; it stays while the pointer rests on it. */
export function showToast(text: string, tone: ToastTone = "neutral", action?: ToastAction): void {
  const { toast, leave } = addToast(text, tone, action ? [action] : []);
  let timer = setTimeout(leave, shownFor);
  toast.addEventListener("pointerenter", () => clearTimeout(timer));
  toast.addEventListener("pointerleave", () => {
    timer = setTimeout(leave, shownFor);
  });
}

/** For what the user must not miss while away: it stays until an action is chosen or the returned function is called. */
export function showLastingToast(text: string, actions: readonly [ToastAction, ...ToastAction[]]): () => void {
  const { toast, leave } = addToast(text, "neutral", actions);
  toast.classList.add("lasting");
  return leave;
}

function addToast(text: string, tone: ToastTone, actions: readonly ToastAction[]) {
  const toast = document.createElement("div");
  toast.className = "toast";
  toast.dataset.tone = tone;
  render(
    html`<i class=${icons[tone]} aria-hidden="true"></i><span>${text}</span>
    ${actions.map((action) => html`<button type="button" class="button small" @click=${() => act(action)}>${action.label}</button>`)}`,
    toast,
  );
  const stack = toastStack();
  stack.append(toast);
  // Shown anew, the stack lies above dialogs that opened since.
  stack.hidePopover();
  stack.showPopover();

  function act(action: ToastAction) {
    leave();
    action.run();
  }
  function leave() {
    toast.remove();
    if (stack.childElementCount === 0) stack.hidePopover();
  }
  return { toast, leave };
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
