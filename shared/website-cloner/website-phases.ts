// The words in which the host reports a website clone. The page tells by them how far the clone has come, so both sides
// take them from here.

/** Runtime phases, in the order of the work. */
export const websitePhases = {
  evidenceApproval: "Awaiting Website Cloner evidence approval",
  projectApproval: "Awaiting Website Cloner project approval",
  projectGeneration: "Generating Website Cloner project",
  /** Games and other projects pass through this one too. */
  filesWritten: "Files written, build not verified",
  repairing: "Repairing Website Cloner build",
  buildPassed: "Build passed, static export ready",
  publishing: "Publishing to Cloudflare",
} as const;

export const repairQueuedPhase = (round: number, rounds: number) =>
  `Build failed, repair turn ${round}/${rounds} queued`;

export const repairVerificationPhase = (round: number, rounds: number) =>
  `Repair build verification running (repair turn ${round}/${rounds})`;

/** Titles of runtime steps and labels of commands. */
export const websiteSteps = {
  buildApproval: "构建验证等待批准",
  install: "Install dependencies (npm install)",
  build: "Build static export (npm run build)",
} as const;

/** Titles of the steps that tell how a build went. */
export const websiteBuildOutcomes = {
  passed: "构建通过（static export 就绪）",
  repairQueued: "构建失败，修复轮已排队",
  repairFailedToStart: "修复轮启动失败",
} as const;

export const isProjectApprovalPhase = (phase: string) =>
  phase.toLowerCase().includes(websitePhases.projectApproval.toLowerCase());

/** The project may be named more closely between the words. */
export const isProjectGenerationPhase = (phase: string) => /generating.*website cloner.*project/i.test(phase);

export const isPublishingPhase = (phase: string) => /cloudflare/i.test(phase) && /publish|deploy/i.test(phase);

/** True from a failed build until its repair has been built again. */
export const isRepairPhase = (phase: string) =>
  /build failed, repair turn \d+\/\d+ queued|repairing website cloner build|repair build verification running/i.test(
    phase,
  );

/** The round that a clone's task chain names in its phase, as in "repair-2"; null in every other phase. */
export function repairRoundOfChain(chainPhase: string | null | undefined): number | null {
  const round = /^repair-(\d+)$/i.exec(chainPhase ?? "")?.[1];
  return round === undefined ? null : Number(round);
}
