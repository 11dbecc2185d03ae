import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { textEnd } from "../../../core/cut-text.ts";
import { enumerateRepairProjectSourceFiles, MOST_LISTED_FILES } from "../project/project-listing.ts";
import { buildWebsiteClonerRepairAssetContract } from "./asset-contract.ts";
import type { RepairedProject } from "./repaired-project.ts";
import { websiteClonerBuildRepairSourceContext } from "./source-context.ts";

const fence = "```";
const outputMarker = `Build error output (tail):\n${fence}\n`;

const lines = (...parts: (string | null | false)[]) => parts.filter(Boolean).join("\n");

export function buildRepairProjectFileListing(projectDirectory: string): string | null {
  const { files, truncated } = enumerateRepairProjectSourceFiles(projectDirectory);
  if (files.length === 0) return null;
  return lines(
    "Project files that actually exist (relative paths — read only these, do NOT guess paths like src/types.ts):",
    ...files.map((path) => `- ${path}`),
    truncated && `(file listing truncated at ${MOST_LISTED_FILES} files)`,
  );
}

export function buildBuildFailureRepairPrompt(project: RepairedProject, buildOutput: string): string {
  const tail = textEnd(buildOutput.split(/\r?\n/).slice(-120).join("\n"), 12_000);
  return lines(
    `The verification build (npm run build) failed. Enter repair mode for the existing generated website-cloner project at: ${project.directory}`,
    "Do NOT re-run evidence capture, do NOT regenerate the project, do NOT create a new project directory.",
    "Apply every fix through structured edit_file/write_file tool calls carrying the complete intended file content, and save the fixed files directly into the project directory (直接将修复后的文件写入该项目目录).",
    buildRepairProjectFileListing(project.directory),
    "When you change the shape of a shared data module (e.g. src/lib/site-data.ts), open EVERY component that imports/consumes it and verify EVERY property reference against the new shape in this same repair pass — tsc reports only the shallowest layer of type errors, so fixing only the errors listed above will fail the next build.",
    "DATA CONTRACT: import the authoritative SiteData from src/types/index.ts into src/lib/site-data.ts and export siteData satisfies SiteData. Never declare a local type or interface named SiteData, never weaken the authoritative contract with type SiteData = any, Record<string, any>, or [key: string]: any, and never use siteData as any (or another as any cast that hides the shared data contract). Fix the actual data shape and every consumer instead.",
    "STYLING CONTRACT: every className emitted by src/app/page.tsx or src/components/*.tsx must have a matching selector in src/app/globals.css. If a repair rewrites, renames, or adds any className, update src/app/globals.css in the SAME repair pass — the build passes even when classes are unstyled, so this is your only guard against a visually broken clone.",
    buildWebsiteClonerRepairAssetContract(project),
    outputMarker + (tail.trim() ? tail : "(the build printed nothing)"),
    fence,
  );
}

export function buildBuildFailureRepairDisplayPrompt(projectDirectory: string): string {
  return lines(
    `The verification build (npm run build) failed. Entering repair mode for the generated project at: ${projectDirectory}`,
    "（内部修复轮：构建错误输出已回传给模型，修复写盘后会自动重跑构建验证。）",
  );
}

export function websiteClonerBuildRepairFailureOutput(repairPrompt: string): string {
  const marker = repairPrompt.lastIndexOf(outputMarker);
  return marker < 0 ? repairPrompt : repairPrompt.slice(marker + outputMarker.length).split(`\n${fence}`)[0]!;
}

export interface RepairBatch {
  repairPrompt: string;
  /** The files of this response. */
  targetFiles: readonly string[];
  /** All files of the repair. */
  contextFiles: readonly string[];
  alreadyPrepared: readonly string[];
  collectedByKey: ReadonlyMap<string, GeneratedFile>;
}

export function buildWebsiteClonerBuildRepairBatchPrompt(project: RepairedProject, batch: RepairBatch): string {
  const { alreadyPrepared } = batch;
  return lines(
    "Website Cloner internal build repair batch.",
    `Existing project directory: ${project.directory}`,
    `Repair only these files in this response: ${batch.targetFiles.join(", ")}`,
    alreadyPrepared.length > 0 && `Already prepared in this repair approval: ${alreadyPrepared.join(", ")}`,
    "Return one write_file call with COMPLETE final content for every listed target file. Multiple write_file calls in the same response are allowed and expected.",
    "Do not call read_file, fetch_url, search tools, run_command, or create another project. The current source context is included below.",
    "Do not return a plan or prose instead of tool calls.",
    "Keep the authoritative SiteData contract in src/types/index.ts, export siteData satisfies SiteData from src/lib/site-data.ts, and align every consumer without any casts.",
    "Preserve existing JSX/CSS class contracts and existing copied-local public asset paths.",
    buildWebsiteClonerRepairAssetContract(project),
    "Build diagnostics:",
    fence,
    websiteClonerBuildRepairFailureOutput(batch.repairPrompt),
    fence,
    "Current source context:",
    websiteClonerBuildRepairSourceContext(project, batch.contextFiles, batch.collectedByKey),
  );
}
