/*
 * Wraps what `mount` returns in visits: an `AbortController` made by `show` and aborted by `hide`
 * stands for each. The services handed to `mount` look up the visit when they are called, so a
 * signal or a poll belongs to the visit in which it was asked for. The function last given to
 * `vetoLeaving` decides what `mayLeave` answers; if its promise rejects, the user is asked
 * instead.
 */
import { askInDialog } from "../../controls/floating/dialog.ts";
import { defineTexts } from "../../texts/texts.ts";
import type { Panel, PresenceServices } from "../panel.ts";

const t = defineTexts({
  notSaved: { "zh-CN": "改动未能保存", "en-US": "Your changes couldn't be saved" },
  unsaved: {
    "zh-CN": "现在离开，改动会留在这里，但仍未保存。",
    "en-US": "If you leave now, they stay here, but unsaved.",
  },
  leave: { "zh-CN": "仍要离开", "en-US": "Leave anyway" },
  stay: { "zh-CN": "留下", "en-US": "Stay" },
});

/** A mounted panel, or tab of one, with what ends when it is hidden. */
export interface Presence<View extends Panel = Panel> {
  view: View;
  show(): void;
  hide(): void;
  /** Returns true at once unless the view has unsaved work. */
  mayLeave(): boolean | Promise<boolean>;
}

export function createPresence<View extends Panel>(mount: (services: PresenceServices) => View): Presence<View> {
  let visit: AbortController | undefined;
  let veto: Presence["mayLeave"] = () => true;
  let isAsking = false;
  // Between visits, and during `mount`, the signal has already aborted, so a poll asked for then
  // never runs its work.
  const whileShown = () => visit?.signal ?? AbortSignal.abort();
  const view = mount({
    whileShown,
    poll: (work, pause) => poll(work, pause, whileShown()),
    vetoLeaving(mayLeave) {
      veto = mayLeave;
    },
  });

  async function awaitAnswer(answer: Promise<boolean>): Promise<boolean> {
    isAsking = true;
    try {
      return await answer;
    } catch (error) {
      console.error("A panel could not settle its unsaved work:", error);
      return (await askToLeaveUnsaved()) === "leave";
    } finally {
      isAsking = false;
    }
  }

  return {
    view,
    show() {
      if (visit) return;
      visit = new AbortController();
      view.show?.();
    },
    hide() {
      const ended = visit;
      if (!ended) return;
      // Cleared before the abort, so that an abort listener that calls `hide` again finds nothing
      // left to end.
      visit = undefined;
      ended.abort();
      view.hide?.();
    },
    mayLeave() {
      // While an answer is pending, further attempts are refused without calling `veto`, so the
      // user isn't asked twice.
      if (isAsking) return false;
      const answer = veto();
      return typeof answer === "boolean" ? answer : awaitAnswer(answer);
    },
  };
}

const askToLeaveUnsaved = () =>
  askInDialog({
    title: t("notSaved"),
    text: t("unsaved"),
    actions: [
      { answer: "leave", label: t("leave") },
      { answer: "stay", label: t("stay") },
    ],
  });

function poll(work: (signal: AbortSignal) => unknown, pause: number, whileShown: AbortSignal): () => void {
  const stop = new AbortController();
  const signal = AbortSignal.any([whileShown, stop.signal]);
  let timer: ReturnType<typeof setTimeout> | undefined;
  async function run(): Promise<void> {
    try {
      await work(signal);
    } catch (error) {
      if (!signal.aborted) console.error("A panel's poll failed:", error);
    }
    // The pause begins when `work` has settled, so runs never overlap, and a failed one is
    // followed by another.
    if (!signal.aborted) timer = setTimeout(run, pause);
  }
  signal.addEventListener("abort", () => clearTimeout(timer));
  if (!signal.aborted) void run();
  return () => stop.abort();
}
