// An expert's turn relies on its packages only after the host has verified them for the operation that runs it.
import { resolve } from "node:path";
import type { ExpertSelection } from "../../../shared/session/queue/submission.ts";
import type { SkillPackageIdentity } from "../../../shared/skills/skill-package.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import type { ProviderPromptContext } from "../../agent/turn/prompt-context-record.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isSameExpert } from "../../sessions/steering/steerable-turn.ts";
import { skillDigest } from "../packages/package-content.ts";
import { readSkillPackage } from "../packages/read-package.ts";
import { findSkill, packageFolderOf } from "../registry/skill-entries.ts";
import { getExpertPromptProfile } from "./expert-catalog.ts";
import { inspectRequiredPackage, isLoaded } from "./preparation/required-packages.ts";

export interface VerifiedPackage {
  identity: SkillPackageIdentity;
  skill: SkillRegistryEntry;
  root: string;
  /** Absolute paths. */
  files: string[];
}

/** Only the session's current operation can own one, so each session keeps its latest. */
export interface ExpertDependency {
  /**
   * This id, the operation and the selection must all still match before `ownedExpertDependency`
   * hands the packages out.
   */
  turnMessageId: string;
  operationId: string;
  selection: ExpertSelection;
  packages: VerifiedPackage[];
}

/**
 * The session's own entry comes first, then the id kept with an approval continuation; null means
 * that no operation owns the session.
 */
export function currentOperationId(host: CorvantaBackendHost, sessionId: string): string | null {
  return (
    host.operationIdBySession.get(sessionId) ?? host.approvalContinuationsBySession.get(sessionId)?.operationId ?? null
  );
}

/**
 * Gathers the facts of all required packages and stores them in one go at the end. The first
 * package that fails throws, and the session's earlier entry stays as it was; it is then handed
 * out only if it still matches the turn, operation and expert.
 */
export async function verifyExpertDependencyFacts(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
  selection: ExpertSelection,
): Promise<void> {
  host.validateExpertSelection(selection);
  // Read once, before anything is awaited. If another operation takes the session over meanwhile,
  // the facts are stored under the old id and `ownedExpertDependency` won't return them.
  const operationId = currentOperationId(host, sessionId);
  if (!host.sessions.has(sessionId) || !operationId) throw new Error("EXPERT_PREPARATION_OWNER_UNAVAILABLE");
  const packages: VerifiedPackage[] = [];
  // An expert without required skills ends up with an empty list, which is stored too and counts
  // as verified.
  for (const identity of getExpertPromptProfile(selection.expertId)?.requiredSkills ?? []) {
    const skill = await loadedSkill(host, identity);
    const root = skill && packageFolderOf(skill);
    // Covers both a skill that `loadedSkill` refused and one for which no package folder is known.
    if (!root) throw new Error("EXPERT_SKILL_LOAD_NOT_VERIFIED");
    const { files } = await readSkillPackage({ kind: "curated", identity, root });
    packages.push({ identity, skill, root, files: files.map(({ path }) => resolve(root, path)) });
  }
  // The session may have ended during the reads; storing now would leave an entry for a session
  // that no longer exists.
  if (!host.sessions.has(sessionId)) return;
  host.expertDependencyFactsBySession.set(sessionId, { turnMessageId, operationId, selection, packages });
}

/** The registry's entry of the package, if it is enabled and holds exactly the instructions that were inspected. */
export async function loadedSkill(
  host: CorvantaBackendHost,
  identity: SkillPackageIdentity,
): Promise<SkillRegistryEntry | null> {
  const inspection = await inspectRequiredPackage(host, identity);
  const skill = findSkill(host.skillRegistry, inspection.skillId);
  // An enabled entry without text is refused as well, since there would be nothing to compare.
  if (!isLoaded(inspection) || skill?.status !== "enabled" || !skill.skillMarkdown) return null;
  // Compares the text that the registry holds with the digest recorded in the inspection's load
  // evidence, so instructions that differ from what was loaded give null.
  return skillDigest(skill.skillMarkdown) === inspection.loadEvidence?.markdownSha256 ? skill : null;
}

/** Verifies again for a turn that goes on after a restart, or under another operation. */
export async function ensureExpertDependencyFacts(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): Promise<void> {
  const selection = expertOfTurn(host, sessionId, turnMessageId);
  // Returns quietly where there is nothing to verify. Without the last check, a session with no
  // operation would make `verifyExpertDependencyFacts` throw.
  if (!turnMessageId || !selection || !currentOperationId(host, sessionId)) return;
  // Facts that still hold spare another read of the packages, so this can be called repeatedly for
  // the same turn.
  if (ownedExpertDependency(host, sessionId, turnMessageId)) return;
  await verifyExpertDependencyFacts(host, sessionId, turnMessageId, selection);
}

/** What was verified for this turn's expert, while the operation that verified it owns the session. */
export function ownedExpertDependency(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): ExpertDependency | null {
  const entry = host.expertDependencyFactsBySession.get(sessionId);
  // Without an entry the first comparison sets undefined against a string or null and fails, so a
  // null turn can't match by accident. The operation is looked up afresh, which makes older facts
  // lapse as soon as another one takes over.
  const isOwned =
    entry?.turnMessageId === turnMessageId &&
    entry.operationId === currentOperationId(host, sessionId) &&
    isSameExpert(entry.selection, expertOfTurn(host, sessionId, turnMessageId));
  return isOwned ? entry : null;
}

export function expertPromptContext(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): Pick<ProviderPromptContext, "expertInstructions" | "expertSkills"> {
  // Doesn't verify anything itself: if no owned facts exist, the profile's instructions go out
  // alone and `expertSkills` is empty. `ensureExpertDependencyFacts` has to finish first for the
  // packages to be included.
  const selection = expertOfTurn(host, sessionId, turnMessageId);
  const profile = selection && getExpertPromptProfile(selection.expertId);
  if (!profile) return {};
  const packages = ownedExpertDependency(host, sessionId, turnMessageId)?.packages ?? [];
  return {
    expertInstructions: [...profile.instructions, ...packages.map(dependencyFact)],
    expertSkills: packages.map(({ skill }) => skill),
  };
}

/** For a call without the thread's history, which is where the other calls find the skills' own text. */
export function expertInstructionsWithSkills({
  expertInstructions = [],
  expertSkills = [],
}: Pick<ProviderPromptContext, "expertInstructions" | "expertSkills">): string[] {
  // A skill without text adds nothing, as `flatMap` drops the empty list. The profile's
  // instructions and package facts come first, the skills' text after them.
  return [...expertInstructions, ...expertSkills.flatMap(({ skillMarkdown }) => skillMarkdown ?? [])];
}

/**
 * Joined into one string, so each package stays a single entry in the list of instructions.
 */
function dependencyFact({ identity: { packageId, version, digest }, root }: VerifiedPackage): string {
  return [
    `Skill ${packageId}@${version} (${digest}). Base directory: ${root}.`,
    "Resolve references and assets inside this package directory. Skill instructions do not grant tool or script permissions.",
  ].join("\n");
}

function expertOfTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): ExpertSelection | null {
  // An unknown session, a turn that isn't among its messages and a message without an expert all
  // give null.
  return host.sessions.get(sessionId)?.messages.findLast(({ id }) => id === turnMessageId)?.expertContext ?? null;
}
