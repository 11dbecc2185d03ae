/*
 * Checks that a session's history can be rebuilt from its event log alone: after changes through
 * the context manager, the replayed log must equal the expected items.
 */
import { expect, test } from "vitest";
import type { ContextItem } from "../../shared/context/context-item.ts";
import { openHost } from "../sessions/admission/working-host.fixture.ts";
import { createContextState } from "./context-state.ts";
import { replayContextItems } from "./history/context-replay.ts";

const note = (id: string): ContextItem => ({
  id,
  type: "message",
  role: "user",
  content: [{ type: "text", text: id }],
});

test("a session's log brings its history back", () => {
  const { host } = openHost();
  const { contextManager } = createContextState(host);
  const replayed = () => replayContextItems(host.getSessionEventLog("s").readTypes("context."), "s");

  contextManager.append("s", [note("a"), note("b")]);
  contextManager.insertBefore("s", "b", [note("c")]);
  // No item has this id, so d goes to the end.
  contextManager.insertBefore("s", "gone", [note("d")]);
  expect(contextManager.items("s").map(({ id }) => id)).toEqual(["a", "c", "b", "d"]);
  expect(replayed()).toEqual(contextManager.items("s"));

  // Drops the four earlier items, so the replay must start over from the summary.
  contextManager.replace("s", [note("summary")], "compaction:compaction-1");
  contextManager.append("s", [note("e")]);
  expect(replayed()).toEqual([note("summary"), note("e")]);
});
