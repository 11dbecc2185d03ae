/*
 * Builds the texts shown when a skill is activated, from the session's latest prompt and the
 * host's current state. `describeSkillExecution` has the whole table of texts made, picks the
 * entry for the skill's id or falls back to the planner's, and joins its lines into one message.
 * The code only reads: wording such as "queued" or "refreshed" is part of the text, and no work is
 * started here.
 */
import type { Session } from "../../../shared/session/session.ts";
import { getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * What the caller gets: three short texts as they stand in the table, and the longer message.
 */
export interface SkillActivation {
  title: string;
  detail: string;
  summary: string;
  /**
   * One string with line breaks, made from the entry's `lines`.
   */
  message: string;
}

/**
 * The form in which the texts are written down. `lines` takes the place of `message`, so that no
 * entry has to care about line breaks.
 */
type Texts = Omit<SkillActivation, "message"> & { lines: string[] };

export function describeSkillExecution(host: CorvantaBackendHost, skillId: string, session: Session): SkillActivation {
  // A session without a prompt gives an empty string, so the texts end after their label instead
  // of showing "null".
  const prompt = getLatestUserPrompt(session) ?? "";
  // Every entry is built on each call although one at most is used. An expression in any entry
  // must therefore work for every session and host state, or it would break the activation of all
  // skills.
  const known = activationTexts(host, session, prompt);
  // Looks at the table's own keys only. An id such as `constructor` would otherwise find an
  // inherited member, which has no `lines` to join. An id without an entry, for example
  // `task-planner`, gets the planner's texts.
  const { lines, ...texts } = Object.hasOwn(known, skillId) ? known[skillId]! : plannerTexts(host, prompt);
  return { ...texts, message: lines.join("\n") };
}

/**
 * The keys are the ids that system-skills.ts marks as runnable. A skill that is added there
 * without an entry here would be announced as the runtime planner.
 */
function activationTexts(host: CorvantaBackendHost, session: Session, prompt: string): Record<string, Texts> {
  // Shared by the entries that end with the prompt in the same words; the others phrase it
  // themselves or leave it out.
  const focus = `Current task focus: ${prompt}`;
  // Names the first five files only: with seven changed, the last two are left out without a sign.
  // With none the string is empty, and the workspace entry then shows "none".
  const changedFiles = host.workspaceContext.git.changedFiles.slice(0, 5).join(", ");
  return {
    imagegen: {
      title: "Image Gen",
      detail: "Prepared the image generation skill prompt for the active conversation.",
      summary: "Skill applied: Image Gen is ready to generate or edit raster visuals.",
      lines: [
        "Image Gen skill selected.",
        "Use it for image generation, image editing, mockups, website assets, game assets, and visual variants.",
        focus,
      ],
    },
    "skill-creator": {
      title: "Skill Creator",
      detail: "Prepared the skill authoring workflow for creating or updating reusable skills.",
      summary: "Skill applied: Skill Creator is ready for SKILL.md authoring.",
      lines: [
        "Skill Creator skill selected.",
        "Use it to create or update a skill with triggers, concise instructions, metadata, examples, and bundled resources.",
        focus,
      ],
    },
    "skill-installer": {
      title: "Skill Installer",
      detail: "Prepared the skill installation workflow for local folders and ZIP archives.",
      summary: "Skill applied: Skill Installer is ready to import or update skills.",
      lines: [
        "Skill Installer skill selected.",
        "Use it to import or update a skill from a local folder or ZIP archive that the user picks.",
        focus,
      ],
    },
    "workspace-memory": {
      title: "Workspace memory",
      detail: "Collected thread recall, approval memory, and workspace diff context into the active task.",
      summary: `Skill applied: workspace memory for ${host.activeProject.name || "current workspace"}.`,
      lines: [
        "Workspace memory refreshed.",
        `Latest task focus: ${prompt}`,
        `Changed files: ${changedFiles || "none"}`,
        `Checkpoints: ${session.checkpoints?.length ?? 0}`,
      ],
    },
    "verification-agent": {
      title: "Verification agent",
      detail: "Prepared the verification loop and queued a safe retry-aware verification pass.",
      summary: "Skill applied: verification agent primed the current thread.",
      lines: [
        "Verification agent primed.",
        "Next step: run the queued verification pass or inspect the latest failing output.",
        `Runtime phase: ${host.runtimeSummary.currentPhase}`,
      ],
    },
    "recovery-toolkit": {
      title: "Recovery toolkit",
      detail: "Generated a three-step repair loop with context refresh, retry, and follow-up verification.",
      summary: "Skill applied: recovery toolkit queued a structured repair loop.",
      lines: [
        "Recovery toolkit activated.",
        "Queued repair loop:",
        "1. Refresh context",
        "2. Retry safely",
        "3. Re-verify results",
      ],
    },
    "command-hud": {
      title: "Command HUD",
      detail: "Indexed the active command surface, session recall, and plugin inventory for the current task.",
      summary: "Skill applied: command HUD refreshed shell discovery.",
      lines: [`Command HUD refreshed around the current task: ${prompt}`],
    },
    "game-live-demo": {
      title: "Game Live Demo",
      detail:
        "Prepared a playable game prototype workflow with Node/Vite output, runtime telemetry hooks, HTML preview, and Cloudflare Pages handoff.",
      summary: "Skill applied: Game Live Demo is ready to build a browser-playable core-loop prototype.",
      lines: [
        "Game Live Demo skill selected.",
        "Create four deliverable categories: game-gdd.md, blueprint.json, playtest.md, and a playable Node/Vite project or standalone prototype.html.",
        "Use game-gdd.md to understand the design, blueprint.json for agent/tool handoff, playtest.md for validation notes, and the playable project for local run, source editing, HTML Studio export, or Cloudflare Pages publishing.",
        focus,
      ],
    },
  };
}

/**
 * The fallback for every id without an entry. It names no skill, so it fits any of them, and takes
 * the next step from the host's runtime summary at the moment of the call.
 */
function plannerTexts(host: CorvantaBackendHost, prompt: string): Texts {
  return {
    title: "Runtime planner",
    detail: "Reframed plan, execute, verify, and recover stages around the current task thread.",
    summary: "Skill applied: runtime planner refreshed the active task loop.",
    lines: ["Runtime planner refreshed.", `Task focus: ${prompt}`, `Next step: ${host.runtimeSummary.nextStep}`],
  };
}
