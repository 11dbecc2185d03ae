/*
 * Checks that moving a turn's records keeps what the new id already has and leaves other turns
 * alone.
 */
import { expect, test } from "vitest";
import { liveTailRecords, migrateLiveTailProgressTurn } from "./live-tail-records.ts";

test("a turn's records go with it to its new id, where a known value stays", () => {
  const records = {
    ...liveTailRecords(),
    liveTailVisibleStartedAtByTurn: { old: 1 },
    liveTailLastPercentByTurn: { old: 20, new: 30 },
    liveTailCompletedAtByTurn: { other: 5 },
  };
  migrateLiveTailProgressTurn(records, "old", "new");
  // Equal ids must return early, or the delete after the copy would drop the records.
  migrateLiveTailProgressTurn(records, "new", "new");
  expect(records).toEqual({
    ...liveTailRecords(),
    liveTailVisibleStartedAtByTurn: { new: 1 },
    liveTailLastPercentByTurn: { new: 30 },
    liveTailCompletedAtByTurn: { other: 5 },
  });
});
