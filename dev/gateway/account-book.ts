// What the gateway knows of the one account behind its key: models, prices, balance and the log of its calls.
import type { VelmoraMediaModel } from "../../shared/account/media-models.ts";
import { type Answer, json } from "./answer.ts";
import type { WrittenReply } from "./model-call.ts";

/**
 * Everything but the id is optional, so readers must cope with a model that says nothing of its
 * tools or endpoints.
 */
export interface GatewayModel {
  id: string;
  owned_by?: string;
  supported_endpoint_types?: string[];
  context_window?: number;
  supports_tools?: boolean;
  tool_contract_version?: string;
}

const language = (id: string, owned_by: string, context_window: number, ...endpoints: string[]): GatewayModel => ({
  id,
  owned_by,
  supported_endpoint_types: endpoints,
  context_window,
  supports_tools: true,
  tool_contract_version: "1",
});

/**
 * The embedding model has neither a context window nor tools, so the list also holds one that
 * can't serve a conversation.
 */
export const languageModels: readonly GatewayModel[] = [
  language("gpt-6.1-sol", "openai", 400_000, "openai", "openai-response"),
  language("claude-sonnet-4-5", "anthropic", 200_000, "anthropic"),
  language("gemini-3.7-flash", "google", 1_000_000, "openai", "gemini"),
  language("corvanta-practice", "corvanta", 128_000, "openai"),
  { id: "text-embedding-3-small", owned_by: "openai", supported_endpoint_types: ["embeddings"] },
];

/** A media model as the gateway lists it. */
export function mediaModel({ id, kind }: VelmoraMediaModel): GatewayModel {
  return { id, owned_by: "corvanta", supported_endpoint_types: [kind === "image" ? "image-generation" : "video"] };
}

/**
 * Quota is the unit of the log, and 500,000 of it make one dollar. The account opens with 20
 * dollars, or 10,000,000.
 */
const quotaPerUnit = 500_000;
const openingBalance = 20 * quotaPerUnit;
export const practiceAccount = { id: 7, name: "Practice" };

interface LogRow {
  request_id: string;
  created_at: number;
  type: number;
  model_name: string;
  prompt_tokens: number;
  completion_tokens: number;
  quota: number;
  user_id: number;
  billing_event_id: number;
  currency: string;
  /** JSON text. */
  other?: string;
}

/**
 * Both charges write to one log, and usage and log read from it, so a call shows in the balance as
 * soon as it is charged.
 */
export interface AccountBook {
  /** The model of an id, whatever its letter case. */
  model(id: string): GatewayModel | undefined;
  charge(model: GatewayModel, reply: WrittenReply, requestId: string): void;
  chargeMedia(model: string, dollars: number, requestId: string, taskId?: string): void;
  listModels(): Answer;
  status(): Answer;
  pricing(): Answer;
  usage(): Answer;
  log(query: Record<string, string>): Answer;
}

/**
 * The rows live in memory only, and each book starts with an empty log and the full opening
 * balance.
 */
export function createAccountBook(models: readonly GatewayModel[]): AccountBook {
  const rows: LogRow[] = [];
  // Puts the newest row first. The number of the billing event is taken before the row goes in, so
  // it runs 1, 2, 3. Details come last and replace the zeros for tokens.
  function consume(model: string, quota: number, requestId: string, details: Partial<LogRow>): void {
    rows.unshift({
      request_id: requestId,
      created_at: Math.floor(Date.now() / 1_000),
      type: 2,
      model_name: model,
      prompt_tokens: 0,
      completion_tokens: 0,
      quota,
      user_id: practiceAccount.id,
      billing_event_id: rows.length + 1,
      currency: "USD",
      ...details,
    });
  }
  return {
    model: (id) => models.find((model) => model.id.toLowerCase() === id.toLowerCase()),
    // A written token costs four times as much as one read, whatever the model: 100 read and 50
    // written make 300 quota, or 0.0006 dollars.
    charge(model, { promptTokens, completionTokens }, requestId) {
      const tokens = { prompt_tokens: promptTokens, completion_tokens: completionTokens };
      consume(model.id, promptTokens + 4 * completionTokens, requestId, tokens);
    },
    chargeMedia(model, dollars, requestId, taskId) {
      // Rounded to whole quota: 0.05 dollars make 25,000. Without a task id, "other" is an empty
      // JSON object, because JSON leaves out undefined.
      consume(model, Math.round(dollars * quotaPerUnit), requestId, { other: JSON.stringify({ task_id: taskId }) });
    },
    listModels: () => modelList(models),
    status: () => success({ quota_per_unit: quotaPerUnit, quota_display_type: "USD", display_in_currency: true }),
    pricing: () => json({ success: true, pricing_version: "practice-1", data: models.flatMap(imagePrice) }),
    // Added up anew from the log on each call, so there is no separate balance to keep in step.
    // After a charge of 25,000, 9,975,000 remain, or 19.95 dollars. Nothing stops it from going
    // below zero.
    usage() {
      const used = rows.reduce((sum, row) => sum + row.quota, 0);
      const remaining = openingBalance - used;
      return success({
        token_unlimited: true,
        account_remaining_quota: remaining,
        total_used: used,
        total_used_tokens: rows.reduce((sum, row) => sum + row.prompt_tokens + row.completion_tokens, 0),
        account: practiceAccount,
        balance: { currency: "USD", effective_remaining_amount: remaining / quotaPerUnit },
      });
    },
    // Without a request id it returns the newest 1,000 rows, as the newest stand first. With one,
    // only the rows of that request.
    log: ({ request_id }) =>
      success(rows.filter((row) => !request_id || row.request_id === request_id).slice(0, 1_000)),
  };
}

export const modelList = (models: readonly GatewayModel[]): Answer =>
  json({ object: "list", data: models.map((model) => ({ object: "model", ...model })) });

const success = (data: unknown) => json({ success: true, data });

/**
 * Returns a list so that flatMap drops the models without image generation from the prices.
 */
function imagePrice({ id, supported_endpoint_types }: GatewayModel) {
  if (!supported_endpoint_types?.includes("image-generation")) return [];
  // A formula as text, for the reader of the prices to work out: two images at resolution 2 cost 2
  // × 0.1 = 0.2. Nothing here evaluates it, and chargeMedia takes the dollars it is given, so the
  // two have to be kept in agreement by hand.
  const billing_expr =
    'image_count()*(resolution()>=4?tier("4k",fixed(0.2)):resolution()>=2?tier("2k",fixed(0.1)):tier("1k",fixed(0.05)))';
  return [{ model_name: id, billing_mode: "tiered_expr", billing_expr }];
}
