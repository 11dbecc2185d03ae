import { test } from "vitest";
import { changingThreads } from "./threads.ts";
import { runTrial } from "./trial.ts";
import { repairingProjects } from "./turn.ts";

test.concurrent.each([
  [["prompt acknowledged", "asked for read", "asked for edit", "asked for answer"]],
  [["approval 1 given", "approval 2 given", "approval 3 given"]],
])("a turn that is killed at %j ends, and nothing in it happens twice", { timeout: 120_000 }, (moments) =>
  runTrial(repairingProjects, moments),
);

test.concurrent("a change that was acknowledged survives a kill right after it", { timeout: 120_000 }, () =>
  runTrial(changingThreads, ["prompted", "renamed", "deleted"]),
);
