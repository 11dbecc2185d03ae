/*
 * Builds the specs that describe each operation to the model and check its parameters. The
 * catalogs call read and write, which are spec with the effect already fixed. The key lists and
 * the parameter rule come from the same members, so they agree. A condition is tested only after
 * the member rules have passed.
 */
import { keyOf, type Members, type Rule, record, refined } from "./value-rules.ts";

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

interface Condition {
  /** For the model. */
  note: string;
  /**
   * When left out, refined uses a check that passes everything, so the condition adds only its
   * note to the shape.
   */
  holds?(parameters: Record<string, unknown>): boolean;
}

const spec =
  (effect: WecomEffect) =>
  (operation: string, members: Members = {}, condition?: Condition): WecomOperationSpec => ({
    operation,
    effect,
    allowedKeys: Object.keys(members).map(keyOf),
    requiredKeys: Object.keys(members).filter((key) => !key.endsWith("?")),
    parameters: condition ? refined(record(members), condition.holds, condition.note) : record(members),
  });

/** At least one of the parameters, apart from the named ones, says what to look for. */
export const anyFilterBut = (...others: string[]): Condition => ({
  note: `at least one parameter besides ${others.join(", ")}`,
  // An empty list says nothing to look for, so {keywords: []} is refused, while {has_star: false}
  // counts as a filter.
  holds: (parameters) =>
    Object.entries(parameters).some(([key, value]) => !others.includes(key) && [value].flat().length > 0),
});

export const periodOrNone: Condition = {
  note: "begin_time and end_time together or not at all",
  holds: ({ begin_time, end_time }) => (begin_time === undefined) === (end_time === undefined),
};

export const read = spec("read");
export const write = spec("write");
