// What a model turns out not to take, although nothing announced it. A thread keeps what was refused, so without this
// each of its later requests would be refused too.
import { errorMessage } from "../../../shared/text/error-message.ts";
import { isImageUnsupportedError } from "../provider-errors.ts";
import { isToolUnsupportedError } from "../refused-parts.ts";
import {
  type ProviderItem,
  partsImages,
  type RequestAssembly,
  type ToolDefinition,
  userTextItem,
} from "../wire/provider-items.ts";

export type ModelLimit = "noTools" | "noImages" | "oneCallAtATime";

export interface OfferedRequest extends RequestAssembly {
  tools: readonly ToolDefinition[];
}

interface LimitRule {
  isRefused(failure: unknown): boolean;
  breaks(request: OfferedRequest): boolean;
  fit(request: OfferedRequest): OfferedRequest;
}

const leftOut =
  "[A picture was left out here, because this model takes none. You have not seen it: say so if the task depends on it.]";

const noToolsNote =
  "In this conversation you have no tools. You can't read or change files, run commands or search. Answer from what is written here, never claim to have done such work, and say so if the task needs it.";

/** Contents of several parts are sent only where there are pictures. */
const takesTextOnly = /content.*(?:(?:must be|expected) a string|str(?:ing)? type expected|取值范围 ?\['"?text)/i;

/** In this order: a refusal of tools can name a model that has "vision" in its name. */
const rules: Record<ModelLimit, LimitRule> = {
  noTools: {
    isRefused: isToolUnsupportedError,
    breaks: ({ tools, items }) => tools.length > 0 || items.some(({ type }) => type === "function_call"),
    fit: ({ instructions, items }) => ({
      instructions: `${instructions}\n\n${noToolsNote}`,
      items: withCallsAsNotes(items),
      tools: [],
    }),
  },
  noImages: {
    isRefused: (failure) => isImageUnsupportedError(failure) || takesTextOnly.test(errorMessage(failure)),
    breaks: ({ items }) => hasImages(items),
    fit: (request) => ({
      ...request,
      items: request.items.map((item) => {
        if (!("content" in item)) return item;
        return {
          ...item,
          content: item.content.map((part) => (part.type === "image" ? { type: "text", text: leftOut } : part)),
        };
      }),
    }),
  },
  oneCallAtATime: {
    isRefused: (failure) =>
      /\b(?:single|one) tool[-_ ]?calls?\b|\b(?:parallel|multiple) (?:tool|function)[-_ ]?(?:calls?|uses?)\b|more than one tool/i.test(
        errorMessage(failure),
      ),
    breaks: ({ items }) => items.some(({ type }, index) => type === "function_call" && items[index + 1]?.type === type),
    fit: (request) => ({ ...request, items: withResultsBehindTheirCalls(request.items) }),
  },
};

/** How long a limit is taken for granted. The server may load another model under the same name. */
const memoryMs = 10 * 60_000;

interface FoundLimit {
  limit: ModelLimit;
  until: number;
}

/** The limits that were found lately, by model. */
export class KnownModelLimits {
  readonly #found = new Map<string, readonly FoundLimit[]>();

  /** The user may have changed the model or its server. */
  forget(model: string, limit: ModelLimit): void {
    this.#found.set(
      model,
      this.#known(model).filter((one) => one.limit !== limit),
    );
  }

  forgetAll(): void {
    this.#found.clear();
  }

  #known(model: string): readonly FoundLimit[] {
    return this.#found.get(model)?.filter(({ until }) => until > Date.now()) ?? [];
  }

  /** Makes the call, and makes it again without what the model refuses, unless a part of the answer was shown. */
  async keep<Answer>(
    model: string,
    request: OfferedRequest,
    call: (fitted: OfferedRequest) => Promise<Answer>,
    hasDelivered: () => boolean,
  ): Promise<{ answer: Answer; limits: ReadonlySet<ModelLimit> }> {
    const known = this.#known(model);
    const limits = new Set(known.map(({ limit }) => limit));
    for (;;) {
      const broken = [...limits].filter((limit) => rules[limit].breaks(request));
      const fitted = broken.reduce((fitting, limit) => rules[limit].fit(fitting), request);
      try {
        const answer = await call(fitted);
        const found = [...limits].filter((limit) => !known.some((one) => one.limit === limit));
        this.#found.set(model, [...known, ...found.map((limit) => ({ limit, until: Date.now() + memoryMs }))]);
        return { answer, limits };
      } catch (failure) {
        const limit = findRefused(failure, fitted);
        if (!limit || limits.has(limit) || hasDelivered()) throw failure;
        limits.add(limit);
      }
    }
  }
}

/** The limit that a request was refused for; nothing when it keeps to it already. */
function findRefused(failure: unknown, request: OfferedRequest): ModelLimit | undefined {
  return (Object.keys(rules) as ModelLimit[]).find(
    (name) => rules[name].isRefused(failure) && rules[name].breaks(request),
  );
}

export function hasImages(items: readonly ProviderItem[]): boolean {
  return items.some((item) => "content" in item && partsImages(item.content).length > 0);
}

/** Earlier work of another model. Told as the assistant's words, it would be imitated. */
function withCallsAsNotes(items: readonly ProviderItem[]): ProviderItem[] {
  const calls = new Map(items.flatMap((item) => (item.type === "function_call" ? [[item.callId, item]] : [])));
  return items.flatMap((item): ProviderItem[] => {
    if (item.type === "function_call") return [];
    if (item.type !== "function_call_output") return [item];
    const call = calls.get(item.callId);
    const lead = userTextItem(`[Result of ${call?.name}, called with ${JSON.stringify(call?.arguments)}]`);
    return [{ ...lead, content: [...lead.content, ...item.content], isNote: true }];
  });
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
