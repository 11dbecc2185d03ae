// What a model turns out not to take, although nothing announced it. A thread keeps what was refused, so without this
// each of its later requests would be refused too.
import { errorMessage } from "../../../shared/text/error-message.ts";
import { isImageUnsupportedError } from "../provider-errors.ts";
import { type ProviderItem, partsImages, type RequestAssembly } from "../wire/provider-items.ts";

export type ModelLimit = "noImages" | "oneCallAtATime";

interface LimitRule {
  isRefused(failure: unknown): boolean;
  breaks(items: readonly ProviderItem[]): boolean;
  fit(items: readonly ProviderItem[]): ProviderItem[];
}

const leftOut =
  "[A picture was left out here, because this model takes none. You have not seen it: say so if the task depends on it.]";

const rules: Record<ModelLimit, LimitRule> = {
  noImages: {
    isRefused: (failure) =>
      isImageUnsupportedError(failure) || /content.*(?:must be|expected) a string/i.test(errorMessage(failure)),
    breaks: hasImages,
    fit: (items) =>
      items.map((item) => {
        if (!("content" in item)) return item;
        return {
          ...item,
          content: item.content.map((part) => (part.type === "image" ? { type: "text", text: leftOut } : part)),
        };
      }),
  },
  oneCallAtATime: {
    isRefused: (failure) =>
      /\b(?:single|one) tool[-_ ]?calls?\b|\b(?:parallel|multiple) (?:tool|function)[-_ ]?(?:calls?|uses?)\b|more than one tool/i.test(
        errorMessage(failure),
      ),
    breaks: (items) => items.some(({ type }, index) => type === "function_call" && items[index + 1]?.type === type),
    fit: withResultsBehindTheirCalls,
  },
};

/** How long a limit is taken for granted. The server may load another model under the same name. */
const memoryMs = 10 * 60_000;

/** The limits that were found lately, by model. */
export class KnownModelLimits {
  readonly #found = new Map<string, { limit: ModelLimit; until: number }[]>();

  /** Makes the call, and makes it again without what the model refuses. */
  async keep<Answer>(
    model: string,
    { instructions, items }: RequestAssembly,
    call: (assembly: RequestAssembly) => Promise<Answer>,
  ): Promise<{ answer: Answer; limits: ReadonlySet<ModelLimit> }> {
    const known = this.#found.get(model)?.filter(({ until }) => until > Date.now()) ?? [];
    const limits = new Set(known.map(({ limit }) => limit));
    for (;;) {
      const fitted = [...limits].reduce((fitting, limit) => rules[limit].fit(fitting), items);
      try {
        const answer = await call({ instructions, items: fitted });
        const found = [...limits].filter((limit) => !known.some((one) => one.limit === limit));
        this.#found.set(model, [...known, ...found.map((limit) => ({ limit, until: Date.now() + memoryMs }))]);
        return { answer, limits };
      } catch (failure) {
        const limit = findRefused(failure, fitted);
        if (!limit || limits.has(limit)) throw failure;
        limits.add(limit);
      }
    }
  }
}

/** The limit that a request was refused for; nothing when it keeps to it already. */
function findRefused(failure: unknown, items: readonly ProviderItem[]): ModelLimit | undefined {
  return (Object.keys(rules) as ModelLimit[]).find(
    (name) => rules[name].isRefused(failure) && rules[name].breaks(items),
  );
}

export function hasImages(items: readonly ProviderItem[]): boolean {
  return items.some((item) => "content" in item && partsImages(item.content).length > 0);
}

function withResultsBehindTheirCalls(items: readonly ProviderItem[]): ProviderItem[] {
  const results = Map.groupBy(
    items.filter((item) => item.type === "function_call_output"),
    ({ callId }) => callId,
  );
  return items.flatMap((item): ProviderItem[] => {
    if (item.type === "function_call_output") return [];
    return item.type === "function_call" ? [item, ...(results.get(item.callId)?.splice(0, 1) ?? [])] : [item];
  });
}
