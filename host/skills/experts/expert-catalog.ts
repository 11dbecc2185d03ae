// The experts that ship with the application: their profiles and packages lie in resources/expert-library.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { nonEmptyText } from "../../../shared/schemas.ts";
import { ExpertSelection } from "../../../shared/session/queue/submission.ts";
import { canStartExpert, type ExpertCatalogEntry, expertSelectionOf } from "../../../shared/skills/expert-catalog.ts";
import { SkillPackageIdentity } from "../../../shared/skills/skill-package.ts";
import { isSameExpert } from "../../sessions/steering/steerable-turn.ts";
import { skillDigest } from "../packages/package-content.ts";
import type { CuratedSkillPackage } from "../packages/read-package.ts";

/**
 * Resolved from this module's own folder, so the process may start in any working directory.
 */
const LIBRARY_FOLDER = join(import.meta.dirname, "../../../resources/expert-library");

/**
 * Strict, so an unknown key in experts.json is refused just as an empty text is.
 */
const ShippedExpert = z.strictObject({
  id: nonEmptyText,
  name: nonEmptyText,
  profession: nonEmptyText,
  summary: nonEmptyText,
  category: nonEmptyText,
  tags: z.array(nonEmptyText),
  starterPrompts: z.array(nonEmptyText),
  sourceVersion: nonEmptyText,
  instructions: z.array(nonEmptyText),
  /** The last part of a package's id names its folder. */
  requiredSkills: z.array(SkillPackageIdentity),
});

/**
 * The half of an expert that stays out of its catalogue entry, which carries only this profile's
 * id and digest.
 */
export interface ExpertPromptProfile {
  id: string;
  /** What the model is told in each turn of the expert. */
  instructions: string[];
  requiredSkills: SkillPackageIdentity[];
}

/**
 * Runs once, while the module loads: a missing file, broken JSON or an entry that fails the schema
 * makes the import itself throw. The rest pattern keeps instructions and required skills out of
 * the catalogue entry.
 */
const experts = z
  .array(ShippedExpert)
  .parse(JSON.parse(readFileSync(join(LIBRARY_FOLDER, "experts.json"), "utf8")))
  .map(({ instructions, requiredSkills, ...shown }) => {
    // The digest below covers this object's JSON text, key order included. Rewording one
    // instruction or pinning another package therefore changes it, and a selection made before
    // that is refused.
    const profile: ExpertPromptProfile = { id: `${shown.id}-profile`, instructions, requiredSkills };
    const entry: ExpertCatalogEntry = {
      ...shown,
      sourceSlug: shown.id,
      profileDigest: skillDigest(JSON.stringify(profile)),
      availability: "available",
      promptProfileId: profile.id,
    };
    return { entry, profile };
  });
const catalog = experts.map(({ entry }) => entry);

export const getExpertCatalog = (): readonly ExpertCatalogEntry[] => catalog;

export function getExpertPromptProfile(expertId: string): ExpertPromptProfile | undefined {
  return experts.find(({ entry }) => entry.id === expertId)?.profile;
}

/**
 * The folder is the text after the last dot: an id ending in ".contract-review" gives
 * "contract-review", and an id without a dot is used whole. A package that two experts require is
 * listed twice.
 */
export function getBundledExpertSkillPackages(): CuratedSkillPackage[] {
  return experts
    .flatMap(({ profile }) => profile.requiredSkills)
    .map((identity) => ({ identity, root: join(LIBRARY_FOLDER, identity.packageId.split(".").at(-1)!) }));
}

/** Null for no expert. Throws for one that is unknown, or has changed since the user chose it. */
export function validateExpertSelection(_host: object, value: unknown): ExpertSelection | null {
  if (value === null || value === undefined) return null;
  // A malformed value leaves this undefined and so ends in the same error as an outdated
  // selection.
  const selection = ExpertSelection.safeParse(value).data;
  if (
    selection &&
    catalog.some((entry) => canStartExpert(entry) && isSameExpert(selection, expertSelectionOf(entry)))
  ) {
    return selection;
  }
  throw new Error("The selected expert is unavailable or has changed. Please select the expert again and retry.");
}
