// Kills real hosts at random moments: `npm run kills`, or `npm run kills -- turn 50` for one trial and a count.
import { runTrial } from "./trial.ts";
import * as trials from "./trials.ts";

const killsInRun = 10;
const runsAtOnce = 4;

const [wanted, count] = process.argv.slice(2);
if (wanted && !(wanted in trials))
  throw new Error(`No trial "${wanted}". There are: ${Object.keys(trials).join(", ")}.`);

for (const [name, trial] of Object.entries(trials)) {
  if (wanted && wanted !== name) continue;
  // Rounded up to whole runs: a count of 45 gives five runs, thus 50 kills.
  const runs = Math.ceil(Number(count ?? trial.kills) / killsInRun);
  let begun = 0;
  let failed = 0;
  const runInTurn = async () => {
    // All four loops share begun. It is compared and raised with no await between, so no run is
    // taken twice.
    while (begun++ < runs) {
      const moments = Array.from({ length: killsInRun }, () => Math.random() * trial.withinMs);
      // A failed run is counted and printed, and its loop goes on with the next.
      await runTrial(trial, moments).catch((error: Error) => {
        failed += 1;
        console.error(error.message, (error.cause as Error | undefined)?.message);
      });
    }
  };
  await Promise.all(Array.from({ length: runsAtOnce }, runInTurn));
  console.log(`${name}: ${runs} runs of ${killsInRun} kills, ${failed} failed`);
  // Sets only the code, so the remaining trials still run.
  if (failed > 0) process.exitCode = 1;
}
