import { expect, test } from "vitest";
import { migrateLiveTailProgressTurn } from "./live-tail-records.ts";

test("a turn's records go with it to its new id, where a known value stays", () => {
  const records = {
    visibleStartedAtByTurn: { old: 1 },
    lastPercentByTurn: { old: 20, new: 30 },
    completedAtByTurn: { other: 5 },
  };
  migrateLiveTailProgressTurn(records, "old", "new");
  migrateLiveTailProgressTurn(records, "new", "new");
  expect(records).toEqual({
    visibleStartedAtByTurn: { new: 1 },
    lastPercentByTurn: { new: 30 },
    completedAtByTurn: { other: 5 },
  });
});
