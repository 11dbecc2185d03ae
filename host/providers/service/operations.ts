export { runChatCompletionProbe, runConnectionProbe, testConnection, testWebRelay } from "./connection-tests.ts";
export { completePrompt } from "./prompt-completion.ts";
export { captureVisionRoute, testActiveRoute } from "./route-status.ts";
export { describeRoute, getSettings, materializeProvider, updateSettings } from "./service-settings.ts";
export { completeStructuredPrompt, completeStructuredVisionPrompt } from "./structured-completion.ts";
export { embedTexts } from "./text-embedding.ts";
export { completeVisionPrompt } from "./vision-completion.ts";
