import { DATA_MODULE, PAGE, projectPathKey, STYLE_SHEET, TYPES_MODULE } from "../project/path-key.ts";
import { enumerateRepairProjectSourceFiles } from "../project/project-listing.ts";
import { websiteClonerBuildRepairFailureOutput } from "./prompts.ts";
import { projectText, type RepairedProject, withSlashes } from "./repaired-project.ts";

const order = [TYPES_MODULE, DATA_MODULE, "src\\components\\", PAGE, STYLE_SHEET, ""];
const rankOf = (path: string) => order.findIndex((start) => projectPathKey(path).startsWith(start));

export const failedDataContract = (repairPrompt: string): boolean =>
  websiteClonerBuildRepairFailureOutput(repairPrompt).includes("Website Cloner data contract preflight failed");

/** A build also names files that are in order: its own settings, and the way on which an import was reached. */
const progressLine = /^\s*[✓○●ƒ▲┌├└│].*$/gmu;

function filesAtFault(files: readonly string[], output: string): string[] {
  const errors = output.replace(progressLine, "");
  const mentioned = files.filter((path) => errors.includes(path.toLowerCase()));
  const hasPosition = (path: string) =>
    new RegExp(`(?<![\\w/-])(?:\\./)?${RegExp.escape(path.toLowerCase())}(?:[:(]\\d|\\n\\s*\\d+:\\d)`).test(errors);
  const located = mentioned.filter(hasPosition);
  return located.length > 0 ? located : mentioned;
}

/** The files that the failure names, each before those that depend on it, with backslashes. */
export function websiteClonerBuildRepairTargetFiles(project: RepairedProject, repairPrompt: string): string[] {
  const output = websiteClonerBuildRepairFailureOutput(repairPrompt);
  const { files } = enumerateRepairProjectSourceFiles(project.directory);
  const plain = (text: string) => withSlashes(text).toLowerCase();
  const named = filesAtFault(files, plain(output).replaceAll(`${plain(project.directory)}/`, ""));
  const isNamed = (path: string) => named.includes(path);
  const isShared = (path: string) => [TYPES_MODULE, DATA_MODULE].includes(projectPathKey(path));
  const usesData = (path: string) =>
    /\.[cm]?[jt]sx?$/i.test(path) && /\bsiteData\b/.test(projectText(project, path) ?? "");
  // The compiler reports one layer of errors at a time, so a change of the data's shape takes all its readers along.
  const concernsData =
    failedDataContract(repairPrompt) || /\b[sS]iteData\b/.test(output) || files.filter(isShared).some(isNamed);
  return files
    .filter((path) => isNamed(path) || (concernsData && (isShared(path) || usesData(path))))
    .map((path) => path.replaceAll("/", "\\"))
    .sort((left, right) => rankOf(left) - rankOf(right) || left.localeCompare(right));
}
