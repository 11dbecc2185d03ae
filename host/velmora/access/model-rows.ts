import { z } from "zod";
import { VelmoraAccessError } from "./account-errors.ts";
import { normalizeEndpointTypes } from "./endpoint-types.ts";
import { readVelmoraResponseData } from "./envelope.ts";

// Control characters of ASCII; those above it can stand in a name.
const controlCharacter = /[^\P{Cc}\u0080-\u009f]/u;

export function hasControlCharacter(text: string): boolean {
  return controlCharacter.test(text);
}

const endpointType = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/);

/** A model as the gateway lists it. A row is refused for its id or endpoints; any other member only goes. */
export const VelmoraModelRow = z.object({
  id: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._:/@+-]{0,255}$/),
  supported_endpoint_types: z.array(endpointType).max(32).transform(normalizeEndpointTypes).optional(),
  owned_by: z
    .string()
    .max(256)
    .refine((owner) => !hasControlCharacter(owner))
    .optional()
    .catch(undefined),
  context_window: z.int().positive().optional().catch(undefined),
  supports_tools: z.boolean().optional().catch(undefined),
  tool_contract_version: z
    .string()
    .regex(/^[A-Za-z0-9._-]{1,64}$/)
    .optional()
    .catch(undefined),
});
export type VelmoraModelRow = z.infer<typeof VelmoraModelRow>;

const ModelList = z.array(VelmoraModelRow).max(20_000);

/** The models of a model list answer; one bad row makes the whole list invalid. */
export function parseVelmoraModelRows(raw: unknown): VelmoraModelRow[] {
  const list = ModelList.safeParse(readVelmoraResponseData(raw));
  if (!list.success) throw new VelmoraAccessError("catalog_invalid");
  return firstOfEachId(list.data);
}

export function firstOfEachId<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const seen = new Set<string>();
  return items.filter(({ id }) => !seen.has(id) && seen.add(id));
}
