// Kills real hosts at random moments: `npm run kills`, or `npm run kills -- turn 50` for one scenario and a count.
import { changingThreads } from "./threads.ts";
import { runTrial } from "./trial.ts";
import { repairingProjects } from "./turn.ts";

const scenarios = {
  turn: { create: repairingProjects, kills: 200, withinMs: 1_500 },
  threads: { create: changingThreads, kills: 300, withinMs: 1_000 },
};
const killsInTrial = 10;
const trialsAtOnce = 4;

const [wanted, count] = process.argv.slice(2);
for (const [name, { create, kills, withinMs }] of Object.entries(scenarios)) {
  if (wanted && wanted !== name) continue;
  const trials = Math.ceil(Number(count ?? kills) / killsInTrial);
  let begun = 0;
  let failed = 0;
  const runTrials = async () => {
    while (begun++ < trials) {
      const moments = Array.from({ length: killsInTrial }, () => Math.random() * withinMs);
      await runTrial(create, moments).catch((error: Error) => {
        failed += 1;
        console.error(error.message, (error.cause as Error | undefined)?.message);
      });
    }
  };
  await Promise.all(Array.from({ length: trialsAtOnce }, runTrials));
  console.log(`${name}: ${trials} trials of ${killsInTrial} kills, ${failed} failed`);
  if (failed > 0) process.exitCode = 1;
}
