/*
 * Improves a collected site while it fails the fidelity gate, before anything is written.
 * repairFidelity judges the best version so far, has its sources rewritten, and judges the result
 * against the same prompt. rewriteSite asks in batches until no target is missing or a reply
 * brings nothing new. Collections are copied rather than changed, so the earlier version stays
 * whole and can be kept if the repair is worse.
 */
import { websiteClonerCopiedLocalImageUsageFromFiles } from "../fidelity/copied-assets.ts";
import {
  isBlockingWebsiteClonerFidelityFailure,
  isWebsiteClonerFidelityRepairRegression,
} from "../fidelity/failures.ts";
import { validateWebsiteClonerFidelity } from "../fidelity/fidelity-gate.ts";
import { buildWebsiteClonerFidelityRepairPrompt, websiteClonerFidelityRepairBatch } from "../fidelity/repair-batch.ts";
import { buildWebsiteClonerInMemoryFidelityRepairContract } from "../fidelity/repair-contract.ts";
import { LAYOUT, projectPathKey } from "../project/path-key.ts";
import type { FileCollection } from "./collect-files.ts";
import type { Generation } from "./node-project.ts";

/**
 * Counts rounds, not requests: one round may send several requests, one for each batch of files.
 */
const MOST_REPAIRS = 2;

/** Has the site written again while it fails the gate. A repair that makes it worse is dropped. */
export async function repairFidelity(generation: Generation, collected: FileCollection): Promise<FileCollection> {
  const { prompt, showStep } = generation;
  const judge = ({ files }: FileCollection) => ({
    failure: validateWebsiteClonerFidelity(files, prompt),
    usage: websiteClonerCopiedLocalImageUsageFromFiles(files, prompt),
  });
  let best = collected;
  for (let round = 1; round <= MOST_REPAIRS; round++) {
    const before = judge(best);
    if (!before.failure || !isBlockingWebsiteClonerFidelityFailure(before.failure)) break;
    showStep(`${generation.projectLabel} fidelity repair (round ${round})`, before.failure);
    const repaired = await rewriteSite(generation, best, before.failure);
    const after = judge(repaired);
    // After a rejected round `best` is unchanged, so the next round starts again from the same
    // files and the same failure.
    if (!isWebsiteClonerFidelityRepairRegression(before.failure, after.failure, before.usage, after.usage)) {
      best = repaired;
    }
  }
  return best;
}

async function rewriteSite(generation: Generation, current: FileCollection, fidelityFailure: string) {
  const { prompt, projectLabel, projectDirectory, requiredFiles } = generation;
  // The layout and whatever lies outside src/ are not asked for again and stay as collected.
  const targets = requiredFiles.filter((path) => path.startsWith("src/") && projectPathKey(path) !== LAYOUT);
  const repaired = current.without(targets);
  // `without([])` makes a copy, and `collect` skips paths that are present, so rewritten files win
  // and older ones fill the gaps. Filling `repaired` itself would empty its `missing` list and end
  // the loop early.
  const withOlderFiles = () => {
    const whole = repaired.without([]);
    whole.collect(current.files);
    return whole;
  };
  while (repaired.missing.length > 0) {
    const request = buildWebsiteClonerFidelityRepairPrompt({
      basePrompt: "",
      projectLabel,
      projectDirectory,
      fidelityFailure,
      repairContract: buildWebsiteClonerInMemoryFidelityRepairContract(withOlderFiles().files, prompt),
      files: websiteClonerFidelityRepairBatch(repaired.missing),
      returnedFiles: targets.filter((path) => !repaired.missing.includes(path)),
    });
    // Each further pass needs at least one new file, which keeps a model that repeats itself or
    // refuses from holding the loop forever.
    if (repaired.collect((await generation.ask(request)).files) === 0) break;
  }
  return withOlderFiles();
}
