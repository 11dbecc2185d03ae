// Once a turn has its answer, the work that led to it folds away behind the clock.
import { defineTexts } from "../../texts/texts.ts";
import { button, element, icon } from "../element.ts";

const t = defineTexts({
  collapse: { "zh-CN": "收起执行过程", "en-US": "Collapse process" },
  expand: { "zh-CN": "展开执行过程", "en-US": "Expand process" },
});

export interface ProcessDisclosureInput {
  sessionId: string;
  turnMessageId: string;
  /** The turn waits for the user. */
  waiting: boolean;
  /** While the turn works, any text may be an interim one: folding for it would move the page back and forth. */
  active: boolean;
  steered: boolean;
}

export interface TurnProcessDisclosure {
  toggle(sessionId: string, turnMessageId: string): void;
  /** Works on a feed that was just built, before it is committed. */
  render(feed: HTMLElement, input: ProcessDisclosureInput): void;
}

interface View {
  response: boolean;
  expanded: boolean;
  steered: boolean;
}

const answers = ".message.assistant";
const reasoning = ".expert-task-waterfall";
/** Pictures and films are what the user asked for, wherever in the work they were made. */
const neverFolded = ".thread-thinking-state, .thread-expert-author, .has-gallery";
const approvalCard = "[data-timeline-approval-controls]";
/** These say something even of a turn that did no work. */
const notableStates = ["failed", "cancelled", "paused"];

export function createTurnProcessDisclosure(): TurnProcessDisclosure {
  const views = new Map<string, View>();
  let currentSessionId: string | undefined;

  /** The fold follows the answer until the user steers the turn; from then on only the user changes it. */
  function updatedView({ turnMessageId, steered }: ProcessDisclosureInput, response: boolean): View {
    const view = views.get(turnMessageId) ?? { response: false, expanded: true, steered: false };
    views.set(turnMessageId, view);
    if (steered && !view.steered) view.expanded = true;
    else if (response !== view.response && !view.steered) view.expanded = !response;
    view.steered ||= steered;
    view.response = response;
    return view;
  }

  return {
    toggle(sessionId, turnMessageId) {
      const view = sessionId === currentSessionId ? views.get(turnMessageId) : undefined;
      if (view) view.expanded = !view.expanded;
    },

    render(feed, input) {
      if (input.sessionId !== currentSessionId) views.clear();
      currentSessionId = input.sessionId;
      const clock = feed.querySelector<HTMLElement>("[data-turn-work-status]");
      if (!clock) return;

      const children = [...feed.children].filter((child) => child !== clock && !child.matches(reasoning));
      const last = children.findLast((child) => !child.matches(".thread-thinking-state"));
      const response = !input.waiting && last?.matches(answers) ? last : undefined;
      const { expanded } = updatedView(input, response !== undefined && !input.active);
      const process = children.filter((child) => child !== response && !child.matches(neverFolded));
      const hasProcess = process.some((child) => !child.matches(answers));

      // A lone answer takes the clock's place. Reasoning is already being read below the clock, and must not move.
      const hasWork = hasProcess || feed.querySelector(`:scope > ${reasoning}:not([hidden])`) !== null;
      clock.hidden = response !== undefined && !hasWork && !notableStates.includes(clock.dataset.workState ?? "");
      showToggle(clock, hasProcess ? { turnMessageId: input.turnMessageId, expanded } : undefined);
      for (const child of children) {
        const needsUser = !response && (child.matches(approvalCard) || child.querySelector(approvalCard) !== null);
        // Without a toggle nothing could bring a folded reply back.
        setFolded(child, hasProcess && !expanded && process.includes(child) && !needsUser);
      }
    },
  };
}

function setFolded(child: Element, folded: boolean): void {
  if (folded === child.hasAttribute("data-turn-process-hidden")) return;
  child.toggleAttribute("data-turn-process-hidden", folded);
  child.toggleAttribute("hidden", folded);
}

function showToggle(clock: HTMLElement, view: { turnMessageId: string; expanded: boolean } | undefined): void {
  const label = clock.querySelector(".turn-work-label");
  if (!label) return;
  if (!view) {
    clock.replaceChildren(label);
    return;
  }
  const attributes = {
    class: "turn-work-toggle",
    "data-turn-process-toggle": view.turnMessageId,
    "aria-expanded": String(view.expanded),
  };
  // The name is what the button shows, then what it does.
  const action = element(
    "span",
    { role: "img", "aria-label": t(view.expanded ? "collapse" : "expand") },
    chevron(view.expanded),
  );
  clock.replaceChildren(button(attributes, label, action));
}

export const chevron = (open: boolean): HTMLElement =>
  icon(`chevron ti ${open ? "ti-chevron-down" : "ti-chevron-right"}`);
