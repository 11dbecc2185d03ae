/*
 * Decides which files the next repair response should rewrite and words the request for them. The
 * chosen batch goes into the prompt as `files`; the failure text and the contract say what to
 * mend, and what earlier responses returned is passed on as completed.
 */
import { buildWebsiteClonerNodeProjectBatchPrompt, firstBatchAmong } from "../project/generation-batches.ts";
import { DATA_MODULE, isComponentPath, PAGE, projectPathKey, STYLE_SHEET, TYPES_MODULE } from "../project/path-key.ts";

/** The files of the next repair response: each kind after what it depends on. */
export function websiteClonerFidelityRepairBatch(remainingFiles: readonly string[]): string[] {
  // Types and data go first, then the components, the page and the style sheet. With the page, a
  // footer and the sheet remaining, the batch is the footer alone.
  return firstBatchAmong(
    [[TYPES_MODULE, DATA_MODULE], remainingFiles.filter(isComponentPath), [PAGE], [STYLE_SHEET]],
    remainingFiles,
  );
}

export interface FidelityRepair {
  basePrompt: string;
  projectLabel: string;
  projectDirectory: string;
  fidelityFailure: string;
  repairContract: string;
  /**
   * These are asked for again even if an earlier response already returned them.
   */
  files: readonly string[];
  returnedFiles: readonly string[];
}

export function buildWebsiteClonerFidelityRepairPrompt(repair: FidelityRepair): string {
  const { projectLabel, projectDirectory, files } = repair;
  const batchKeys = new Set(files.map(projectPathKey));
  const prompt = [
    repair.basePrompt,
    "",
    `${projectLabel} fidelity repair:`,
    `The collected project failed the target fidelity gate: ${repair.fidelityFailure}`,
    repair.repairContract,
    "The files in this repair batch already exist and must be replaced with corrected complete contents.",
    "Regenerate src\\app\\page.tsx, src\\app\\globals.css, src\\lib\\site-data.ts, src\\types\\index.ts, and the affected src\\components\\*.tsx files so the visible Next page preserves target evidence navigation, calls to action, section names, section order, styles, data, and asset references.",
    "Use the approved evidence pack as the contract; do not use a fixed keyword checklist or invent hidden target terms.",
    "Do not satisfy the repair by adding hidden keyword strips, comments, or documentation-only terms.",
    "Keep imports compatible with the existing Next static export project and do not generate documentation in this repair batch.",
  ].join("\n");
  // Keys are compared instead of raw paths, so "SRC\components\Footer.tsx" counts as the batch's
  // "src/components/Footer.tsx". Otherwise one file could be both requested and listed as done.
  const completedFiles = repair.returnedFiles.filter((file) => !batchKeys.has(projectPathKey(file)));
  return buildWebsiteClonerNodeProjectBatchPrompt({ prompt, projectLabel, projectDirectory, files, completedFiles });
}
