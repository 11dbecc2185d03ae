// A thread holds only its latest runs and actions. What earlier ones did is read from its log once their turn is on screen.
import { setRuntimeError } from "../../shell/notices.ts";
import { renderPlace } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { type Turn, taskTimelineActionResult } from "./turn.ts";

const t = defineTexts({
  unread: { "zh-CN": "未能读取较早步骤的详情", "en-US": "Failed to read the details of earlier steps" },
});

export async function readLoggedRuns(turns: readonly Turn[]): Promise<void> {
  const { loggedRuns } = state;
  const cut = turns.filter((turn) => !loggedRuns.has(turn.id) && lacksRuns(turn));
  if (!cut[0]) return;
  const turnMessageIds = cut.map(({ id }) => id);
  for (const id of turnMessageIds) loggedRuns.set(id, []);
  try {
    const runs = await corvantaApi.readRuns({ sessionId: cut[0].sessionId, turnMessageIds });
    for (const [id = "", ofTurn] of Map.groupBy(runs, ({ turnMessageId }) => turnMessageId)) loggedRuns.set(id, ofTurn);
    if (runs.length > 0) renderPlace("conversation");
  } catch (error) {
    setRuntimeError(t("unread"), error);
  }
}

/** A very long thread has lost the rows of its first turns too. */
function lacksRuns(turn: Turn): boolean {
  if (turn.entries.length === 0) return turn.end !== null;
  return turn.entries.some((entry) => entry.toolRef?.operationId && !taskTimelineActionResult(turn, entry));
}
