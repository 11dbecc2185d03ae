export type ProfessionalGuideStep = "refineEpisode" | "reviseShot";

/** Shows a first-time user one short hint at a time. */
export interface DramaProfessionalGuide {
  /** Returns true if the hint is shown now. Each is shown once. */
  show(step: ProfessionalGuideStep): boolean;
  /** Shows a hint again that was seen before. */
  replay(step: ProfessionalGuideStep): boolean;
  /** Closes the open hint as the user would. */
  dismiss(): void;
  dispose(): void;
}
