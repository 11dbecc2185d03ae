import { z } from "zod";
import { nonEmptyText } from "../schemas.ts";

/** The provider, model and protocol that a turn keeps to its end, whatever happens to the settings meanwhile. */
export const FrozenProviderRoute = z.strictObject({
  providerId: nonEmptyText,
  model: nonEmptyText,
  requestProtocol: z.enum(["openai", "anthropic"]),
  /** Tells whether the provider behind the route was reconfigured since. */
  configurationFingerprint: z
    .string()
    .regex(/^v1:[0-9a-f]{64}$/)
    .optional(),
  endpointTypes: z.array(nonEmptyText).optional(),
  contextWindow: z.int().positive().optional(),
  supportsTools: z.boolean().optional(),
  toolContractVersion: nonEmptyText.optional(),
});
export type FrozenProviderRoute = z.infer<typeof FrozenProviderRoute>;

export function isFrozenProviderRoute(value: unknown): value is FrozenProviderRoute {
  return FrozenProviderRoute.safeParse(value).success;
}
