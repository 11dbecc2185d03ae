import { isOwnMediaModel, velmoraVideoProfile } from "../account/media-models.ts";
import type { DramaVideoTier } from "./project-records.ts";

const models: Readonly<Record<DramaVideoTier, string>> = { H3: "MiniMax-H3", "SD2.5": "seedance-2.5" };

/** What a shot of this tier is quoted and generated with. The user's own film model, if one is offered, makes every shot. */
export function dramaVelmoraVideoSettings(
  tier: DramaVideoTier = "H3",
  offered: readonly { id: string }[] = [],
): { model: string; resolution: string } {
  const own = offered.find(({ id }) => isOwnMediaModel(id) && velmoraVideoProfile(id));
  const model = own?.id ?? models[tier];
  return { model, resolution: velmoraVideoProfile(model)!.resolutions[0]! };
}

/** The shortest clip that fills the shot, or else the longest. The film is cut to the shot's length. */
export function clipSeconds(model: string, { durationMs }: { durationMs: number }): number {
  const { durations } = velmoraVideoProfile(model)!;
  return durations.find((seconds) => seconds * 1000 >= durationMs) ?? durations.at(-1)!;
}

/** The film's ratio, or else the first that the model makes. The film then shows the clip between bars. */
export function clipRatio(model: string, ratio: string): string {
  const { ratios } = velmoraVideoProfile(model)!;
  return ratios.includes(ratio) ? ratio : ratios[0]!;
}

/** What is sent of a shot's references. An own model takes the first picture; the others' limits are checked with the shot. */
export function sentReferences<Reference extends { role: string }>(
  model: string,
  references: readonly Reference[],
): readonly Reference[] {
  if (!isOwnMediaModel(model)) return references;
  return references.filter(({ role }) => role === "first_frame" || role === "reference_image").slice(0, 1);
}
