import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";

/** Who made a skill and in which version, to follow where it came from; a package's id begins with its maker. */
export const packageName = ({ packageIdentity }: Pick<SkillRegistryEntry, "packageIdentity">): string =>
  packageIdentity ? ` · ${packageIdentity.packageId} ${packageIdentity.version}` : "";
