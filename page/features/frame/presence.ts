import type { Panel, PresenceServices } from "../panel.ts";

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
      // A save that failed must not lose the work.
      console.error("A panel could not settle its unsaved work:", error);
      return false;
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
      visit = undefined;
      ended.abort();
      view.hide?.();
    },
    mayLeave() {
      if (isAsking) return false;
      const answer = veto();
      return typeof answer === "boolean" ? answer : awaitAnswer(answer);
    },
  };
}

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
    if (!signal.aborted) timer = setTimeout(run, pause);
  }
  signal.addEventListener("abort", () => clearTimeout(timer));
  if (!signal.aborted) void run();
  return () => stop.abort();
}
