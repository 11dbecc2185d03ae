// The kinds of model providers that the application knows, with what each one starts from.

/** The family of wire protocols that a kind speaks. */
export type ProviderStyle = "openai" | "anthropic";

export interface ProviderDefinition {
  kind: string;
  label: string;
  /**
   * Not always an address: "bedrock" and "vertex" hold a route name here, and the custom kinds an
   * empty string.
   */
  defaultBaseUrl: string;
  defaultModel: string;
  requiresApiKey: boolean;
  compatibleStyle: ProviderStyle;
}

/**
 * The model comes before the address. Both are strings, so the compiler wouldn't notice if a row
 * swapped them.
 */
type Row = [label: string, style: ProviderStyle, defaultModel: string, defaultBaseUrl: string, requiresApiKey: boolean];

/**
 * `satisfies` checks each row but keeps the literal keys, from which `ProviderKind` is derived. An
 * annotation as a plain record would widen that type to string.
 */
const rows = {
  anthropic: ["Anthropic", "anthropic", "claude-sonnet-4-5", "https://api.anthropic.com", true],
  openrouter: ["OpenRouter", "openai", "anthropic/claude-sonnet-4", "https://openrouter.ai/api/v1", true],
  xai: ["xAI", "openai", "grok-4", "https://api.x.ai/v1", true],
  deepseek: ["DeepSeek", "openai", "deepseek-chat", "https://api.deepseek.com/v1", true],
  qwen: ["Qwen", "openai", "qwen-max", "https://dashscope.aliyuncs.com/compatible-mode/v1", true],
  kimi: ["Kimi", "openai", "moonshot-v1-32k", "https://api.moonshot.cn/v1", true],
  glm: ["GLM", "openai", "glm-4-plus", "https://open.bigmodel.cn/api/paas/v4", true],
  bedrock: ["AWS Bedrock", "anthropic", "anthropic.claude-3-7-sonnet-20250219-v1:0", "aws-credential-route", false],
  vertex: ["Google Vertex", "anthropic", "claude-sonnet-4@20250514", "gcp-credential-route", false],
  "azure-foundry": [
    "Azure Foundry",
    "openai",
    "azure-foundry-model",
    "https://your-resource.openai.azure.com/openai/deployments/your-model",
    true,
  ],
  "openai-codex": ["OpenAI Codex", "openai", "gpt-5.4", "https://api.openai.com/v1", true],
  "openai-compatible": ["Custom Compatible", "openai", "", "", false],
  "anthropic-compatible": ["Custom Claude Compatible", "anthropic", "", "", true],
} satisfies Record<string, Row>;

export type ProviderKind = keyof typeof rows;

/**
 * `Object.fromEntries` forgets the literal keys, so the cast restores them.
 */
export const PROVIDER_DEFINITIONS = Object.fromEntries(
  Object.entries(rows).map(([kind, [label, compatibleStyle, defaultModel, defaultBaseUrl, requiresApiKey]]) => [
    kind,
    { kind, label, defaultBaseUrl, defaultModel, requiresApiKey, compatibleStyle },
  ]),
) as Readonly<Record<ProviderKind, ProviderDefinition>>;

/**
 * `Object.hasOwn` keeps inherited names out: "constructor" gets the fallback, not a function of
 * the prototype. A known kind returns the shared table entry itself, so a caller that changed it
 * would change it for everybody.
 */
export function getProviderDefinition(kind: string): ProviderDefinition {
  return Object.hasOwn(PROVIDER_DEFINITIONS, kind)
    ? PROVIDER_DEFINITIONS[kind as ProviderKind]
    : createFallbackProviderDefinition(kind);
}

/**
 * Keeps the unknown kind as it was given: "openai" is no key of the table and comes back with that
 * kind, the label "Custom Provider" and the OpenAI style. Each call makes a new object.
 */
export function createFallbackProviderDefinition(kind: string): ProviderDefinition {
  return {
    kind,
    label: "Custom Provider",
    defaultBaseUrl: "",
    defaultModel: "",
    requiresApiKey: false,
    compatibleStyle: "openai",
  };
}
