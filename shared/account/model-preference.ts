import { z } from "zod";

export const ModelPreference = z.strictObject({
  modelId: z.string(),
  /** Null for the model's standard behaviour. */
  reasoningEffort: z.string().nullable(),
});
export type ModelPreference = z.infer<typeof ModelPreference>;
