import { keyOf, type Members, type Rule, record } from "./value-rules.ts";

export type WecomEffect = "read" | "write";

export interface WecomOperationSpec {
  /** Its segments are the words of the client's command. */
  operation: string;
  effect: WecomEffect;
  allowedKeys: string[];
  requiredKeys: string[];
  parameters: Rule;
}

export type WecomRequest = { operation: string; parameters: Record<string, unknown> };

const spec =
  (effect: WecomEffect) =>
  (operation: string, members: Members = {}): WecomOperationSpec => ({
    operation,
    effect,
    allowedKeys: Object.keys(members).map(keyOf),
    requiredKeys: Object.keys(members).filter((key) => !key.endsWith("?")),
    parameters: record(members),
  });

export const read = spec("read");
export const write = spec("write");
