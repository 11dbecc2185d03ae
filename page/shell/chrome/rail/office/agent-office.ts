// The rail's view of the latest turn: which of the agent's roles did what.
import { render as draw, html, type TemplateResult } from "lit-html";
import type { AgentRole } from "../../../../../shared/session/progress/step-rules.ts";
import { projectTurnPresentation } from "../../../../conversation/result/turn-presentation.ts";
import type { Turn } from "../../../../conversation/turn/turn.ts";
import { expertWaterfallStatus, turnProgressFlags } from "../../../../conversation/turn/turn-status.ts";
import { readTurn, withPendingPrompts } from "../../../../conversation/turn/viewed-turns.ts";
import { workStatus } from "../../../../conversation/turn/work-status.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { el } from "../../../elements.ts";
import { joinRender, renderPlace } from "../../../render.ts";
import { latestUserMessageId } from "../../../selectors.ts";
import { runtimeEventAccepted } from "../../../signals.ts";
import { state } from "../../../state.ts";
import { type MascotState, mascotStation } from "./mascot-station.ts";
import { type RoleWork, workByRole } from "./office-roles.ts";

/**
 * The keys from `busy` to `steps` are also written to data-state by roleRow, so renaming one
 * changes the markup too.
 */
const t = defineTexts({
  file: { "zh-CN": "文件", "en-US": "Files" },
  computer: { "zh-CN": "电脑", "en-US": "Computer" },
  coding: { "zh-CN": "编程", "en-US": "Coding" },
  search: { "zh-CN": "搜索", "en-US": "Search" },
  browser: { "zh-CN": "浏览器", "en-US": "Browser" },
  busy: { "zh-CN": "工作中", "en-US": "At work" },
  idle: { "zh-CN": "空闲", "en-US": "Idle" },
  oneStep: { "zh-CN": "1 步", "en-US": "1 step" },
  steps: { "zh-CN": "{count} 步", "en-US": "{count} steps" },
});

const roleIcons: Readonly<Record<AgentRole, string>> = {
  file: "ri-file-text-line",
  computer: "ri-terminal-box-line",
  coding: "ri-code-s-slash-line",
  search: "ri-search-line",
  browser: "ri-global-line",
};

/**
 * Cuts the list but not the count: with 8 steps a row says "8 steps" and lists the last 5.
 */
const SHOWN_STEPS = 5;

/**
 * Meant to be called once, since each call adds another listener with a frame of its own.
 */
export function startAgentOffice(): void {
  joinRender("agentOffice", drawAgentOffice);
  let frame = 0;
  runtimeEventAccepted.on(() => {
    // Several events may arrive before the next frame. Each cancels the draw that is waiting and
    // asks for a new one, so a burst leads to a single draw. Cancelling a frame that has already
    // run does nothing.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => renderPlace("agentOffice"));
  });
}

export function drawAgentOffice(): void {
  // While the rail is collapsed or in another mode, the host keeps what was drawn last, and the
  // turn isn't read at all.
  if (state.harnessCollapsed || state.rightRailMode !== "agent-office") return;
  // Prompts that are still pending are included, so the office can turn to a new prompt before it
  // is among the session's messages.
  const turn = readTurn(latestUserMessageId(withPendingPrompts(state.session?.messages ?? [])) ?? "");
  const mood = turn ? mascotStateOf(turn) : "idle";
  // The flag is false for a waiting turn too, not only for one that has ended.
  const roles = workByRole(turn, mood === "working" || mood === "thinking");
  draw(html`<div class="agent-office">${mascotStation(mood)}<ul>${roles.map(roleRow)}</ul></div>`, el.agentOfficeHost);
}

/**
 * Goes from the firmest answer to the weakest: a cancelled turn, then a status that settles the
 * mood, then the progress flags of an active turn.
 */
function mascotStateOf(turn: Turn): MascotState {
  const presentation = projectTurnPresentation(turn);
  // Stands before the waterfall status, so that a cancelled turn is idle whatever that status
  // says.
  if (workStatus(turn) === "cancelled") return "idle";
  const status = expertWaterfallStatus(turn);
  // Every status except "active" is also a mascot state and is passed on unchanged.
  if (status !== "active") return status;
  const { waiting, executing, answering } = turnProgressFlags(turn, presentation);
  // Waiting outranks executing and answering, so a turn with several flags set shows that it is
  // held up. With none of them set it is thinking.
  if (waiting) return "waiting";
  return executing || answering ? "working" : "thinking";
}

function roleRow({ role, busy, steps }: RoleWork): TemplateResult {
  const count = steps.length;
  // Busy comes before the count, so a role at work on its first step reads "At work" and not "1
  // step". Otherwise 0 gives idle, 1 the singular, and 2 or more the text with the number.
  const summary = busy ? "busy" : count === 0 ? "idle" : count === 1 ? "oneStep" : "steps";
  return html`<li class="office-role" data-role=${role} data-state=${summary}>
    <i class=${roleIcons[role]} aria-hidden="true"></i><strong>${t(role)}</strong><small>${t(summary, { count })}</small>
    <ol>${steps.slice(-SHOWN_STEPS).map(({ title, status }) => html`<li data-status=${status} title=${title}>${title}</li>`)}</ol>
  </li>`;
}
