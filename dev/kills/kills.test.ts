/*
 * Runs each trial once for each group of its fixed moments, so a trial with two groups gives two
 * tests.
 */
import { test } from "vitest";
import { runTrial } from "./trial.ts";
import * as trials from "./trials.ts";

const runs = Object.entries(trials).flatMap(([name, trial]) =>
  trial.fixedMoments.map((moments) => ({ name, trial, moments })),
);

test.concurrent.each(runs)(
  "the trial $name passes with kills at $moments",
  { timeout: 300_000 },
  ({ trial, moments }) => runTrial(trial, moments),
);
